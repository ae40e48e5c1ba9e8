/*
 * Turns rows left out for want of a parent row into one warning per child resource. Rows that
 * `collectUnplacedRows` has given the reason `noParent` are grouped by resource, and each group is
 * checked against the parent's own expansion. A warning comes out only where that parent is
 * mounted and has no source rows; it carries the row count and a description of where the parent's
 * rows would come from.
 */
import type { MountedBindingExpansion } from '#core/deploy/expansion/binding-expansion.ts'
import type { RowsWithoutParentWarning } from '#core/deploy/expansion/expansion-warnings.ts'
import type { WarningRowSource } from '#core/deploy/reads/read-warnings.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { BuiltRows, UnplacedRow } from './unplaced-rows.ts'

type Build = Pick<BuiltRows<unknown>, 'resources' | 'expandedBindings' | 'untraversedRootId'> & {
  readonly instanceResolver: DeployInstanceResolver
}

/** For each resource whose rows are all left out because its parent has none. */
export function collectRowsWithoutParentRowWarnings(
  unplaced: readonly UnplacedRow<unknown>[],
  { resources, expandedBindings, untraversedRootId, instanceResolver }: Build,
): readonly RowsWithoutParentWarning[] {
  const resourcesById = new Map(resources.map((resource) => [resource.id, resource]))
  // Rows with warnings of their own are left out here, so `rowCount` below can be lower than the
  // number of rows without a parent.
  const orphaned = unplaced.filter(({ reason, warnings }) => reason.kind === 'noParent' && warnings.length === 0)
  return Array.from(
    Map.groupBy(orphaned, ({ resourceId }) => resourceId),
    ([resourceId, rows]): readonly RowsWithoutParentWarning[] => {
      const child = resourcesById.get(resourceId)
      const parentId = child && ParentRef.parentId(child.parent)
      const parent = parentId && resourcesById.get(parentId)
      const expansion = parentId && expandedBindings.get(parentId)
      // A resource without a parent gives no `parentId` and so ends here, as does a child directly
      // below the untraversed root.
      if (child === undefined || parent === undefined || parent.id === untraversedRootId) return []
      // A parent that has source rows, none of which were written, gives nothing: its rows are
      // unplaced rows themselves and tell their own reason.
      if (expansion?.kind !== 'mounted' || expansion.sourceRows.length > 0) return []
      // `Map.groupBy` makes no empty groups, so the first row exists; the fallback only satisfies
      // the type of the destructuring.
      const [{ resourceRef } = invariantViolation('Invariant violation: a group of rows has one')] = rows
      return [
        {
          kind: 'childRowsWithoutParentRow',
          resourceId,
          resourceRefKey: resourceRef,
          childModel: child.location,
          parentResourceId: parent.id,
          parentModel: parent.location,
          parentRowSource: warningRowSourceOf(expansion, instanceResolver),
          rowCount: rows.length,
        },
      ]
    },
  ).flat()
}

/** The rows of an expansion as warnings name them. */
function warningRowSourceOf(
  { coordinate, schemaName }: Pick<MountedBindingExpansion, 'coordinate' | 'schemaName'>,
  { typeRefFor }: Pick<DeployInstanceResolver, 'typeRefFor'>,
): WarningRowSource {
  if (coordinate.kind === 'ordinary') {
    const { type: canonicalType } = coordinate
    return { kind: 'ordinary', canonicalType, domainType: typeRefFor({ canonicalType }) }
  }
  const { hostType, declaringHost, propertyPath } = coordinate
  // Elements of an inline list have no type of their own to refer to, so host, declaring host and
  // property path identify them, and the schema name is required.
  return {
    kind: 'inlineElement',
    hostType,
    schema: { declaringHost, propertyPath },
    schemaName: schemaName ?? invariantViolation('Invariant violation: the elements of an inline list have a schema'),
  }
}
