/*
 * Turns a batch of grid changes into a list of cells to write, with one entry per cell. A change
 * goes through a reader that settles which row and property it means, and comes back as a cell or
 * as an error. Cells are folded together by property and row, while errors become diagnostics.
 * Nothing is written here: the reader looks at the state that the scope holds, so a later change
 * in the batch does not see what an earlier one sets.
 */
import { type DeployViewJudge, deployViewJudge } from '#core/deploy/rows/views/deploy-view-judge.ts'
import type {
  GridCommandDiagnostic,
  GridCommandScope,
  GridRowOperationTarget,
  ResetOverrideChange,
  SetValueChange,
} from '#core/editing/grid/grid-payload.ts'
import { refusedRow } from '#core/editing/grid/row-refusals.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { AuthoredDomainInstance, InstanceWriteRefused } from '#core/model/instances/instance-records.ts'
import type { InstanceTypeContext } from '#core/rows/identity/instance-type-resolution.ts'
import type { AuthoredRowTarget, OverlayRowTarget } from '#core/rows/identity/row-key.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import { PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { unknownEditedPropertyError } from './row-type-errors.ts'

type CellError = Extract<GridCommandDiagnostic, { readonly kind: 'cell' }>['error']

/** A cell with the value that it gets. */
type CellValue = {
  readonly propertyId: PropertyId
  /** Null takes a value out of an own row. Undefined lets the value of the row's author count again. */
  readonly value: StaticValue | undefined
} & (
  | { readonly kind: 'own'; readonly row: AuthoredDomainInstance }
  | { readonly kind: 'other'; readonly target: OverlayRowTarget }
)

/** Of several changes of a cell the last one counts. */
export type CellWrite = CellValue & {
  /** Positions of the changes that fed the cell. */
  readonly originalIndices: readonly number[]
}

/**
 * A change ends up in exactly one of the two lists: its position stands either among the indices
 * of a cell or in a diagnostic of its own.
 */
type ReadChanges = {
  readonly cells: readonly CellWrite[]
  readonly diagnostics: readonly GridCommandDiagnostic[]
}

type Change = SetValueChange | ResetOverrideChange

/** Puts the changes of a batch together, cell by cell, in the order of their first change. */
export function readCellWrites(
  scope: GridCommandScope,
  context: InstanceTypeContext,
  changes: readonly Change[],
): ReadChanges {
  const reader = new ChangeReader(scope, context.snapshot.resolved.effectiveProperties)
  const cells: CellWrite[] = []
  /** Where each cell stands in the list, by property and then by row. */
  const places = new Map<PropertyId, Map<string, number>>()
  const diagnostics: GridCommandDiagnostic[] = []
  for (const [index, change] of changes.entries()) {
    const cell = reader.read(change)
    // Errors and cells are told apart by this field alone, so an error type with a top-level
    // propertyId would be taken for a cell.
    if (!('propertyId' in cell)) {
      // A change that fails leaves an earlier one of the same cell standing, for the list of cells
      // is not touched.
      diagnostics.push({ kind: 'cell', error: cell, originalIndices: [index] })
      continue
    }
    const ofProperty = entryOf(places, cell.propertyId, () => new Map<string, number>())
    // No row key holds the sign.
    const row = cell.kind === 'own' ? cell.row.rowKey : `|${cell.target.sourceInstanceId}`
    // A new cell takes the next free position, a known one keeps its own. The fallback must be ??
    // because 0 is a valid place.
    const place = ofProperty.get(row) ?? cells.length
    ofProperty.set(row, place)
    // The later change replaces the whole cell, its kind of value included, and only the positions
    // add up. With A=1, B=2, A=3 for one property the list is A=3 with positions 0 and 2, then B=2
    // with position 1.
    cells[place] = { ...cell, originalIndices: [...(cells[place]?.originalIndices ?? []), index] }
  }
  return { cells, diagnostics }
}

