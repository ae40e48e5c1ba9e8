import { deployViewJudge } from '#core/deploy/rows/views/deploy-view-judge.ts'
import type {
  GridCommandDiagnostic,
  GridCommandScope,
  ResetOverrideChange,
  SetValueChange,
} from '#core/editing/grid/grid-payload.ts'
import { refusedRow } from '#core/editing/grid/row-refusals.ts'
import type { AuthoredDomainInstance, InstanceWriteRefused } from '#core/model/instances/instance-records.ts'
import type { InstanceTypeContext } from '#core/rows/identity/instance-type-resolution.ts'
import type { OverlayRowTarget } from '#core/rows/identity/row-key.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import { type DomainTypeInstanceId, PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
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

export type ReadChanges = {
  readonly cells: readonly CellWrite[]
  readonly diagnostics: readonly GridCommandDiagnostic[]
}

type Change = SetValueChange | ResetOverrideChange

/** Puts the changes of a batch together, cell by cell, in the order of their first change. */
export function readCellWrites(
  { pkg, hostRows, type, definition }: GridCommandScope,
  context: InstanceTypeContext,
  changes: readonly Change[],
): ReadChanges {
  const { effectiveProperties } = context.snapshot.resolved
  const judge = deployViewJudge({
    project: definition.project,
    canonicalType: type,
    packageId: pkg.id,
    ownProperties: effectiveProperties,
  })
  const cells: CellWrite[] = []
  /** Places in the list, by property and then by row. */
  const places = new Map<PropertyId, Map<string, number>>()
  const diagnostics: GridCommandDiagnostic[] = []

  const idOfText = new Map<string, PropertyId>()
  const propertyOf = (text: string): PropertyId | ApplicationError => {
    const known = idOfText.get(text)
    if (known !== undefined) return known
    const created = PropertyId.create(text)
    if (created.kind === 'failure') return toApplicationError(created.error)
    idOfText.set(text, created.value)
    return created.value
  }

  const isStale = (propertyId: PropertyId, rowId: DomainTypeInstanceId): boolean =>
    !effectiveProperties.byId.has(propertyId) && judge.isStale(rowId, propertyId)

  const currentValue = ({ target }: SetValueChange, propertyId: PropertyId): StaticValue | undefined => {
    const { sourceTarget, rowKey } = target
    const row =
      sourceTarget.kind === 'authored' ? pkg.authoredInstances.get(sourceTarget.rowKey) : hostRows?.entries.get(rowKey)
    return row?.values.get(propertyId)
  }

  function readCell(change: Change): CellError | CellValue {
    const propertyId = propertyOf(change.propertyId)
    if (typeof propertyId !== 'string') return propertyId
    if (change.type === 'RESET_OVERRIDE') {
      return { kind: 'other', target: change.overlayTarget, propertyId, value: undefined }
    }
    const { target, newValue, expectedValue } = change
    const isOther = target.overlayTarget !== undefined || target.sourceTarget.kind === 'ancestor'
    if (propertyId === RESERVED_ID) {
      return refusedRow(isOther ? { kind: 'ownerRowIdWriteRefused' } : { kind: 'missingId', submittedId: '' })
    }
    if (expectedValue !== undefined && !StaticValue.equals(currentValue(change, propertyId), expectedValue)) {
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
    if (isOther) {
      const { overlayTarget } = target
      if (overlayTarget === undefined) return ApplicationError.notFound('Instance', change.instanceId)
      return isStale(propertyId, overlayTarget.sourceInstanceId)
        ? unknownEditedPropertyError(propertyId)
        : { kind: 'other', target: overlayTarget, propertyId, value: value.value }
    }
    const row =
      target.sourceTarget.kind === 'authored' ? pkg.authoredInstances.get(target.sourceTarget.rowKey) : undefined
    if (row === undefined) return ApplicationError.notFound('Instance', change.instanceId)
    return effectiveProperties.byId.has(propertyId)
      ? { kind: 'own', row, propertyId, value: value.value }
      : unknownEditedPropertyError(propertyId)
  }

  for (const [index, change] of changes.entries()) {
    const cell = readCell(change)
    if (!('propertyId' in cell)) {
      diagnostics.push({ kind: 'cell', error: cell, originalIndices: [index] })
      continue
    }
    const ofProperty = entryOf(places, cell.propertyId, () => new Map<string, number>())
    // No row key holds the sign.
    const row = cell.kind === 'own' ? cell.row.rowKey : `|${cell.target.sourceInstanceId}`
    const place = ofProperty.get(row)
    const earlier = place === undefined ? undefined : cells[place]
    if (place === undefined || earlier === undefined) {
      ofProperty.set(row, cells.length)
      cells.push({ ...cell, originalIndices: [index] })
    } else {
      cells[place] = { ...cell, originalIndices: [...earlier.originalIndices, index] }
    }
  }
  return { cells, diagnostics }
}
