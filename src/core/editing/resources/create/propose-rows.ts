import type { Catalog } from '#core/catalog/catalog.ts'
import { CatalogChildResolution } from '#core/catalog/models/child-resolution.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { composeHostRows } from '#core/deploy/rows/host-rows.ts'
import { getUICompatibleMountPropertiesPerKey } from '#core/editing/bindings/key-compatibility.ts'
import { type LocalMountOption, resolveMountPathOptions } from '#core/editing/bindings/mount-options.ts'
import {
  type MountedSite,
  mountedSiteEffectiveProperties,
  mountedSiteRowSourceKey,
} from '#core/model/project/mounted-site.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import { ParentRef, selfAndAncestors } from '#core/model/references/parent-ref.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { modelRowSchema } from '#core/transforms/binding-checks/schema/model-binding-validation.ts'
import { propertyReadersOf } from '#core/transforms/resource-facts/property-readers.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { CreateLocation } from './create-location.ts'
import { ownKeysOf } from './key-proposals.ts'
import { openFields, startBindings } from './start-bindings.ts'

type NewResourcePlace = {
  readonly project: Project
  readonly packageId: PackageId
  readonly catalog: Catalog
  readonly place: CreateLocation
  readonly model: ModelCatalog
  /** What something refers to already, though nothing is called so yet. */
  readonly wantedName?: string | undefined
}

type ProposedRows = {
  /** What a new resource is most likely about. */
  readonly type: LocalMountOption
  /** Another type is as likely. */
  readonly isUnsure: boolean
}

const remembered = new WeakChainCache<{ readonly rows: ProposedRows | undefined }>()

/**
 * The type whose rows a new resource should read. Nothing where people want one entry alone, such as an inventory, and
 * where the resource above brings its rows along.
 */
export const proposeRows = (asked: NewResourcePlace): ProposedRows | undefined => {
  const { project, packageId, catalog, place, model, wantedName } = asked
  return cachedComputeWeakChain(
    remembered,
    [project, catalog, model],
    JSON.stringify([packageId, place, wantedName]),
    () => {
      const [best, second] = likelyTypes(asked).toSorted((a, b) => a.rank - b.rank)
      return { rows: best && { type: best.option, isUnsure: second?.rank === best.rank } }
    },
  ).rows
}

type LikelyType = { readonly option: LocalMountOption; readonly rank: number }

function likelyTypes(asked: NewResourcePlace): readonly LikelyType[] {
  const { project, packageId, catalog, place, model, wantedName } = asked
  if (place.kind === 'root' || model.isTransactionValueModel) return []
  const bound = requirePackage(project, packageId)
  const { masterDataResources } = bound.pkg
  const parent = masterDataResources.get(parentIdOf(place))
  if (parent === undefined || masterDataResources.resolveEffectiveMountPath(parent) !== undefined) return []
  const isListed = place.kind !== 'directChild'
  if (!isListed && !isAboutRows(model, catalog)) return []

  const readers = propertyReadersOf(project, catalog)
  const present = presentReaders(bound, { parent, model, catalog })
  const namesAbove = fixedTextsFrom(parent, bound)
  return resolveMountPathOptions(project, bound.pkg).localTypes.flatMap((option) => {
    const site = bound.resolveMountPathToSite(option.mountPath)
    const source = site && mountedSiteRowSourceKey(site)
    if (site === undefined || source === undefined) return []
    if (present.beside.has(source) || present.elsewhere.has(source)) return []
    const ids = rowIdsOf(bound, site) ?? []
    if (ids.length === 0 || (wantedName !== undefined && !ids.includes(wantedName))) return []
    if (!hasAllKeys(option, { bound, model, catalog })) return []
    const isSent = readers.readsRowsOf(source)
    const hasUnreadNumber = mountedSiteEffectiveProperties(site).ordered.some(
      ({ id, type, bindingHint }) =>
        type.kind === 'primitive' &&
        PrimitiveType.isNumeric(type.primitiveType) &&
        bindingHint !== 'userData' &&
        readers.needsOf(source, id) === undefined,
    )
    // Entries of a list are things that the backend does not know yet; a rate is about those that it knows, and needs a
    // price that nobody has read.
    const isLikely = isListed ? !isSent : hasUnreadNumber
    if (!isListed && !isSent && !hasUnreadNumber) return []
    // The group "quests" is for rows of Quest.
    const isNamedAbove = namesAbove.some((name) => name.includes(option.typeName.toLowerCase()))
    const isNamedLike = isNamedAbove || model.name.toLowerCase().includes(option.typeName.toLowerCase())
    // Players hold things of any type, but a currency without a number is neither a quest nor a reward.
    if (isListed && takesActions(model, catalog) && !isNamedLike && (isSent || !hasUnreadNumber)) return []
    return [{ option, rank: (present.alike.has(source) ? 4 : 0) + (isLikely ? 0 : 2) + (isNamedAbove ? 0 : 1) }]
  })
}

type NewBelow = { readonly parent: MasterDataResource; readonly model: ModelCatalog; readonly catalog: Catalog }

