/*
 * Holds the records for a package's own rows and for its changes to rows of others, with the
 * operations that create, compare, alter, store and restore them. Values from code enter through
 * InstanceValues.create and stored JSON through a row restore; both check each value and refuse
 * the reserved id as a property. Records are not changed in place: an altering operation gives
 * back a new record, or the very same one when nothing differs. One restore shares its last type
 * and its known property names among the rows it reads.
 */
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { StaticValue, type StaticValueRefusal } from '#core/values/json/static-value.ts'
import type { BrandedText } from '#core/values/names/branded-text.ts'
import {
  DomainTypeInstanceId,
  generatedIdType,
  type PackageId,
  PropertyId,
  RESERVED_ID,
} from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** Tells a package's own rows apart and names their files; it stays when a row's id changes. */
export type AuthoredValueRowKey = BrandedText<'AuthoredValueRowKey'>

export const AuthoredValueRowKey = generatedIdType<AuthoredValueRowKey>('AuthoredValueRowKey', 'row_')

/** What a row stores. Its id is no value, and a property without a value has no entry. */
export type InstanceValues = ReadonlyMap<PropertyId, StaticValue>

/** A row that a package writes whole. */
export type AuthoredDomainInstance = {
  /** The declaration that it is written under. */
  readonly type: PackageTypeKey
  readonly id: DomainTypeInstanceId
  readonly rowKey: AuthoredValueRowKey
  readonly values: InstanceValues
}

/** What a package changes in a row that another package writes. */
export type OverlayDomainInstance = {
  readonly type: PackageTypeKey
  readonly sourceInstanceId: DomainTypeInstanceId
  /**
   * A property that is missing here keeps the value of the row.
   */
  readonly overrides: InstanceValues
  /** Takes the row away for this package and for those that depend on it. */
  readonly suppressed: boolean
}

/** A row cannot hold what was written to it. */
export type InstanceWriteRefused = {
  readonly kind: 'instanceWriteRefused'
  readonly refusal:
    | { readonly code: 'instanceIdValueNotAllowed' }
    /** The id of a row belongs to the package that writes the row. */
    | { readonly code: 'ancestorRowIdNotWritable' }
    | {
        readonly code: 'instanceValueNotStorable'
        readonly propertyId: PropertyId
        readonly reason: StaticValueRefusal['kind']
      }
}

export const InstanceValues = {
  // The order of the properties does not count. With equal sizes, finding every property of a in b
  // leaves no room for a surplus one in b, so one pass is enough.
  equals(a: InstanceValues, b: InstanceValues): boolean {
    if (a === b) return true
    if (a.size !== b.size) return false
    for (const [propertyId, value] of a) {
      if (!b.has(propertyId) || !StaticValue.equals(value, b.get(propertyId))) return false
    }
    return true
  },

  /** The last value of a property counts. */
  create(entries: Iterable<readonly [PropertyId, unknown]>): Result<InstanceValues, InstanceWriteRefused> {
    const values = new Map<PropertyId, StaticValue>()
    // The first refusal ends the whole write, even where a later entry for the same property would
    // have replaced the bad value.
    for (const [propertyId, value] of entries) {
      if (propertyId === RESERVED_ID) return refusedWrite({ code: 'instanceIdValueNotAllowed' })
      const normalized = StaticValue.normalize(value)
      if (normalized.kind === 'failure') {
        return refusedWrite({ code: 'instanceValueNotStorable', propertyId, reason: normalized.error.kind })
      }
      // A repeated property keeps its first place in the map: [p, 1], [q, 2], [p, 3] gives p = 3,
      // then q = 2.
      values.set(propertyId, normalized.value)
    }
    return Result.success(values)
  },
}

export const refusedWrite = (refusal: InstanceWriteRefused['refusal']): Result<never, InstanceWriteRefused> =>
  Result.failure({ kind: 'instanceWriteRefused', refusal })

