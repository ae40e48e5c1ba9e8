import { MountedRow } from '#core/model/instances/mounted-row.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RowOrigin, type RowWithOrigin } from '#core/rows/composition/row-provenance.ts'

/** The type of the row itself, or of the one that holds the element. */
export const hostTypeOf = (row: MountedRow): PackageTypeKey => (row.kind === 'authored' ? row.type : row.host.type)

/** Equal for a row and all elements in its lists. Rows of two packages may share it. */
export const hostRowKeyOf = (row: MountedRow): string =>
  `${PackageTypeKey.toKeyString(hostTypeOf(row))}/${row.kind === 'authored' ? row.rowKey : row.host.rowKey}`

type Element = Extract<MountedRow, { readonly kind: 'inlineElement' }>
type Path = Element['host']['path']

/** One path leads through the place of the other one. */
export const isPathPrefix = (prefix: Path, path: Path): boolean =>
  prefix.length <= path.length &&
  prefix.every((step, level) => {
    const other = path[level]
    return other?.listPropertyId === step.listPropertyId && other.index === step.index
  })

/** Whether the element stands in the row, or in a list of the element that the row is. */
export const isElementOfHostRow = (element: MountedRow, host: MountedRow): boolean =>
  element.kind === 'inlineElement' &&
  hostRowKeyOf(element) === hostRowKeyOf(host) &&
  (host.kind === 'authored' ||
    (host.host.path.length < element.host.path.length && isPathPrefix(host.host.path, element.host.path)))

export const isSameRowOrigin = (a: RowWithOrigin, b: RowWithOrigin): boolean =>
  a.origin !== undefined && b.origin !== undefined && RowOrigin.equals(a.origin, b.origin)

/** Whether two resources read one and the same row. */
export const isSameSourceRow = (a: RowWithOrigin, b: RowWithOrigin): boolean =>
  isSameRowOrigin(a, b) && (a.instance === b.instance || MountedRow.keyOf(a.instance) === MountedRow.keyOf(b.instance))

/**
 * Whether rows of one host type belong together: elements to the row that holds them, a row to its elements. Nothing
 * for lists that stand beside each other, and for rows of other types.
 */
export function matchElementHosts(child: RowWithOrigin, ancestor: RowWithOrigin): boolean | undefined {
  const [row, above] = [child.instance, ancestor.instance]
  if (row.kind === 'inlineElement' && above.kind === 'inlineElement') return matchNestedElementHost(child, ancestor)
  if (row.kind === above.kind || !PackageTypeKey.equals(hostTypeOf(row), hostTypeOf(above))) return undefined
  return isSameRowOrigin(child, ancestor) && hostRowKeyOf(row) === hostRowKeyOf(above)
}

/** Decides only where the list of one stands inside the elements of the other. */
function matchNestedElementHost(child: RowWithOrigin, ancestor: RowWithOrigin): boolean | undefined {
  const [row, above] = [child.instance, ancestor.instance]
  if (row.kind !== 'inlineElement' || above.kind !== 'inlineElement') return undefined
  const [schema, outer] = [row.schema, above.schema]
  const isNested =
    PackageTypeKey.equals(row.host.type, above.host.type) &&
    PackageTypeKey.equals(schema.declaringHost, outer.declaringHost) &&
    outer.propertyPath.length < schema.propertyPath.length &&
    outer.propertyPath.every((propertyId, level) => propertyId === schema.propertyPath[level])
  return isNested ? isSameRowOrigin(child, ancestor) && isElementOfHostRow(row, above) : undefined
}