/** The rows that resources read already. */
function presentReaders(bound: ProjectPackage, { parent, model, catalog }: NewBelow) {
  const isAlike = ({ location }: MasterDataResource) => KvxResourceLocation.equals(location, model.location)
  const alike = bound.pkg.masterDataResources.toArray().filter(isAlike)
  const rowsOf = (readers: readonly MasterDataResource[], reading = bound) =>
    readers.map((reader) => rowSourceAt(reading, reading.resolveEffectiveMountPath(reader)))
  const isEntry = ({ location: { service, modelName }, parent: { kind } }: MasterDataResource) => {
    const other = catalog.getModel(service, modelName)
    return kind === 'arrayElement' || (kind === 'direct' && other !== undefined && !takesActions(other, catalog))
  }
  const entriesOf = ({ pkg }: ProjectPackage) =>
    pkg.masterDataResources.toArray().filter((other) => isEntry(other) && !isAlike(other))
  return {
    alike: new Set(rowsOf(alike)),
    beside: new Set(rowsOf(alike.filter((other) => ParentRef.parentId(other.parent) === parent.id))),
    // The rows of Quest, which are the quests of a group, become no items as well, and items of another package no roles;
    // only prices and the like are about both.
    elsewhere: takesActions(model, catalog)
      ? new Set()
      : new Set(
          Array.from(bound.project, ({ id }) => requirePackage(bound.project, id)).flatMap((other) =>
            rowsOf(entriesOf(other), other),
          ),
        ),
  }
}

const fixedTextsFrom = (resource: MasterDataResource, { pkg }: ProjectPackage): readonly string[] =>
  selfAndAncestors(pkg.masterDataResources, resource)
    .flatMap(({ declaredBindings }) => declaredBindings.toArray())
    .flatMap((binding) => (binding.kind === 'static' ? [`${binding.value}`.toLowerCase()] : []))

/** Whether the rows of the type have a property for each key of the model. */
function hasAllKeys(
  { mountPath }: LocalMountOption,
  { bound, model: { location }, catalog }: Omit<NewBelow, 'parent'> & { readonly bound: ProjectPackage },
): boolean {
  const keys = ownKeysOf(catalog, location)
  const fitting = getUICompatibleMountPropertiesPerKey({ bound, mountPath, catalog, location, keys })
  return keys.every(({ fieldName }) => fitting?.get(fieldName)?.length)
}

const parentIdOf = (place: Exclude<CreateLocation, { readonly kind: 'root' }>): MasterDataResourceId =>
  place.kind === 'intermediateArrayChild' ? place.intermediate.parentResourceId : place.parentResourceId

const rowSourceAt = (bound: ProjectPackage, mountPath: MountPath | undefined): string | undefined => {
  const site = mountPath && bound.resolveMountPathToSite(mountPath)
  return site && mountedSiteRowSourceKey(site)
}

/** The ids of the rows that a package has at a mount; nothing for lists inside rows. */
export function rowIdsAt(bound: ProjectPackage, mountPath: MountPath): readonly string[] | undefined {
  const site = bound.resolveMountPathToSite(mountPath)
  return site && rowIdsOf(bound, site)
}

function rowIdsOf({ project, pkg }: ProjectPackage, site: MountedSite): readonly string[] | undefined {
  const type = site.kind === 'domainType' ? site.resolution.canonicalType : undefined
  const rows = type && composeHostRows({ project, viewer: pkg, type })
  return rows?.kind === 'composed' ? Array.from(rows.composition.entries.values(), ({ id }) => id) : undefined
}

/** Whether other master data stands below each entry, as items do in an inventory. */
export function holdsEntries(model: ModelCatalog, catalog: Catalog): boolean {
  const { arrayEntries } = CatalogChildResolution.resolveForModel({ catalog, ...model.location })
  return (Result.valueOrUndefined(arrayEntries) ?? []).some(
    ({ service, modelName }) => catalog.getModel(service, modelName)?.dataKind === 'masterData',
  )
}

/**
 * Whether one entry alone would say little: it has nothing but texts, or it says what players pay or get without a value
 * of its own that somebody must choose.
 */
function isAboutRows(model: ModelCatalog, catalog: Catalog): boolean {
  const { location } = model
  const schema = Result.valueOrUndefined(modelRowSchema(catalog, location))?.properties ?? []
  const keys = new Set<string>(ownKeysOf(catalog, location).map(({ fieldName }) => fieldName))
  const open = openFields(schema, startBindings(schema, [])).filter(({ name }) => !keys.has(name))
  if (open.some(({ type }) => type.kind === 'primitive')) return false
  if (takesActions(model, catalog)) return true
  return modelsBelow(model, catalog).length === 0 && schema.every(({ name, type }) => keys.has(name) || isText(type))
}

/** Whether the model says what players pay or get. */
const takesActions = (model: ModelCatalog, catalog: Catalog): boolean =>
  modelsBelow(model, catalog).some((below) => below?.isTransactionValueModel)

const modelsBelow = (model: ModelCatalog, catalog: Catalog): readonly (ModelCatalog | undefined)[] =>
  CatalogChildResolution.resolveForModel({ catalog, ...model.location }).entries.map(({ service, modelName }) =>
    catalog.getModel(service, modelName),
  )

const isText = (type: CatalogSchemaType): boolean => type.kind === 'primitive' && type.primitiveType === 'string'