/** Finds the cell that a change means, or why it cannot be written. */
class ChangeReader {
  readonly #scope: GridCommandScope
  readonly #properties: EffectiveProperties
  readonly #judge: DeployViewJudge
  /**
   * Keeps failures as well as ids, so a column of edits parses its property text once.
   */
  readonly #propertyIds = new Map<string, Result<PropertyId, ApplicationError>>()

  constructor(scope: GridCommandScope, ownProperties: EffectiveProperties) {
    const { definition, type: canonicalType, pkg } = scope
    this.#scope = scope
    this.#properties = ownProperties
    this.#judge = deployViewJudge({ project: definition.project, canonicalType, packageId: pkg.id, ownProperties })
  }

  /**
   * The order matters: the property text is checked first, then a reset leaves early, then the
   * expected value is compared, and last comes the check whether the new value can be stored.
   */
  read(change: Change): CellError | CellValue {
    const created = cachedCompute(this.#propertyIds, change.propertyId, (text) =>
      Result.mapError(PropertyId.create(text), toApplicationError),
    )
    if (created.kind === 'failure') return created.error
    const propertyId = created.value
    // A reset skips the checks below, so it gets through here even for a property that the type
    // does not declare.
    if (change.type === 'RESET_OVERRIDE') {
      return { kind: 'other', target: change.overlayTarget, propertyId, value: undefined }
    }
    const { target, newValue, expectedValue } = change
    // The comparison is with the row as it was before the batch. If a cell holds 1 and the batch
    // first sets 2, a later change that expects 2 is still refused.
    if (expectedValue !== undefined && !StaticValue.equals(this.#presentValue(target, propertyId), expectedValue)) {
      return { kind: 'cellChangedBeforeClear' }
    }
    const value = StaticValue.normalize(newValue)
    if (value.kind === 'failure') {
      const refused: InstanceWriteRefused = {
        kind: 'instanceWriteRefused',
        refusal: { code: 'instanceValueNotStorable', propertyId, reason: value.error.kind },
      }
      return toApplicationError(refused)
    }
    const cell = { propertyId, value: value.value }
    return target.sourceTarget.kind === 'authored'
      ? this.#ownCell(target.sourceTarget, cell)
      : this.#otherCell(target.overlayTarget, cell)
  }

  #ownCell({ rowKey, id }: AuthoredRowTarget, cell: Pick<CellValue, 'propertyId' | 'value'>): CellError | CellValue {
    // A text there would be a rename.
    if (cell.propertyId === RESERVED_ID) return refusedRow({ kind: 'missingId', submittedId: '' })
    // Own rows take declared properties and nothing else. The judge of stale values is not asked,
    // unlike for rows of others.
    if (!this.#properties.byId.has(cell.propertyId)) return unknownEditedPropertyError(cell.propertyId)
    const row = this.#scope.pkg.authoredInstances.get(rowKey)
    return row === undefined ? ApplicationError.notFound('Instance', id) : { kind: 'own', row, ...cell }
  }

  #otherCell(
    target: OverlayRowTarget | undefined,
    cell: Pick<CellValue, 'propertyId' | 'value'>,
  ): CellError | CellValue {
    const { propertyId } = cell
    if (target === undefined || propertyId === RESERVED_ID) return refusedRow({ kind: 'ownerRowIdWriteRefused' })
    // The judge is asked only when the type does not declare the property; what it does not call
    // stale for this row may still be written.
    const isDeclared =
      this.#properties.byId.has(propertyId) || !this.#judge.isStale(target.sourceInstanceId, propertyId)
    return isDeclared ? { kind: 'other', target, ...cell } : unknownEditedPropertyError(propertyId)
  }

  /**
   * Own rows are found by the key in the source target, others by the key of the grid row. A
   * missing list of host rows, a missing row and a missing value all give undefined.
   */
  #presentValue({ sourceTarget, rowKey }: GridRowOperationTarget, propertyId: PropertyId): StaticValue | undefined {
    const { pkg, hostRows } = this.#scope
    const row =
      sourceTarget.kind === 'authored' ? pkg.authoredInstances.get(sourceTarget.rowKey) : hostRows?.entries.get(rowKey)
    return row?.values.get(propertyId)
  }
}
