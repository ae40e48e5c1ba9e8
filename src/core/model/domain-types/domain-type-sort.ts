import { RestoreError } from '#core/values/errors/restore-error.ts'
import { Stored, storedRecord } from '#core/values/errors/stored-record.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

const DIRECTIONS = ['asc', 'desc'] as const

export type SortDirection = (typeof DIRECTIONS)[number]

/** Order in which the rows of a type, or the elements of an inline list, are shown. */
export type DomainTypeSort =
  | { readonly kind: 'id'; readonly direction: SortDirection }
  | { readonly kind: 'property'; readonly propertyId: PropertyId; readonly direction: SortDirection }

/** Stored form; without a key the rows are sorted by their ids. */
export type DomainTypeSortDto = { readonly key: PropertyId | null; readonly direction: SortDirection }

const BY_ID: DomainTypeSort = { kind: 'id', direction: 'asc' }

export const DomainTypeSort = {
  byId: (): DomainTypeSort => BY_ID,

  /** Without what a view of the sort says besides. */
  forDomainType: (sort: DomainTypeSort): DomainTypeSort =>
    sort.kind === 'id'
      ? { kind: 'id', direction: sort.direction }
      : { kind: 'property', propertyId: sort.propertyId, direction: sort.direction },

  equals: (a: DomainTypeSort, b: DomainTypeSort): boolean =>
    a.direction === b.direction && DomainTypeSort.toSnapshotDto(a).key === DomainTypeSort.toSnapshotDto(b).key,

  toSnapshotDto: (sort: DomainTypeSort): DomainTypeSortDto => ({
    key: sort.kind === 'property' ? sort.propertyId : null,
    direction: sort.direction,
  }),

  restore(json: unknown): Result<DomainTypeSort, RestoreError> {
    return Result.map(restoreDto(json), ({ key, direction }) =>
      key === null ? { kind: 'id', direction } : { kind: 'property', propertyId: key, direction },
    )
  },
}

const restoreDto = storedRecord('sort', () => ({
  key: (path, key) => (key === null ? Result.success(null) : RestoreError.parseAt(path, key, PropertyId)),
  direction: Stored.oneOf(DIRECTIONS, 'asc or desc'),
}))
