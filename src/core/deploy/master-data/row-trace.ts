import type { DeclaredAction } from '#core/deploy/expansion/row-json/declared-action-values.ts'
import type { RowOmission, SkippedElement, UnplacedRow } from '#core/deploy/expansion/unplaced-rows/unplaced-rows.ts'
import type { CapturedResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import type { RowBuildError } from './build-errors.ts'
import type { MasterDataBuildWarning } from './build-warnings.ts'

/** A row of the master data and where it comes from. */
export type TracedRow = {
  /** The very object that the master data holds. */
  readonly json: StaticObject
  readonly scope: CapturedResourceScope
  /** The rows that hold it, outermost first. */
  readonly ancestors: readonly CapturedResourceScope[]
  readonly invocations: readonly DeclaredAction[]
}

/** The rows of a build with their sources, and what became of all others. */
export type MasterDataRowTrace = {
  /** A row stands after those that it holds. */
  readonly rows: readonly TracedRow[]
  readonly omissions: readonly RowOmission<MasterDataBuildWarning>[]
  readonly skippedElements: readonly SkippedElement[]
  /** With any of them the master data is not complete. */
  readonly failures: readonly RowBuildError[]
  /** The namespace that holds the rows; absent when the root is no namespace. */
  readonly root?: CapturedResourceScope
  /** Rows that no row of the master data carries. */
  readonly unplaced: readonly UnplacedRow<MasterDataBuildWarning>[]
}

/** Ties the rows of the master data to their sources while they are written. */
export class RowTraceLog {
  readonly #rows: TracedRow[] = []
  readonly #removed = new Set<TracedRow>()
  /** Made when the first row is removed, which is rare. */
  #byJson?: Map<StaticObject, TracedRow>
  readonly omissions: RowOmission<MasterDataBuildWarning>[] = []
  readonly skippedElements: SkippedElement[] = []
  readonly failures: RowBuildError[] = []

  get rows(): readonly TracedRow[] {
    return this.#removed.size === 0 ? this.#rows : this.#rows.filter((row) => !this.#removed.has(row))
  }

  add(row: TracedRow): void {
    this.#rows.push(row)
    this.#byJson?.set(row.json, row)
  }

  /** Gives back what was known of a row that is not written after all. */
  remove(json: StaticObject): TracedRow | undefined {
    this.#byJson ??= new Map(this.#rows.map((row) => [row.json, row]))
    const traced = this.#byJson.get(json)
    if (traced !== undefined) this.#removed.add(traced)
    return traced
  }
}
