import { MountedRow } from '#core/model/instances/mounted-row.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { type CellProvenance, RowOrigin, type RowOriginKnowledge } from '#core/rows/composition/row-provenance.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeInstanceId, InlineElementId, PackageId } from '#core/values/names/identifiers.ts'

export type MountedRowId = DomainTypeInstanceId | InlineElementId

/** A row of a selection, with what is known of it besides its values. */
export type InstanceResolverRow = {
  /** Under the id that the selection gives it. */
  readonly instance: MountedRow
  /** As packages store it, when it is another object. */
  readonly originalInstance?: MountedRow | undefined
  /** Other ids that name it. */
  readonly aliasIds?: readonly MountedRowId[]
  /** The row's key does not compose, so that it only stores its id. */
  readonly isIdProvisional?: boolean
  readonly origin?: RowOrigin | undefined
  readonly cellProvenance?: CellProvenance | undefined
}

export const InstanceResolverRow = {
  ownerPackageIds: ({ origin }: InstanceResolverRow): readonly PackageId[] =>
    origin === undefined ? [] : [origin.authorPackageId],

  /** Two rows of a project share it exactly when they are the same row, selected for the same type. */
  qualifiedRowKey: ({ instance, origin }: InstanceResolverRow): string =>
    [
      origin === undefined ? '' : `${origin.authorPackageId}/${PackageTypeKey.toKeyString(origin.root)}`,
      MountedRow.keyOf(instance),
    ].join('|'),
}

export type RowLookup =
  | { readonly kind: 'unique'; readonly instance: MountedRow }
  | { readonly kind: 'missing' }
  | { readonly kind: 'ambiguous'; readonly instances: readonly MountedRow[] }

type IdIndex = {
  /** Rows that have the id by right: it is composed, or their type composes none. */
  readonly byId: ReadonlyMap<string, readonly InstanceResolverRow[]>
  /** Rows that answer to the id without having it. */
  readonly byOtherId: ReadonlyMap<string, readonly InstanceResolverRow[]>
}

type RowsBy<Key> = ReadonlyMap<Key, readonly InstanceResolverRow[]>

const UNKNOWN_ORIGIN: RowOriginKnowledge = { kind: 'unknown' }
const CONFLICTING = { kind: 'conflicting' } as const
const MISSING: RowLookup = { kind: 'missing' }
const NO_ROWS: readonly InstanceResolverRow[] = []

/** The rows of one source in their order, found by id, by identity or by the row itself without a search. */
export class RowSelection {
  readonly rows: readonly InstanceResolverRow[]
  #ids?: IdIndex
  readonly #instances = new Map<readonly InstanceResolverRow[], readonly MountedRow[]>()
  #isOfOneAuthor?: boolean
  #byIdentity?: RowsBy<string>
  #byInstance?: RowsBy<MountedRow>

  constructor(rows: readonly InstanceResolverRow[]) {
    this.rows = rows
  }

  *[Symbol.iterator](): IterableIterator<MountedRow> {
    for (const { instance } of this.rows) yield instance
  }

  get isEmpty(): boolean {
    return this.rows.length === 0
  }

  filter(isWanted: (row: InstanceResolverRow) => boolean): RowSelection {
    const rows = this.rows.filter(isWanted)
    return rows.length === this.rows.length ? this : new RowSelection(rows)
  }

  /**
   * All rows that a stored reference to the id may mean. A row that has the id hides those that only store it or had
   * it before. One that is found by its former id stands for all that share its present one.
   */
  findAllById(id: string): readonly MountedRow[] {
    return this.#instancesOf(this.#rowsMeantBy(id))
  }

  lookupExactId(id: string): RowLookup {
    const rows = this.#rowsMeantBy(id)
    const first = rows[0]?.instance
    if (first === undefined) return MISSING
    return rows.every(({ instance }) => instance === first)
      ? { kind: 'unique', instance: first }
      : { kind: 'ambiguous', instances: this.#instancesOf(rows) }
  }

  /** Many rows may share an id, and as many references name it. */
  #instancesOf(rows: readonly InstanceResolverRow[]): readonly MountedRow[] {
    return rows.length < 2 ? instancesOf(rows) : cachedCompute(this.#instances, rows, instancesOf)
  }

  #rowsMeantBy(id: string): readonly InstanceResolverRow[] {
    const { byId, byOtherId } = this.#idIndex()
    const holders = byId.get(id)
    if (holders !== undefined) return holders
    const others = byOtherId.get(id) ?? NO_ROWS
    const [only] = others
    const sharers =
      others.length === 1 && only !== undefined && !only.isIdProvisional ? byId.get(only.instance.id) : undefined
    return sharers ?? others
  }

