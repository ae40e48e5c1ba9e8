import { deployMountAt, propertiesOfView } from '#core/deploy/reads/deploy-mounts.ts'
import type { CrossProductParents, ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import { MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import type { InstanceResolverRow, RowSelection } from '#core/rows/identity/row-selection.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { BindingExpansionContext } from './expansion-context.ts'
import type { BindingExpansionWarning } from './expansion-warnings.ts'
import { diagnoseUnplacedDefinitions, diagnoseUnplacedSources } from './unplaced-rows/unplaced-diagnostics.ts'

/** Rows that are chosen by the references of their parent rows. */
type ReverseRowScopeIndex = {
  readonly parentId: MasterDataResourceId
  /** The parent rows that refer to a row, in their order. */
  readonly byChild: ReadonlyMap<MountedRow, readonly MountedRow[]>
  readonly selection: RowSelection
  /** Parent rows that refer to no single row. */
  readonly unplacedParents: readonly MountedRow[]
}

/** Nothing for rows that are chosen in another way, and while rows share an id. */
export function indexReverseRowScope(
  context: BindingExpansionContext,
  instances: readonly MountedRow[],
  crossProductParents: CrossProductParents,
): ReverseRowScopeIndex | undefined {
  const { resource, scope } = context
  const { authoredResource, effectiveMountPath } = resource
  const rowScope = MasterDataRowSelection.scopeOf(authoredResource.rowSelection)
  if (rowScope?.kind !== 'matched' || rowScope.direction !== 'ancestorRefToChild') return undefined
  if (effectiveMountPath?.kind !== 'local' || instances.length === 0) return undefined
  const parentId = rowScope.ancestorResourceId
  const parent = crossProductParents.get(parentId)
  const parentMount = scope.pkg.masterDataResources.get(parentId)?.ownMountPath
  if (parent === undefined || parent.ownedMount !== undefined || parentMount === undefined) return undefined

  const { rows: selection } = deployMountAt(context, effectiveMountPath)
  const { rows: parentRows, view } = deployMountAt(context, parentMount)
  if (selection === undefined || parentRows === undefined) return undefined
  if (sharesAnId(instances, selection) || sharesAnId(parent.instances, parentRows)) return undefined

  const properties = view && propertiesOfView(view, context.instanceResolver)
  const byChild = new Map<MountedRow, MountedRow[]>()
  const unplacedParents: MountedRow[] = []
  for (const row of parent.instances) {
    const { propertyId } = rowScope
    const reference = properties && PropertyValueRead.effectiveValue(row, propertyId, properties)
    const child = typeof reference === 'string' ? selection.lookupExactId(reference) : undefined
    if (child?.kind !== 'unique') {
      unplacedParents.push(row)
      continue
    }
    const parents = byChild.get(child.instance)
    if (parents === undefined) byChild.set(child.instance, [row])
    else parents.push(row)
  }
  return { parentId, byChild, selection, unplacedParents }
}

const sharesAnId = (rows: readonly MountedRow[], selection: RowSelection): boolean =>
  rows.some(({ id }) => selection.lookupExactId(id).kind === 'ambiguous')

type UnplacedParents = {
  readonly entries: readonly ExpandedEntry[]
  readonly warnings: readonly BindingExpansionWarning[]
  /** The definitions of the resource have been looked at, so that nobody need do it again. */
  readonly diagnosed: boolean
}

/** A marker for each parent row without a row, with what is wrong with the parent's values. */
export function collectUnplacedParents(
  context: BindingExpansionContext,
  [firstRow]: readonly InstanceResolverRow[],
  index: ReverseRowScopeIndex | undefined,
): UnplacedParents {
  if (index === undefined || firstRow === undefined || index.unplacedParents.length === 0) {
    return { entries: [], warnings: [], diagnosed: false }
  }
  const { parentId, unplacedParents } = index
  return {
    entries: unplacedParents.map((parent) => ({
      rowId: firstRow.instance.id,
      bindings: [],
      parentInstanceIds: new Map([[parentId, parent.id]]),
      unplacedParentScope: true,
    })),
    warnings: [
      ...diagnoseUnplacedDefinitions(context, firstRow),
      ...unplacedParents.flatMap((row) => diagnoseUnplacedSources(context, firstRow, { id: parentId, row })),
    ],
    diagnosed: true,
  }
}
