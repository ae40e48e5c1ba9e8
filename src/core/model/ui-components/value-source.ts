import { RestoreError } from '#core/values/errors/restore-error.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import { NestedTreeTraversal } from '#core/values/json/nested-traversal.ts'
import { DomainTypeId, DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

export type UiLiteralValue = string | number | boolean | null

type UiUnsetSource = { readonly kind: 'unset' }

/** A property of what the component shows. */
type UiPropertySource = { readonly kind: 'property'; readonly propertyId: PropertyId }

type UiLiteralSource = { readonly kind: 'literal'; readonly value: UiLiteralValue }

/** A property of one fixed row of a type. */
export type UiForeignRowSource = {
  readonly kind: 'foreignRow'
  readonly sourceDomainTypeId: DomainTypeId
  readonly rowId: DomainTypeInstanceId
  readonly propertyId: PropertyId
}

/** A bound of the band in which a value lies, among the numbers that a single-entry type lists. */
export type UiTableBandSource = {
  readonly kind: 'tableBand'
  readonly sourceDomainTypeId?: DomainTypeId
  readonly table: UiValueSource
  readonly position: UiValueSource
  readonly edge: 'lower' | 'upper'
}

/** Where an item takes a value from. A place may hold a kind that it cannot show: the checks report it. */
export type UiValueSource = UiUnsetSource | UiPropertySource | UiLiteralSource | UiForeignRowSource | UiTableBandSource

const FIELDS: Readonly<Record<UiValueSource['kind'], readonly string[]>> = {
  unset: [],
  property: ['propertyId'],
  literal: ['value'],
  foreignRow: ['sourceDomainTypeId', 'rowId', 'propertyId'],
  tableBand: ['sourceDomainTypeId', 'table', 'position', 'edge'],
}

const UNSET: UiUnsetSource = { kind: 'unset' }

/** How a number is written in a text; neither spaces nor other bases. */
const NUMBER_TEXT = /^[+-]?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?$/

export const UiValueSource = {
  unset: UNSET,

  property: (propertyId: PropertyId): UiPropertySource => ({ kind: 'property', propertyId }),

  literal: (value: unknown): Result<UiLiteralSource, RestoreError> =>
    isLiteralValue(value)
      ? Result.success({ kind: 'literal', value })
      : Result.failure(RestoreError.invalidField(['value'], 'text, number, true, false or null', value)),

  /** Whether a fixed value can stand where a number is needed. */
  literalIsNumeric: (value: UiLiteralValue): boolean =>
    typeof value === 'number'
      ? Number.isFinite(value)
      : typeof value === 'string' && NUMBER_TEXT.test(value) && Number.isFinite(Number(value)),

  toSnapshotDto(source: UiValueSource): UiValueSource {
    switch (source.kind) {
      case 'unset':
        return UNSET
      case 'property':
        return UiValueSource.property(source.propertyId)
      case 'literal':
        return { kind: 'literal', value: source.value }
      case 'foreignRow': {
        const { kind, sourceDomainTypeId, rowId, propertyId } = source
        return { kind, sourceDomainTypeId, rowId, propertyId }
      }
      case 'tableBand': {
        const { kind, sourceDomainTypeId, edge } = source
        const table = UiValueSource.toSnapshotDto(source.table)
        const position = UiValueSource.toSnapshotDto(source.position)
        return { kind, ...(sourceDomainTypeId !== undefined && { sourceDomainTypeId }), table, position, edge }
      }
      default:
        return assertNever(source)
    }
  },

  restore: (json: unknown): Result<UiValueSource, RestoreError> => restoreSource(json, new NestedTreeTraversal()),
}

function restoreSource(json: unknown, traversal: NestedTreeTraversal): Result<UiValueSource, RestoreError> {
  const refusal = RestoreError.unlessTaggedObject(json, 'UI value source', FIELDS, 'UI value source kind')
  if (refusal) return refusal
  const fields = RestoreError.fieldsOf(json)
  switch (fields.kind) {
    case 'unset':
      return Result.success(UNSET)
    case 'property':
      return Result.map(RestoreError.parseAt(['propertyId'], fields.propertyId, PropertyId), UiValueSource.property)
    case 'literal':
      return UiValueSource.literal(fields.value)
    case 'foreignRow':
      return restoreForeignRow(fields)
    case 'tableBand':
      return traversal.visit(
        fields,
        ({ kind }) => RestoreError.invalidValue([], kind),
        (inner) => restoreTableBand(fields, inner),
      )
    default:
      return invariantViolation('Invariant violation: the kind of the source was checked')
  }
}

type Fields = Readonly<Record<string, unknown>>

const restoreForeignRow = (fields: Fields): Result<UiForeignRowSource, RestoreError> =>
  Result.combine({
    kind: () => Result.success('foreignRow' as const),
    sourceDomainTypeId: () => RestoreError.parseAt(['sourceDomainTypeId'], fields.sourceDomainTypeId, DomainTypeId),
    rowId: () => RestoreError.parseAt(['rowId'], fields.rowId, DomainTypeInstanceId),
    propertyId: () => RestoreError.parseAt(['propertyId'], fields.propertyId, PropertyId),
  })

function restoreTableBand(fields: Fields, traversal: NestedTreeTraversal): Result<UiValueSource, RestoreError> {
  const operandAt = (name: string) => RestoreError.at([name], restoreSource(fields[name], traversal))
  const restored = Result.combine({
    table: () => operandAt('table'),
    position: () => operandAt('position'),
    edge: () => RestoreError.oneOfAt(['edge'], fields.edge, ['lower', 'upper'] as const, 'lower or upper'),
    sourceDomainTypeId: () =>
      RestoreError.optionalParseAt(['sourceDomainTypeId'], fields.sourceDomainTypeId, DomainTypeId),
  })
  return Result.map(restored, (band) => UiValueSource.toSnapshotDto({ kind: 'tableBand', ...band }))
}

const isLiteralValue = (value: unknown): value is UiLiteralValue =>
  value === null || typeof value === 'string' || typeof value === 'boolean' || Number.isFinite(value)
