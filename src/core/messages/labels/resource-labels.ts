import type { Catalog } from '#core/catalog/catalog.ts'
import { nameWithoutKey } from '#core/catalog/models/named-entries.ts'
import { actionTypeKindOfTransactionModel } from '#core/catalog/models/transaction-models.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import { type Language, languageOf } from '#core/messages/language.ts'
import { PLACE_SEPARATOR } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import { type PlacedResource, type ResourceId, selfAndAncestors } from '#core/model/references/parent-ref.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { compareArrayElementPosition } from '#core/model/resources/resource-hierarchy.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import {
  type ActionDisplayIdentity,
  type DisplayedKey,
  type EnumQualifier,
  resolveResourceDisplayIdentity,
} from '#core/transforms/resource-facts/display-identity.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { assertNever } from '#core/values/invariant.ts'
import { KvxActionName } from '#core/values/names/catalog-names.ts'
import { lowerFirst } from '#core/values/names/letter-case.ts'
import type { ActionPropertyKind } from '#core/values/types/property-type.ts'
import { firstLine } from './catalog-names.ts'
import { namedSource, type SourceHolder } from './property-labels.ts'

type Resource = MasterDataResource | UserDataResource

type ResourceLabel = {
  readonly label: string
  /** Without the ancestors, for where these stand above it. */
  readonly ownLabel: string
  /** The label says from which properties the keys come. */
  readonly icon?: 'boundKeys'
}

/** Windows call models, actions and choices as the catalog does, commands as the files do. */
type Words = 'catalog' | 'files'

/** What the resources of a package are called, none of which has a name of its own. A draft is called as it stands. */
export type CatalogResourceDisplayLabeler = (resource: Resource) => ResourceLabel

const remembered = new WeakChainCache<CatalogResourceDisplayLabeler>()

export const CatalogResourceDisplayLabeler = {
  /** The same labeler until something other than a row changes. */
  of: (
    { project, pkg }: ProjectPackage,
    catalog: Catalog,
    t: Translate,
    words: Words = 'catalog',
  ): CatalogResourceDisplayLabeler =>
    cachedComputeWeakChain(remembered, [project.structure, catalog, t], `${words} ${pkg.id}`, () =>
      labelerOf({
        bound: requirePackage(project.withoutRows(), pkg.id),
        catalog,
        t,
        language: words === 'catalog' ? languageOf(t('common:languageTag')) : undefined,
      }),
    ),
}

function labelerOf(holder: Holder): CatalogResourceDisplayLabeler {
  const { masterDataResources, userDataResources } = holder.bound.pkg
  const resolveBaseLabel = (resource: Resource) => baseLabelOf(resource, holder).text
  const masterData = buildResourceLabelSegmentResolver({ resources: masterDataResources, resolveBaseLabel })
  const userData = buildResourceLabelSegmentResolver({ resources: userDataResources, resolveBaseLabel })
  return (resource) => {
    const { position, segments } = isUserDataResource(resource)
      ? userData.getLabel(resource)
      : masterData.getLabel(resource)
    const { text, icon } = baseLabelOf(resource, holder)
    return { label: position + segments.join(PLACE_SEPARATOR), ownLabel: position + text, ...(icon && { icon }) }
  }
}

type LabelledResources<Id extends ResourceId, Labelled extends PlacedResource<Id>> = {
  readonly resources: Iterable<Labelled> & { readonly get: (id: Id) => Labelled | undefined }
  readonly resolveBaseLabel: (resource: Labelled) => string
}

type LabelSegments = {
  /** Among those that are called alike below the same ancestors; empty for one alone. */
  readonly position: string
  readonly segments: readonly string[]
}

/** Tells resources apart that are called alike: by their ancestors, and by their position where these are alike too. */
function buildResourceLabelSegmentResolver<Id extends ResourceId, Labelled extends PlacedResource<Id>>({
  resources,
  resolveBaseLabel,
}: LabelledResources<Id, Labelled>) {
  const withAncestors = (resource: Labelled): readonly string[] =>
    selfAndAncestors(resources, resource).map(resolveBaseLabel).toReversed()

  const toldApart = new Map<Id, LabelSegments>()
  for (const alike of Map.groupBy(resources, resolveBaseLabel).values()) {
    if (alike.length === 1) continue
    const byAncestors = Map.groupBy(alike, (resource) => JSON.stringify(withAncestors(resource)))
    for (const sharing of byAncestors.values()) {
      for (const [index, resource] of sharing.toSorted(compareArrayElementPosition).entries()) {
        const position = sharing.length === 1 ? '' : `(${index + 1}/${sharing.length}) `
        toldApart.set(resource.id, { position, segments: withAncestors(resource) })
      }
    }
  }
  return {
    /** A draft that is called otherwise than the stored resource has its own label alone. */
    getLabel(resource: Labelled): LabelSegments {
      const own = resolveBaseLabel(resource)
      const told = toldApart.get(resource.id)
      return told?.segments.at(-1) === own ? told : { position: '', segments: [own] }
    },
  }
}

type Holder = {
  readonly bound: ProjectPackage
  readonly catalog: Catalog
  readonly t: Translate
  /** Of the catalog's names; without it the names of the files stay. */
  readonly language: Language | undefined
}

