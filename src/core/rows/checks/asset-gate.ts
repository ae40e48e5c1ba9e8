import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ComposedRow } from '#core/rows/composition/row-composition.ts'
import type { UnresolvedRowTypeKind } from '#core/rows/identity/instance-type-resolution.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { CellElementStep, GradedCellError } from './cell-causes.ts'

/** The rows that get assets, or whose elements do, with the values that these hold. */
type InlineAssetGate = {
  readonly rows: readonly ComposedRow[]
  /** Of the rows, or of the elements. */
  readonly propertyIds: ReadonlySet<PropertyId>
  /** From the row down to the list whose elements get assets; empty for the rows themselves. */
  readonly listPath: readonly PropertyId[]
}

/** Why values cannot be written into assets. The package can end it. */
type InlineAssetGateFailure = { readonly supplier: Package } & (
  | {
      readonly kind: 'supplierTypeUnresolved'
      readonly reason: UnresolvedRowTypeKind
      readonly rows: readonly ComposedRow[]
    }
  | { readonly kind: 'valueInvalid'; readonly error: GradedCellError; readonly row: ComposedRow }
)

type Validation = {
  readonly typeIssue?: UnresolvedRowTypeKind
  readonly errors: readonly GradedCellError[]
}

/** In the order of packages: whoever mends one would only learn of the next. */
export function inlineAssetGateFailures(
  project: Project,
  gate: InlineAssetGate,
  validate: (supplier: Package) => Validation,
): readonly InlineAssetGateFailure[] {
  const cellIds = gate.listPath.length === 0 ? Array.from(gate.propertyIds) : gate.listPath.slice(0, 1)
  const suppliedBy = new Map<PackageId, ComposedRow[]>()
  for (const row of gate.rows) {
    for (const id of new Set(cellIds.map((cellId) => supplierOf(row, cellId)))) {
      entryOf(suppliedBy, id, () => []).push(row)
    }
  }
  return Array.from(project).flatMap((supplier): readonly InlineAssetGateFailure[] => {
    const rows = suppliedBy.get(supplier.id)
    if (rows === undefined) return []
    const { typeIssue, errors } = validate(supplier)
    if (typeIssue !== undefined) return [{ kind: 'supplierTypeUnresolved', reason: typeIssue, supplier, rows }]
    const faulty = errors.filter((error) => error.tier === 'error' && isInAsset(error, gate))
    if (faulty.length === 0) return []
    const rowOf = rowFinder(rows, supplier)
    return faulty.flatMap((error) => {
      const row = rowOf(error)
      const isSupplied = row !== undefined && supplierOf(row, error.propertyId) === supplier.id
      return isSupplied ? [{ kind: 'valueInvalid', error, row, supplier }] : []
    })
  })
}

const supplierOf = ({ overriddenBy, authorPackageId }: ComposedRow, propertyId: PropertyId): PackageId =>
  overriddenBy.get(propertyId) ?? authorPackageId

function isInAsset(
  { propertyId, element, cause }: GradedCellError,
  { propertyIds, listPath }: InlineAssetGate,
): boolean {
  if (listPath.length === 0) {
    // The game finds an asset by the id of its row.
    const isOfId = 'readBy' in cause && cause.readBy === 'generation'
    return element === undefined && (propertyIds.has(propertyId) || isOfId)
  }
  const isInList = sameLists(element?.path ?? [], listPath)
  return isInList && (element?.propertyId === undefined || propertyIds.has(element.propertyId))
}

const sameLists = (steps: readonly CellElementStep[], listPath: readonly PropertyId[]): boolean =>
  steps.length === listPath.length && steps.every(({ listPropertyId }, index) => listPropertyId === listPath[index])

/** Changes of another package's row name it by its id alone. */
function rowFinder(
  rows: readonly ComposedRow[],
  { id }: Package,
): (error: Pick<GradedCellError, 'instanceId' | 'rowKey'>) => ComposedRow | undefined {
  const byId = new Map(rows.map((row) => [row.instance.id, row]))
  const byKey = new Map(
    rows.flatMap((row) => (row.authorPackageId === id ? [[row.instance.rowKey, row] as const] : [])),
  )
  return ({ instanceId, rowKey }) => (rowKey === undefined ? byId.get(instanceId) : byKey.get(rowKey))
}
