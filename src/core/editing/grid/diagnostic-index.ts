import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'

type RowDiagnostic = Pick<InstanceCellError, 'instanceId' | 'rowKey' | 'propertyId'>

/** Found nothing, by whatever lookup. */
const EMPTY_ERRORS: readonly never[] = []

/** The findings of a table by row and cell. A row is named by its id or, where one is given, by its row key alone. */
export class DiagnosticIndex<Diagnostic extends RowDiagnostic> {
  readonly #byId = new Map<DomainTypeInstanceId, Diagnostic[]>()
  readonly #byRowKey = new Map<AuthoredValueRowKey, Diagnostic[]>()

  constructor(diagnostics: readonly Diagnostic[]) {
    for (const diagnostic of diagnostics) {
      const { instanceId, rowKey } = diagnostic
      entryOf(this.#byId, instanceId, () => []).push(diagnostic)
      if (rowKey !== undefined) entryOf(this.#byRowKey, rowKey, () => []).push(diagnostic)
    }
  }

  row(instanceId: DomainTypeInstanceId, rowKey?: AuthoredValueRowKey): readonly Diagnostic[] {
    return (rowKey === undefined ? this.#byId.get(instanceId) : this.#byRowKey.get(rowKey)) ?? EMPTY_ERRORS
  }

  cell(instanceId: DomainTypeInstanceId, propertyId: PropertyId, rowKey?: AuthoredValueRowKey): readonly Diagnostic[] {
    return diagnosticsOfCell(this.row(instanceId, rowKey), propertyId)
  }
}

/** Of the findings of a row, those of one cell. */
export function diagnosticsOfCell<Diagnostic extends RowDiagnostic>(
  ofRow: readonly Diagnostic[],
  propertyId: PropertyId,
): readonly Diagnostic[] {
  if (ofRow.length === 0) return EMPTY_ERRORS
  const ofCell = ofRow.filter((diagnostic) => diagnostic.propertyId === propertyId)
  return ofCell.length === 0 ? EMPTY_ERRORS : ofCell
}
