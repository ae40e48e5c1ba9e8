import type { Catalog } from '#core/catalog/catalog.ts'
import type { CatalogText } from '#core/catalog/values/catalog-text.ts'
import { buildPackageDisplayNameLookup } from '#core/messages/labels/package-names.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { Language } from '#core/messages/language.ts'
import { NameList } from '#core/messages/name-list.ts'
import { shortened } from '#core/messages/shown-value.ts'
import type { TextParams } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import { formatDiagnosticTypeLabelForDisplay } from '#core/messages/type-labels.ts'
import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { structureTypeIndexOf } from '#core/model/project/types/type-index.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ResourceId } from '#core/model/references/parent-ref.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'

const MAX_LISTED_NAMES = 5

/** Reads texts by keys that are put together from data, too. */
export type TextLookup = (key: string, params?: TextParams) => string

type NamedPackage = { readonly packageId: PackageId; readonly packageName?: string }

/** What the reader of findings calls the things in them. What is gone meanwhile is called by its id. */
export type FindingNames = {
  readonly t: Translate
  readonly textOf: TextLookup
  /** Whether the package was added from elsewhere, so that nobody can edit it here. */
  readonly isAdded: (packageId: PackageId) => boolean
  readonly package: (ref: NamedPackage) => string
  readonly packages: (refs: readonly NamedPackage[]) => readonly string[]
  readonly type: (type: DiagnosticTypeLabel | PackageTypeKey) => string
  readonly resource: (packageId: PackageId, resourceId: ResourceId) => string
  readonly transform: (packageId: PackageId, transformId: ActionTransformId) => string
  readonly subject: (subject: ProblemSubject) => string
  /** A field of a resource or model; `path` may lead into it. */
  readonly field: (holder: ProblemSubject | KvxResourceLocation, path: string) => string
  /** The first names, and how many more there are. */
  readonly list: (names: readonly string[]) => string
}

/** The window uses its language, commands the words that stand in the files. */
export type Reader = { readonly kind: 'window'; readonly language: Language } | { readonly kind: 'commands' }

type NamedProject = {
  readonly structure: ProjectStructure
  readonly catalog: Catalog
  readonly textOf: TextLookup
  readonly reader: Reader
}

const remembered = new WeakChainCache<FindingNames>()

/** The same names until something other than a row changes, or the language. */
export const findingNamesOf = (named: NamedProject): FindingNames => {
  const { structure, catalog, textOf, reader } = named
  const readerKey = reader.kind === 'window' ? reader.language : ''
  return cachedComputeWeakChain(remembered, [structure, catalog, textOf], readerKey, () => createNames(named))
}

function createNames({ structure, catalog, textOf, reader }: NamedProject): FindingNames {
  const t: Translate = textOf
  const shownPackageName = reader.kind === 'window' ? windowPackageNames(structure, reader.language) : () => undefined
  const unknown = (id: string): string => formatUnresolvedId(t, shortened(id))
  const named = (name: string | undefined, id: string): string => (name === undefined ? unknown(id) : shortened(name))

  const packageName = ({ packageId, packageName: name }: NamedPackage): string =>
    named(shownPackageName(packageId) ?? structure.get(packageId)?.name ?? name, packageId)

  const typeName = ({ packageId, domainTypeId }: PackageTypeKey): string => {
    const pkg = structure.get(packageId)
    const naming = pkg && structureTypeIndexOf(structure).resolveClosureTypeNaming(pkg, domainTypeId)
    if (naming?.kind === 'hosted') return shortened(naming.declaration.name)
    return named(naming?.kind === 'closureDefinition' ? naming.definition.domainType.name : undefined, domainTypeId)
  }

  const resourceOf = (packageId: PackageId, resourceId: ResourceId) => {
    const pkg = structure.get(packageId)
    return pkg && resourcesOf(pkg).find(({ id }) => id === resourceId)
  }

  const resource = (packageId: PackageId, resourceId: ResourceId): string => {
    const modelName = resourceOf(packageId, resourceId)?.location.modelName
    if (modelName === undefined) return unknown(resourceId)
    return reader.kind === 'window' ? modelName : `${modelName} (${resourceId})`
  }

  const locationOf = (subject: ProblemSubject): KvxResourceLocation | undefined =>
    'resourceId' in subject ? resourceOf(subject.packageId, subject.resourceId)?.location : undefined

  const transform = (packageId: PackageId, transformId: ActionTransformId): string =>
    named(structure.get(packageId)?.actionTransforms.get(transformId)?.name, transformId)

  const subjectName = (subject: ProblemSubject): string => {
    const { packageId } = subject
    switch (subject.kind) {
      case 'package':
        return packageName({ packageId })
      case 'masterDataResource':
      case 'userDataResource':
        return resource(packageId, subject.resourceId)
      case 'domainType':
        return typeName(subject)
      case 'uiComponent': {
        const target = structure.get(packageId)?.uiComponents.get(subject.definitionId)?.target
        return target ? typeName({ packageId, domainTypeId: target.hostTypeId }) : unknown(subject.definitionId)
      }
      case 'actionTransform':
        return transform(packageId, subject.actionTransformId)
      default:
        return assertNever(subject)
    }
  }

  return {
    t,
    textOf,
    isAdded(packageId) {
      const pkg = structure.get(packageId)
      return pkg !== undefined && !PackageSource.isProject(pkg.source)
    },
    package: packageName,
    packages: (refs) => refs.map(packageName),
    type: (type) => ('kind' in type ? formatDiagnosticTypeLabelForDisplay(t, type) : typeName(type)),
    resource,
    transform,
    subject: subjectName,
    field(holder, path) {
      if (reader.kind === 'commands') return shortened(path)
      const location = 'modelName' in holder ? holder : locationOf(holder)
      const field = location && catalog.getModelFor(location)?.getProperty(path)
      return shortened(field ? firstLine(field.description, reader.language) : path)
    },
    list: (names) =>
      NameList.formatCapped(t, {
        names: names.map(shortened),
        maxListed: MAX_LISTED_NAMES,
        formatRemainder: (count) => t('common:label.nameListMore', { count }),
      }),
  }
}

const resourcesOf = (pkg: PackageStructure) => [...pkg.masterDataResources, ...pkg.userDataResources]

const windowPackageNames = (structure: ProjectStructure, language: Language) =>
  buildPackageDisplayNameLookup(
    Array.from(structure.values(), ({ id, name, source, display }) => ({
      id,
      name,
      display,
      isEditable: PackageSource.isProject(source),
    })),
    language,
  )

/** The catalog has names in the first lines of its texts, and explains them below. */
const firstLine = (text: CatalogText, language: Language): string => (text[language] ?? text.en).split('\n', 1)[0] ?? ''