type BaseLabel = { readonly text: string } & Pick<ResourceLabel, 'icon'>

function baseLabelOf(resource: Resource, holder: Holder): BaseLabel {
  const { bound, catalog, t } = holder
  const noted = (name: string, note: string): string => t('common:label.noted', { name, note })
  const program = 'actionProgram' in resource ? resource.actionProgram : undefined
  const { location, declaredBindings: bindings } = resource
  const identity = resolveResourceDisplayIdentity({ catalog, location, bindings, program })
  switch (identity.labelSource) {
    case 'staticKeys':
      return { text: keysText(identity.keys, { resource, bound }) ?? modelText(location, holder) }
    case 'boundKeys': {
      const text = keysText(identity.keys, { resource, bound })
      return text === undefined ? { text: modelText(location, holder) } : { text, icon: 'boundKeys' }
    }
    case 'action':
      return { text: actionText(identity.selection, holder) }
    case 'enumQualifier':
      return { text: noted(modelText(location, holder), choiceText(identity.qualifier, location, holder)) }
    case 'modelName': {
      const name = holder.language && ownNameOf(resource, holder)
      if (name !== undefined) return name
      const master = isUserDataResource(resource) && holder.language && masterText(resource, holder)
      return { text: master ? noted(modelText(location, holder), master) : modelText(location, holder) }
    }
    default:
      return assertNever(identity)
  }
}

/** What no key of the backend names, such as a role of a guild, has a name all the same. In a list it tells them apart. */
function ownNameOf(resource: Resource, { catalog, bound }: Holder): BaseLabel | undefined {
  if (isUserDataResource(resource) || resource.parent.kind !== 'arrayElement') return undefined
  const { parentId, arrayProperty } = resource.parent
  const holder = bound.pkg.masterDataResources.get(parentId)
  const list = holder && catalog.getModelFor(holder.location)?.getModelRef(arrayProperty)
  const model = list?.arrayDepth === 0 ? undefined : catalog.getModelFor(resource.location)
  const fieldName = model && nameWithoutKey(model)
  const binding = fieldName && resource.declaredBindings.getPreferredByParameterName(fieldName)
  if (binding?.kind === 'static') return binding.value ? { text: String(binding.value) } : undefined
  const text = binding?.kind === 'domainProperty' ? namedSource(binding.source, { resource, bound }) : undefined
  return text === undefined ? undefined : { text, icon: 'boundKeys' }
}

/** Player data has the keys of its master data, which alone tell it from other data of its model. */
function masterText({ linkedMasterResourceId: id }: UserDataResource, holder: Holder): string | undefined {
  const master = id && holder.bound.pkg.masterDataResources.get(id)
  return master && baseLabelOf(master, holder).text
}

/** The catalog names these models in English and Japanese alone. */
const KOREAN_ACTIONS: Readonly<Record<ActionPropertyKind, string>> = {
  verifyAction: '검증 액션',
  consumeAction: '소비 액션',
  acquireAction: '획득 액션',
}

export function modelNameIn(language: Language, location: KvxResourceLocation, catalog: Catalog): string {
  const action = actionTypeKindOfTransactionModel(location.service, location.modelName)
  if (language === 'ko' && action !== undefined) return KOREAN_ACTIONS[action]
  const description = catalog.getModelFor(location)?.description
  return (description && firstLine(description, language)) || location.modelName
}

/** The same where it stands in a sentence about the rows of a game: no row becomes an "inventory model". */
export const entryNameIn = (language: Language, location: KvxResourceLocation, catalog: Catalog): string =>
  lowerFirst(modelNameIn(language, location, catalog).replace(/(?<=.) ?(?:model|モデル|모델)$/, ''))

const modelText = (location: KvxResourceLocation, { catalog, language }: Holder): string =>
  language === undefined ? location.modelName : modelNameIn(language, location, catalog)

function choiceText(
  { fieldName, value }: EnumQualifier,
  location: KvxResourceLocation,
  { catalog, language }: Holder,
): string {
  const choice = catalog.getModelFor(location)?.getProperty(fieldName)?.values?.get(value)
  return (language && choice && firstLine(choice, language)) || value
}

/** Nothing when a key reads a property that does not exist, or all of them are blank. */
function keysText(keys: readonly DisplayedKey[], holder: SourceHolder): string | undefined {
  const texts = keys.map((key) => {
    if (key.kind === 'static') return `${key.value}`
    const source = namedSource(key.source, holder)
    return source && source + (key.suffix ?? '')
  })
  return texts.includes(undefined) || texts.join('').trim() === '' ? undefined : texts.join(', ')
}

function actionText(selection: ActionDisplayIdentity['selection'], { bound, catalog, t, language }: Holder): string {
  if (selection.kind === 'concrete') {
    const description = language && catalog.getTransactionAction(selection.value)?.description
    return (description && firstLine(description, language)) || KvxActionName.localName(selection.value)
  }
  const { transformPackageId, transformId } = selection
  const transform = bound.project.getPackage(transformPackageId)?.actionTransforms.get(transformId)
  return transform?.name ?? formatUnresolvedId(t, transformId)
}