  /** The same row in this selection. Without an origin it must be the only one of its identity. */
  rowWithIdentityOf(instance: MountedRow, origin?: RowOrigin): InstanceResolverRow | undefined {
    this.#isOfOneAuthor ??= haveOneAuthor(this.rows)
    if (this.#isOfOneAuthor) {
      // His rows have identities of their own, so that the row is found by its id.
      const [row, ...others] = this.#idIndex().byId.get(instance.id) ?? []
      const isSame = row?.instance === instance && others.length === 0
      if (isSame && (origin === undefined || (row.origin && RowOrigin.equals(row.origin, origin)))) return row
    }
    this.#byIdentity ??= indexIdentities(this.rows)
    const rows = this.#byIdentity.get(identityKeyIn(this.rows, instance)) ?? []
    const matching =
      origin === undefined
        ? rows
        : rows.filter((row) => row.origin !== undefined && RowOrigin.equals(row.origin, origin))
    return matching.length === 1 ? matching[0] : undefined
  }

  /** Also told for the row as packages store it. */
  rowOriginOf(instance: MountedRow): RowOriginKnowledge {
    const [first, ...others] = this.#rowsOf(instance).flatMap(({ origin }) => origin ?? [])
    if (first === undefined) return UNKNOWN_ORIGIN
    return others.every((other) => RowOrigin.equals(first, other)) ? { kind: 'known', origin: first } : CONFLICTING
  }

  /** Nothing when nobody knows who wrote the cells. */
  cellProvenanceOf(instance: MountedRow): CellProvenance | undefined {
    const [first, ...others] = this.#rowsOf(instance).flatMap(({ cellProvenance }) => cellProvenance ?? [])
    return others.every((other) => other === first) ? first : CONFLICTING
  }

  #idIndex(): IdIndex {
    this.#ids ??= indexIds(this.rows)
    return this.#ids
  }

  #rowsOf(instance: MountedRow): readonly InstanceResolverRow[] {
    this.#byInstance ??= indexInstances(this.rows)
    return this.#byInstance.get(instance) ?? []
  }
}

/** A selection that tells who wrote each of its rows. */
export const selectionWithOrigins = (rows: readonly InstanceResolverRow[]): RowSelection => new RowSelection(rows)

/** A row that was reached on several ways is one row. */
const instancesOf = (rows: readonly InstanceResolverRow[]): readonly MountedRow[] => {
  const instances = rows.map(({ instance }) => instance)
  return instances.length < 2 ? instances : [...new Set(instances)]
}

/** Rows of one selection share the object that tells their origin. */
const haveOneAuthor = (rows: readonly InstanceResolverRow[]): boolean =>
  rows.every(({ origin }) => origin !== undefined && origin === rows[0]?.origin)

function indexIds(rows: readonly InstanceResolverRow[]): IdIndex {
  const byId = new Map<string, InstanceResolverRow[]>()
  const byOtherId = new Map<string, InstanceResolverRow[]>()
  for (const row of rows) {
    const { instance, aliasIds, isIdProvisional = false } = row
    const { id } = instance
    file(isIdProvisional ? byOtherId : byId, id, row)
    if (aliasIds === undefined || aliasIds.length === 0) continue
    for (const alias of new Set(aliasIds)) if (alias !== id) file(byOtherId, alias, row)
  }
  return { byId, byOtherId }
}

function indexIdentities(rows: readonly InstanceResolverRow[]): RowsBy<string> {
  const index = new Map<string, InstanceResolverRow[]>()
  for (const row of rows) file(index, identityKeyIn(rows, row.instance), row)
  return index
}

/** Nearly all rows of a selection are of the type of the first one, and need no more than their own key. */
function identityKeyIn([first]: readonly InstanceResolverRow[], row: MountedRow): string {
  const isOfFirstType =
    row.kind === 'authored' &&
    first?.instance.kind === 'authored' &&
    PackageTypeKey.equals(row.type, first.instance.type)
  return isOfFirstType ? row.rowKey : MountedRow.keyOf(row)
}

/** Finds a row also as packages store it. */
function indexInstances(rows: readonly InstanceResolverRow[]): RowsBy<MountedRow> {
  const index = new Map<MountedRow, InstanceResolverRow[]>()
  for (const row of rows) {
    const { instance, originalInstance = instance } = row
    file(index, instance, row)
    if (originalInstance !== instance) file(index, originalInstance, row)
  }
  return index
}

function file<Key>(index: Map<Key, InstanceResolverRow[]>, key: Key, row: InstanceResolverRow): void {
  const rows = index.get(key)
  if (rows === undefined) index.set(key, [row])
  else rows.push(row)
}