export const AuthoredDomainInstance = {
  create: (
    row: Omit<AuthoredDomainInstance, 'values'> & { readonly values: Iterable<readonly [PropertyId, unknown]> },
  ): Result<AuthoredDomainInstance, InstanceWriteRefused> =>
    Result.map(InstanceValues.create(row.values), (values) => ({ ...row, values })),

  // An unchanged row comes back as the same object, so what is cached by the identity of the
  // record, such as its mounted row, is found again.
  withId: (instance: AuthoredDomainInstance, id: DomainTypeInstanceId): AuthoredDomainInstance =>
    instance.id === id ? instance : { ...instance, id },

  withValues: (instance: AuthoredDomainInstance, values: InstanceValues): AuthoredDomainInstance =>
    InstanceValues.equals(instance.values, values) ? instance : { ...instance, values },

  renamePackageId: (instance: AuthoredDomainInstance, oldId: PackageId, newId: PackageId): AuthoredDomainInstance =>
    withRenamedType(instance, oldId, newId),

  // The values become a plain object, since JSON.stringify would write a Map as {}.
  toSnapshotDto: ({ type, id, rowKey, values }: AuthoredDomainInstance) => ({
    type,
    id,
    rowKey,
    values: Object.fromEntries(values),
  }),
}

export const OverlayDomainInstance = {
  // Suppression alone counts as an effect, whereas writesValues is then false.
  hasEffect: ({ overrides, suppressed }: OverlayDomainInstance): boolean => overrides.size > 0 || suppressed,

  /** A row that is taken away has no values left to change. */
  writesValues: ({ overrides, suppressed }: OverlayDomainInstance): boolean => overrides.size > 0 && !suppressed,

  /** The row's values with the overrides in their place; those that the row lacks come last. */
  applyTo: ({ overrides }: OverlayDomainInstance, values: InstanceValues): InstanceValues =>
    overrides.size === 0 ? values : new Map([...values, ...overrides]),

  withSourceInstanceId: (overlay: OverlayDomainInstance, id: DomainTypeInstanceId): OverlayDomainInstance =>
    overlay.sourceInstanceId === id ? overlay : { ...overlay, sourceInstanceId: id },

  withOverrides: (overlay: OverlayDomainInstance, overrides: InstanceValues): OverlayDomainInstance =>
    InstanceValues.equals(overlay.overrides, overrides) ? overlay : { ...overlay, overrides },

  renamePackageId: (overlay: OverlayDomainInstance, oldId: PackageId, newId: PackageId): OverlayDomainInstance =>
    withRenamedType(overlay, oldId, newId),

  toSnapshotDto: ({ type, sourceInstanceId, overrides, suppressed }: OverlayDomainInstance) => ({
    type,
    sourceInstanceId,
    overrides: Object.fromEntries(overrides),
    suppressed,
  }),
}

function withRenamedType<Row extends { readonly type: PackageTypeKey }>(
  row: Row,
  oldId: PackageId,
  newId: PackageId,
): Row {
  const type = PackageTypeKey.renamePackageId(row.type, oldId, newId)
  // Depends on the renamed key being the same object when nothing was renamed; a fresh but equal
  // key would copy the row.
  return type === row.type ? row : { ...row, type }
}

/**
 * A field added to a record has to be added to its list here as well as in toSnapshotDto and in
 * the restore, since the check for a closed object goes by these names.
 */
const ROW_FIELDS = ['type', 'id', 'rowKey', 'values']
const OVERLAY_FIELDS = ['type', 'sourceInstanceId', 'overrides', 'suppressed']

/**
 * Starts with an empty memory on each call; for a list, one createRowRestore used for all rows
 * saves the repeated checks.
 */
export const restoreAuthored = (json: unknown): Result<AuthoredDomainInstance, RestoreError> =>
  createRowRestore().authored(json)

export const restoreOverlay = (json: unknown): Result<OverlayDomainInstance, RestoreError> =>
  createRowRestore().overlay(json)

type KnownPropertyIds = Map<string, PropertyId>

/**
 * For rows that stand in one list. They repeat their types and properties, so that these are checked once and shared:
 * a project has tens of thousands of rows, and all are restored whenever it crosses between the processes.
 */
