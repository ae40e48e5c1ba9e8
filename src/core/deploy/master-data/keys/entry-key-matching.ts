import type { ResourceKeyWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { ExpandedBinding, ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import type { WarningRowSource } from '#core/deploy/reads/read-warnings.ts'
import { isResolvedRowSource } from '#core/deploy/rows/deploy-row-sources.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { InstanceResolverRow, type MountedRowId, type RowSelection } from '#core/rows/identity/row-selection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

/** A key that differs between the rows of the resource that it names. */
export type PerInstanceKey = {
  readonly kind: 'perInstance'
  readonly parameterName: BindingParameterPath
  readonly rowSource: WarningRowSource
  readonly coordinate: RowSourceCoordinate
  readonly selection: RowSelection
  /** By qualified row key. */
  readonly instanceValues: ReadonlyMap<string, StaticValue>
}

export type KeyResolution = (ExpandedBinding & { readonly kind: 'uniform' }) | PerInstanceKey

/** The row that an entry means, by its qualified row key. */
type MatchedInstance = { readonly instanceId: MountedRowId; readonly key: string }

type UnmatchedReason = Extract<ResourceKeyWarning, { readonly rowId: MountedRowId }>['reason']

/** What the entries of a resource stand on. */
type EntrySources = {
  /** Of the rows of the entries. */
  readonly coordinate: RowSourceCoordinate
  readonly subtree: MasterDataResourceCollection
  readonly instanceResolver: DeployInstanceResolver
}

type EntryKeys = {
  /** One list for each entry; an entry that lacks a key gets none at all. */
  readonly keysByEntry: readonly (readonly ExpandedBinding[])[]
  readonly warnings: readonly ResourceKeyWarning[]
}

/** A name that is filled by half could mean another resource, so that a missing key takes the others with it. */
export function resolvePerEntryResourceKeys(
  entries: readonly ExpandedEntry[],
  keyResolutions: readonly KeyResolution[],
  resource: Pick<MasterDataResource, 'id' | 'location'>,
  sources: EntrySources,
): EntryKeys {
  const warnings: ResourceKeyWarning[] = []
  const site = {
    kind: 'resourceKeyResolutionSkipped',
    resourceId: resource.id,
    modelName: resource.location.modelName,
  } as const
  const ancestorKeys = ancestorSourceKeys(sources)
  const keysByEntry = entries.map((entry) => {
    const keys: ExpandedBinding[] = []
    if (entry.unplacedChildScope || entry.unplacedParentScope) return keys
    for (const resolution of keyResolutions) {
      const { parameterName } = resolution
      if (resolution.kind === 'uniform') {
        keys.push({ parameterName, value: resolution.value })
        continue
      }
      const found = findMatchingInstanceId(entry, resolution, sources.coordinate, ancestorKeys)
      if (found.kind === 'failure') {
        const { rowId } = entry
        warnings.push({
          ...site,
          reason: found.error,
          rowId,
          keyName: parameterName,
          mountType: resolution.rowSource,
        })
        continue
      }
      const { instanceId, key } = found.value
      const value = resolution.instanceValues.get(key)
      if (value === undefined) {
        warnings.push({ ...site, reason: 'instanceValueMissing', instanceId, keyName: parameterName })
      } else keys.push({ parameterName, value })
    }
    return keys.length === keyResolutions.length ? keys : []
  })
  return { keysByEntry, warnings }
}

/** Tells where the rows of a resource above come from, by the key of their coordinate. */
type AncestorSourceKeys = (resourceId: MasterDataResourceId) => string | undefined

/** The row of the target that the entry itself shows, or the only one below which it stands. */
function findMatchingInstanceId(
  { rowId, sourceRow, parentInstanceIds }: Pick<ExpandedEntry, 'rowId' | 'sourceRow' | 'parentInstanceIds'>,
  { coordinate, selection }: Pick<PerInstanceKey, 'coordinate' | 'selection'>,
  entryCoordinate: RowSourceCoordinate,
  ancestorKeys: AncestorSourceKeys,
): Result<MatchedInstance, UnmatchedReason> {
  if (RowSourceCoordinate.equals(entryCoordinate, coordinate)) {
    const own = sourceRow && selection.rowWithIdentityOf(sourceRow.instance, sourceRow.origin)
    return only(own === undefined ? rowsOfId(selection, rowId) : [own])
  }
  if (parentInstanceIds === undefined || parentInstanceIds.size === 0) return Result.failure('entryTypeMismatch')
  const targetKey = RowSourceCoordinate.key(coordinate)
  const candidates: InstanceResolverRow[] = []
  for (const [resourceId, parentRowId] of parentInstanceIds) {
    if (ancestorKeys(resourceId) !== targetKey) continue
    const rows = rowsOfId(selection, parentRowId)
    if (rows.length > 1) return Result.failure('ambiguousAncestors')
    candidates.push(...rows)
  }
  return only(candidates)
}

function only([row, ...others]: readonly InstanceResolverRow[]): Result<MatchedInstance, UnmatchedReason> {
  if (row === undefined) return Result.failure('noAncestorMountsType')
  if (others.length > 0) return Result.failure('ambiguousAncestors')
  return Result.success({ instanceId: row.instance.id, key: InstanceResolverRow.qualifiedRowKey(row) })
}

const rowsBySelection = new WeakMap<RowSelection, ReadonlyMap<MountedRowId, readonly InstanceResolverRow[]>>()

const rowsOfId = (selection: RowSelection, id: MountedRowId): readonly InstanceResolverRow[] =>
  cachedCompute(rowsBySelection, selection, () => Map.groupBy(selection.rows, ({ instance }) => instance.id)).get(id) ??
  []

/** Each resource is asked once for all entries. */
function ancestorSourceKeys({
  subtree,
  instanceResolver,
}: Pick<EntrySources, 'subtree' | 'instanceResolver'>): AncestorSourceKeys {
  const keys = new Map<MasterDataResourceId, string | null>()
  return (resourceId) =>
    cachedCompute(keys, resourceId, () => {
      const resource = subtree.get(resourceId)
      const coordinate = resource && ancestorSourceCoordinate(resource, { subtree, instanceResolver })
      return coordinate === undefined ? null : RowSourceCoordinate.key(coordinate)
    }) ?? undefined
}

function ancestorSourceCoordinate(
  resource: MasterDataResource,
  { subtree, instanceResolver }: Pick<EntrySources, 'subtree' | 'instanceResolver'>,
): RowSourceCoordinate | undefined {
  const mount = subtree.resolveEffectiveMountPath(resource)
  if (mount === undefined || mount.kind === 'dependency') return undefined
  if (mount.kind === 'inlineElement') {
    return Result.valueOrUndefined(instanceResolver.resolveOwnedSource(mount))?.source.coordinate
  }
  const scoped = instanceResolver.scopedRowSource({ definitionTypeId: mount.typeId })
  return isResolvedRowSource(scoped) ? scoped.source.coordinate : undefined
}
