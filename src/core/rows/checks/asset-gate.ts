import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ComposedRow } from '#core/rows/composition/row-composition.ts'
import type { UnresolvedRowTypeKind } from '#core/rows/identity/instance-type-resolution.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { CellElementStep, GradedCellError } from './cell-causes.ts'

/** The rows that get assets, or whose elements do, with the values that these hold. */
export type InlineAssetGate = {
  readonly rows: readonly ComposedRow[]
  /** Of the rows, or of the elements. */
  readonly propertyIds: ReadonlySet<PropertyId>
  /** From the row down to the list whose elements get assets; empty for the rows themselves. */
  readonly listPath: readonly PropertyId[]
}

/** Why a value cannot be written into assets. The package can end it. */
export type InlineAssetGateFailure = { readonly supplier: Package; readonly rows: readonly ComposedRow[] } & (
  | { readonly kind: 'supplierTypeUnresolved'; readonly reason: UnresolvedRowTypeKind }
  | { readonly kind: 'valueInvalid'; readonly error: GradedCellError }
)

type Validation = {
  readonly typeIssue?: UnresolvedRowTypeKind
  readonly errors: readonly GradedCellError[]
}

/** The first one, in the order of packages: whoever mends it learns of the next. */
export function findInlineAssetGateFailure(
  project: Project,
  gate: InlineAssetGate,
  validate: (supplier: Package) => Validation,
): InlineAssetGateFailure | undefined {
  const cellIds = gate.listPath.length === 0 ? gate.propertyIds : new Set(gate.listPath.slice(0, 1))
  const suppliedBy = new Map<PackageId, ComposedRow[]>()
  for (const row of gate.rows) {
    const supplied = Array.from(cellIds).filter((id) => row.instance.values.get(id) !== undefined)
    for (const id of new Set(supplied.map((cellId) => supplierOf(row, cellId)))) {
      entryOf(suppliedBy, id, () => []).push(row)
    }
  }
  for (const supplier of project) {
    const supplied = suppliedBy.get(supplier.id)
    if (supplied === undefined) continue
    const { typeIssue, errors } = validate(supplier)
    if (typeIssue !== undefined) return { kind: 'supplierTypeUnresolved', reason: typeIssue, supplier, rows: supplied }
    for (const error of errors) {
      if (error.tier !== 'error' || !isInAsset(error, gate)) continue
      const rows = supplied.filter(
        (row) => isOfRow(error, row, supplier) && supplierOf(row, error.propertyId) === supplier.id,
      )
      if (rows.length > 0) return { kind: 'valueInvalid', error, supplier, rows }
    }
  }
  return undefined
}

const supplierOf = ({ overriddenBy, authorPackageId }: ComposedRow, propertyId: PropertyId): PackageId =>
  overriddenBy.get(propertyId) ?? authorPackageId

function isInAsset({ propertyId, element }: GradedCellError, { propertyIds, listPath }: InlineAssetGate): boolean {
  if (listPath.length === 0) return element === undefined && propertyIds.has(propertyId)
  const isInList = sameLists(element?.path ?? [], listPath)
  return isInList && (element?.propertyId === undefined || propertyIds.has(element.propertyId))
}

const sameLists = (steps: readonly CellElementStep[], listPath: readonly PropertyId[]): boolean =>
  steps.length === listPath.length && steps.every(({ listPropertyId }, index) => listPropertyId === listPath[index])

/** Changes of another package's row name it by its id alone. */
const isOfRow = (
  { instanceId, rowKey }: GradedCellError,
  { instance, authorPackageId }: ComposedRow,
  { id }: Package,
) => (rowKey === undefined ? instance.id === instanceId : authorPackageId === id && instance.rowKey === rowKey)
