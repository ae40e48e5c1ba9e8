import {
  type AuthoredDomainInstance,
  type AuthoredValueRowKey,
  InstanceValues,
  type OverlayDomainInstance,
} from '#core/model/instances/instance-records.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import type { DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { type InstanceIdChange, type MoveGroups, rowIdKey } from './id-changes.ts'

/** A row that got a new id. */
type EffectCause = {
  readonly packageId: PackageId
  readonly type: PackageTypeKey
  readonly rowKey: AuthoredValueRowKey
}

/** What new ids changed in a row. One that moved itself has an effect under each of its two ids. */
export type RowEffect = {
  readonly packageId: PackageId
  readonly type: PackageTypeKey
  /** Absent for what a package changes in the row of another one. */
  readonly rowKey?: AuthoredValueRowKey
  readonly rowId: DomainTypeInstanceId
  /** Properties whose values changed. */
  readonly propertyIds: readonly PropertyId[]
  readonly identityMoved: boolean
  readonly causes: readonly EffectCause[]
}

/** The rows that move in one edit, and their package. */
export type MoveSource = { readonly packageId: PackageId; readonly groups: MoveGroups }

type Change<Row> = {
  readonly packageId: PackageId
  readonly before: Row
  readonly after: Row
  /** Those that the values of the row followed. */
  readonly changes: readonly InstanceIdChange[]
  readonly source: MoveSource
}

export function authoredEffects({
  packageId,
  before,
  after,
  changes,
  source,
}: Change<AuthoredDomainInstance>): readonly RowEffect[] {
  const { type, rowKey } = before
  const identityMoved = before.id !== after.id
  const causes = effectCauses(changes, source)
  const isNamed = causes.some((cause) => cause.rowKey === rowKey && PackageTypeKey.equals(cause.type, type))
  const allCauses = identityMoved && !isNamed ? [...causes, { packageId: source.packageId, type, rowKey }] : causes
  if (allCauses.length === 0) return []
  const propertyIds = changedProperties(before.values, after.values)
  return [...new Set([before.id, after.id])].map((rowId) => ({
    packageId,
    type,
    rowKey,
    rowId,
    propertyIds,
    identityMoved,
    causes: allCauses,
  }))
}

/** `rowChange` is the change that the overlay itself followed. */
export function overlayEffects({
  packageId,
  before,
  after,
  changes,
  source,
  rowChange,
}: Change<OverlayDomainInstance> & {
  readonly rowChange: InstanceIdChange | undefined
}): readonly RowEffect[] {
  const causes = effectCauses(rowChange === undefined ? changes : [...changes, rowChange], source)
  if (causes.length === 0) return []
  const identityMoved = rowChange !== undefined
  const propertyIds = identityMoved ? [...after.overrides.keys()] : changedProperties(before.overrides, after.overrides)
  return [...new Set([before.sourceInstanceId, after.sourceInstanceId])].map((rowId) => ({
    packageId,
    type: before.type,
    rowId,
    propertyIds,
    identityMoved,
    causes,
  }))
}

function effectCauses(changes: readonly InstanceIdChange[], { packageId, groups }: MoveSource): readonly EffectCause[] {
  const moved = new Set(changes.flatMap(({ type, oldId }) => groups.get(rowIdKey(type, oldId)) ?? []))
  return [...moved].flatMap(({ type, rowKeys }) => rowKeys.map((rowKey) => ({ packageId, type, rowKey })))
}

function changedProperties(before: InstanceValues, after: InstanceValues): readonly PropertyId[] {
  if (InstanceValues.equals(before, after)) return []
  const propertyIds = new Set([...before.keys(), ...after.keys()])
  return [...propertyIds].filter((id) => !StaticValue.equals(before.get(id), after.get(id)))
}
