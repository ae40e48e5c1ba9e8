import type { DeclaredAction } from '#core/deploy/expansion/row-json/declared-action-values.ts'
import type { CapturedResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { RowBuildError } from './build-errors.ts'
import type { ElementWarning } from './build-warnings.ts'

/** A row of the master data and where it comes from. */
export type TracedRow = {
  /** The very object that the master data holds. */
  readonly json: StaticObject
  readonly scope: CapturedResourceScope
  /** The rows that hold it, outermost first. */
  readonly ancestors: readonly CapturedResourceScope[]
  readonly invocations: readonly DeclaredAction[]
}

export type RowOmissionReason =
  | {
      readonly kind: 'actionRefused'
      readonly warnings: readonly Extract<ElementWarning, { readonly kind: 'actionValueInvalid' }>[]
    }
  /** Its action gives nothing to send. */
  | { readonly kind: 'noAction' }
  | {
      readonly kind: 'itemCountExceeded'
      readonly failure: Extract<RowBuildError, { readonly kind: 'itemCountAboveMaximum' }>
    }

/** A row that was to be written and is left out. */
export type RowOmission = {
  readonly resourceId: MasterDataResourceId
  readonly instanceId: MountedRowId
  readonly sourceRow?: RowWithOrigin
  readonly reason: RowOmissionReason
}

/** A list below a row that the format does not ask for there. */
export type SkippedElement = {
  readonly parentResourceId: MasterDataResourceId
  readonly jsonKey: KvxPropertyName
  readonly model: KvxResourceLocation
}

/** Ties the rows of the master data to their sources while they are written. */
export class RowTraceLog {
  readonly #rows = new Map<StaticObject, TracedRow>()
  readonly omissions: RowOmission[] = []
  readonly skippedElements: SkippedElement[] = []
  /** With any of them the master data is not complete. */
  readonly failures: RowBuildError[] = []

  /** In the order in which they were finished: a row after those that it holds. */
  get rows(): readonly TracedRow[] {
    return [...this.#rows.values()]
  }

  add(row: TracedRow): void {
    this.#rows.set(row.json, row)
  }

  /** Gives back what was known of a row that is not written after all. */
  remove(json: StaticObject): TracedRow | undefined {
    const traced = this.#rows.get(json)
    this.#rows.delete(json)
    return traced
  }
}