export function createRowRestore() {
  // Holds only names that passed as property ids, and serves the values of rows and the overrides
  // alike.
  const propertyIds: KnownPropertyIds = new Map()
  // Only the last type is kept, which suits rows grouped by type: in A, A, B, B two are checked in
  // full, in A, B, A, B all four.
  let previousType: PackageTypeKey | undefined
  const restoreType = (json: unknown): Result<PackageTypeKey, RestoreError> => {
    if (previousType !== undefined && isStoredType(json, previousType)) return Result.success(previousType)
    const type = RestoreError.at(['type'], PackageTypeKey.restore(json))
    // A refused type clears the memory, so the next row is checked in full again.
    previousType = Result.valueOrUndefined(type)
    return type
  }
  return {
    authored(json: unknown): Result<AuthoredDomainInstance, RestoreError> {
      const refusal = RestoreError.unlessClosedObject(json, 'row', ROW_FIELDS)
      if (refusal) return refusal
      const fields = RestoreError.fieldsOf(json)
      const type = restoreType(fields.type)
      if (type.kind === 'failure') return type
      const id = RestoreError.parseAt(['id'], fields.id, DomainTypeInstanceId)
      if (id.kind === 'failure') return id
      const rowKey = RestoreError.parseAt(['rowKey'], fields.rowKey, AuthoredValueRowKey)
      if (rowKey.kind === 'failure') return rowKey
      const values = restoreInstanceValues('values', fields.values, propertyIds)
      if (values.kind === 'failure') return values
      return Result.success({ type: type.value, id: id.value, rowKey: rowKey.value, values: values.value })
    },

    overlay(json: unknown): Result<OverlayDomainInstance, RestoreError> {
      const refusal = RestoreError.unlessClosedObject(json, 'row override', OVERLAY_FIELDS)
      if (refusal) return refusal
      const fields = RestoreError.fieldsOf(json)
      // Passed as functions, so that no field is checked before Result.combine calls for it.
      return Result.combine({
        type: () => restoreType(fields.type),
        sourceInstanceId: () =>
          RestoreError.parseAt(['sourceInstanceId'], fields.sourceInstanceId, DomainTypeInstanceId),
        overrides: () => restoreInstanceValues('overrides', fields.overrides, propertyIds),
        suppressed: () => RestoreError.booleanAt(['suppressed'], fields.suppressed),
      })
    },
  }
}

/**
 * With both ids equal, the number of keys settles the rest: { packageId, domainTypeId, name } has
 * three against two, so it does not match and goes to the full check, which refuses it.
 */
function isStoredType(json: unknown, type: PackageTypeKey): boolean {
  const fields = RestoreError.fieldsOf(json)
  return (
    fields.packageId === type.packageId &&
    fields.domainTypeId === type.domainTypeId &&
    Object.keys(fields).length === Object.keys(type).length
  )
}

/**
 * The field name heads the path of each error, as in ['values', 'x'], and the first bad member
 * ends the reading. Without knownIds, each call begins with its own empty map.
 */
export function restoreInstanceValues(
  field: string,
  json: unknown,
  knownIds: KnownPropertyIds = new Map(),
): Result<InstanceValues, RestoreError> {
  const refusal = RestoreError.unlessObject(json, 'record')
  if (refusal) return RestoreError.at([field], refusal)
  const values = new Map<PropertyId, StaticValue>()
  const members = RestoreError.fieldsOf(json)
  for (const name of Object.keys(members)) {
    const member = members[name]
    let propertyId = knownIds.get(name)
    // A known name skips both checks here. That holds only because it is remembered after them:
    // the reserved id does not get into the map and is refused each time.
    if (propertyId === undefined) {
      const created = PropertyId.create(name)
      if (created.kind === 'failure') return RestoreError.rejected([field, name], name, created)
      if (created.value === RESERVED_ID) {
        return Result.failure(RestoreError.invalidValue([field, name], 'reservedId', member))
      }
      propertyId = created.value
      knownIds.set(name, propertyId)
    }
    // Values differ from row to row, so they are checked whether the name is known or not.
    const value = StaticValue.normalizeParsed(member)
    if (value.kind === 'failure') return RestoreError.invalidValueAt([field, name], member, value)
    values.set(propertyId, value.value)
  }
  return Result.success(values)
}
