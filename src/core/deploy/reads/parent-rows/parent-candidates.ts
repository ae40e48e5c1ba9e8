import type { FanoutParent, ParentRowChoice } from '#core/deploy/reads/expanded-entry.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowSelection } from '#core/rows/identity/row-selection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'

/** The rows that a parent resource reads. */
type ParentExpectation = Pick<FanoutParent, 'parameterName'> & {
  readonly mountTypeId: DomainTypeId
  readonly type: PackageTypeKey
  readonly rows: RowSelection
}

const sortedRows = new WeakMap<RowSelection, FanoutParent['instances']>()

/** By id, so that the order of packages does not matter. */
const instancesOf = (rows: RowSelection): FanoutParent['instances'] =>
  cachedCompute(sortedRows, rows, () => [...rows].sort((a, b) => compareIdentifierOrdinal(a.id, b.id)))

/** Nothing where the parent row is no choice: there is none, or a single one to which no reference leads. */
export function resolveCandidateInstances(
  { parameterName, mountTypeId, type, rows }: ParentExpectation,
  placement: ParentRowChoice,
  childRefersToParent: boolean,
): FanoutParent | undefined {
  const isSettled = placement.kind === 'refMatch' && rows.rows.length === 1 && !childRefersToParent
  return rows.isEmpty || isSettled
    ? undefined
    : { parameterName, mountTypeId, canonicalTypeId: type.domainTypeId, instances: instancesOf(rows), placement }
}
