/*
 * Finds the one row of a parent resource below which a given row stands, or a warning that says
 * why it cannot be told. The parent must first be turned into a mount with readable rows. A row
 * chosen by the caller then decides alone; otherwise the structure of the rows is asked, then the
 * author's choice of rows, and last the only reference to the parent's type or the only parent
 * row. The early steps give nothing when they are unsure and leave the matter to the next, while
 * the last one ends in a warning. Lookups by host and by name are built once per row selection and
 * not refreshed, so a selection must not change after its first use.
 */
import { type DeployMount, type DeployReader, deployMountAt } from '#core/deploy/reads/deploy-mounts.ts'
import { hostRowKeyOf, isElementOfHostRow, isSameRowOrigin } from '#core/deploy/reads/element-hosts.ts'
import type { ParentMatchReason, SourceReadWarning } from '#core/deploy/reads/read-warnings.ts'
import {
  ancestorsPairableWith,
  matchScopeAncestors,
  type ReferenceScope,
} from '#core/deploy/reads/row-filter/reference-match.ts'
import { rowRuleBetween } from '#core/deploy/reads/row-rules.ts'
import { mountedSiteRowSourceCoordinate } from '#core/model/project/mounted-site.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { TypeReference } from '#core/rows/identity/instance-view.ts'
import type { InstanceResolverRow, RowSelection } from '#core/rows/identity/row-selection.ts'
import { resolveMasterDataRowScope } from '#core/rows/row-scopes/matched-row-scope.ts'
import { type ReferenceMatch, refMatchFailureCause } from '#core/rows/row-scopes/reference-match.ts'
import { resolveRefMatchedCandidates } from '#core/transforms/binding-checks/resources/reference-matching.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import type { MasterDataResourceId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { refTargetTypeOf } from './sent-reference-warnings.ts'
import { ownMountOf, propertiesOf, type SourceReadContext } from './source-read-context.ts'

/** A parent resource whose rows can be read. */
export type ParentMount = {
  readonly parentResource: MasterDataResource
  readonly mountPath: MountPath
  readonly mount: Required<DeployMount>
}

/** Nothing when the parent has no rows of its own, or none that could be read. */
export function parentMountOf(parentResource: MasterDataResource, reader: DeployReader): ParentMount | undefined {
  const { ownMountPath: mountPath } = parentResource
  // Without a mount path the parts are taken from an empty object, so all of them are undefined
  // and the check below gives nothing.
  const { site, view, rows } = mountPath === undefined ? {} : deployMountAt(reader, mountPath)
  return mountPath === undefined || site === undefined || view === undefined || rows === undefined
    ? undefined
    : { parentResource, mountPath, mount: { site, view, rows } }
}

type ParentRowRead =
  | { readonly kind: 'resolved'; readonly row: RowWithOrigin }
  | { readonly kind: 'unresolved'; readonly warning: SourceReadWarning }

/** The row of a parent resource below which a row stands. It is never guessed. */
export function resolveParentRow(parent: ParentMount, context: SourceReadContext): ParentRowRead {
  const { parentResource } = parent
  // A placed parent skips the steps that look at structure and selection, so the caller's choice
  // wins even where these would name another row.
  const isPlaced = context.parentInstanceOverrides?.has(parentResource.id) === true
  // The order matters: being the same row or standing in its list is a fact of the data, and the
  // author's selection is asked only where that gives no row.
  const row = isPlaced ? undefined : (rowOfSameSource(parent, context) ?? selectedScopeParent(parent, context))
  return row === undefined ? resolveParentTargetInstance(parent, context) : { kind: 'resolved', row }
}

/** The row itself, or the one that holds it, where the parent reads these. */
function rowOfSameSource(parent: ParentMount, context: SourceReadContext): RowWithOrigin | undefined {
  const rule = rowRuleBetween(context.scope, context.sourceResource, parent.parentResource)
  // Both resources read the same rows, so the parent is this row itself, found again by its id and
  // origin.
  if (rule.kind === 'sameSource') return parent.mount.rows.rowWithIdentityOf(context.instance, context.instanceOrigin)
  return rule.kind === 'elementHost' ? ownedAncestorRow(parent.mount.rows, context) : undefined
}

/**
 * Grouped once per selection; otherwise each element would have to search all rows for its host.
 */
const rowsOfHosts = new WeakMap<RowSelection, ReadonlyMap<string, readonly InstanceResolverRow[]>>()

/** The rows of a selection that are the host row, or stand in its lists. */
export const rowsOfHost = (rows: RowSelection, hostKey: string): readonly InstanceResolverRow[] =>
  cachedCompute(rowsOfHosts, rows, () => Map.groupBy(rows.rows, ({ instance }) => hostRowKeyOf(instance))).get(
    hostKey,
  ) ?? []

/** The row that holds an element, or the element in whose list it stands. */
function ownedAncestorRow(rows: RowSelection, context: SourceReadContext): RowWithOrigin | undefined {
  const { instance } = context
  // The context need not carry an origin. The rows of its own resource can then tell it, if they
  // know the row.
  const origin = context.instanceOrigin ?? originAmongOwnRows(context)
  // Only an element of a list has a holder, and without an origin rows of different sources could
  // be mixed up.
  if (instance.kind !== 'inlineElement' || origin === undefined) return undefined
  // The group narrows the search to one host row, and the filter then finds the holder in it. For
  // the item `x` in prize `a` of `daily`, the group has the prizes `a` and `b`, and only `a` holds
  // `x`; the prize `a` of `weekly` is in another group.
  const [holder, ...others] = rowsOfHost(rows, hostRowKeyOf(instance)).filter(
    (row) => isSameRowOrigin(row, { instance, origin }) && isElementOfHostRow(instance, row.instance),
  )
  // Two holders are as good as none: the caller goes on to its next way of finding the parent.
  return others.length === 0 ? holder : undefined
}

function originAmongOwnRows(context: SourceReadContext) {
  const known = ownMountOf(context).rows?.rowOriginOf(context.instance)
  return known?.kind === 'known' ? known.origin : undefined
}

/** The parent row that the author's choice of rows names, when it is a single one. */
function selectedScopeParent(parent: ParentMount, context: SourceReadContext): RowWithOrigin | undefined {
  const { scope, sourceResource: resource } = context
  const rowScope = MasterDataRowSelection.scopeOf(resource.rowSelection)
  // A selection that is matched to a different resource says nothing about this parent.
  if (rowScope?.kind !== 'matched' || rowScope.ancestorResourceId !== parent.parentResource.id) return undefined
  const own = ownMountOf(context)
  if (own.site === undefined || own.rows === undefined) return undefined
  // Each resource is matched in the site from which its rows are read here.
  const selectedViews = new Map([
    [resource.id, own.site],
    [parent.parentResource.id, parent.mount.site],
  ])
  const selection = resolveMasterDataRowScope({ resource, rowScope, bound: scope.bound, selectedViews })
  // A selection that cannot be resolved gives no warning at this point, since the later steps may
  // still find the row.
  if (selection.kind === 'failure' || selection.value.kind !== 'matched') return undefined
  const { rows: childRows } = own
  return selectUniqueScopeParent({ selection: selection.value, childRows, ancestorRows: parent.mount.rows }, context)
}

function selectUniqueScopeParent(
  scope: ReferenceScope,
  { instance, instanceOrigin: origin }: SourceReadContext,
): RowWithOrigin | undefined {
  const candidates = ancestorsPairableWith(scope, { instance, origin })
  const { matched, issues } = matchScopeAncestors(scope, { instance, origin }, candidates)
  // A single match is not enough: if the matching reports an issue, the row is left undecided.
  return matched.length === 1 && issues.length === 0 ? matched[0] : undefined
}

/** The row that was chosen for the context, or the only one that can be meant. */
function resolveParentTargetInstance(parent: ParentMount, context: SourceReadContext): ParentRowRead {
  const { parentResource, mount } = parent
  const override = context.parentInstanceOverrides?.get(parentResource.id)
  // From here on the override is final. If it does not fit, the read ends with a warning and no
  // other parent is tried.
  if (override !== undefined) {
    // Looked up by id and origin among the parent's own rows, so a row of some other resource is
    // not accepted.
    const row = mount.rows.rowWithIdentityOf(override.instance, override.origin)
    return row === undefined ? parentNotFound(parent, context, 'overrideTypeMismatch') : { kind: 'resolved', row }
  }
  // Told apart from the ambiguous case, so that the warning says that the parent is empty and not
  // that its rows could not be distinguished.
  return mount.rows.isEmpty
    ? parentNotFound(parent, context, 'noParentRows')
    : selectParentInstanceFromCandidates(parent, context)
}

/** By the only reference to the parent's type; a type without one belongs to a single row. */
function selectParentInstanceFromCandidates(parent: ParentMount, context: SourceReadContext): ParentRowRead {
  const match = matchParentByReference(parent, context)
  // Without the properties of the row, nobody can say whether it has a reference, so even a single
  // parent row is not taken.
  if (match === undefined) return ambiguousParent(parent, context, { reason: 'childTypeUnresolved' })
  // No property refers to the parent's type, so only the number of rows can decide: one row is the
  // parent, and two are ambiguous.
  if (match.kind === 'noRefProperty') {
    const [row, ...others] = parent.mount.rows.rows
    return row !== undefined && others.length === 0
      ? { kind: 'resolved', row }
      : ambiguousParent(parent, context, { reason: 'noRefProperty' })
  }
  if (match.kind === 'resolved') {
    // A name can belong to several rows, as id of one and alias of another. Only a single match is
    // accepted; no match or several lead to the warning below.
    const [row, ...others] = match.matchedInstances
    if (row !== undefined && others.length === 0) return { kind: 'resolved', row }
  }
  return ambiguousParent(parent, context, refMatchFailureCause(match))
}

/** The parent rows that a reference of the row names by id or alias; nothing when the type of the row is not known. */
export function matchParentByReference(
  { mount }: ParentMount,
  context: SourceReadContext,
  explicitRefPropertyId?: PropertyId,
): ReferenceMatch<InstanceResolverRow> | undefined {
  const childProperties = propertiesOf(context)
  if (childProperties === undefined) return undefined
  // The type whose rows the parent reads. If it is not an ordinary one, no property counts as a
  // reference to it.
  const source = mountedSiteRowSourceCoordinate(mount.site)
  return resolveRefMatchedCandidates({
    instance: context.instance,
    childProperties,
    // Goes by the declared type, not by the cell. A rank with `clan` and `former`, both of type
    // `Clan`, has two such references even when one is empty, and is therefore ambiguous.
    refersToCandidates: (property) => {
      const type = source?.kind === 'ordinary' ? refTargetTypeOf(context, property) : undefined
      return type !== undefined && source?.kind === 'ordinary' && PackageTypeKey.equals(type, source.type)
    },
    candidatesNamed: (refValue) => rowsNamed(mount.rows, refValue),
    explicitRefPropertyId,
  })
}

/**
 * Keeps the rows by name, so that matching many children does not walk through all parent rows
 * each time.
 */
const rowsOfNames = new WeakMap<RowSelection, ReadonlyMap<string, readonly InstanceResolverRow[]>>()

const rowsNamed = (selection: RowSelection, name: string): readonly InstanceResolverRow[] =>
  cachedCompute(rowsOfNames, selection, () => {
    const byName = new Map<string, InstanceResolverRow[]>()
    for (const row of selection.rows) {
      // The set keeps a row from being listed twice under one name when an alias equals its id; it
      // would then look like two candidates.
      const names = new Set<string>([row.instance.id, ...(row.aliasIds ?? [])])
      // A name that two rows share lists both of them, so that the caller can see that it is
      // ambiguous.
      for (const rowName of names) entryOf(byName, rowName, (): InstanceResolverRow[] => []).push(row)
    }
    return byName
  }).get(name) ?? []

const parentTypeOf = (
  { mountPath }: Pick<ParentMount, 'mountPath'>,
  { instanceResolver }: SourceReadContext,
): TypeReference => instanceResolver.typeRefFor({ definitionTypeId: MountPath.typeId(mountPath) })

/**
 * For a parent that is there but gives no row: either the chosen row is not one of its rows, or it
 * has none.
 */
const parentNotFound = (
  parent: ParentMount,
  context: SourceReadContext,
  reason: 'overrideTypeMismatch' | 'noParentRows',
): ParentRowRead => ({
  kind: 'unresolved',
  warning: {
    kind: 'parentResourceNotFound',
    parameterName: context.parameterName,
    parentResourceId: parent.parentResource.id,
    reason,
    parentResourceRefKey: parentRefKeyOf(parent.parentResource.id, context),
    parentType: parentTypeOf(parent, context),
  },
})

/**
 * Built with the id of the reading package, since that is where parents are looked up.
 */
export const parentRefKeyOf = (parentId: MasterDataResourceId, { scope }: Pick<SourceReadContext, 'scope'>): string =>
  ExternalResourceRef.masterDataKey(scope.pkg.id, parentId)

/** Several parent rows could be meant, or none. */
export const ambiguousParent = (
  parent: ParentMount,
  context: SourceReadContext,
  reason: ParentMatchReason,
): Extract<ParentRowRead, { readonly kind: 'unresolved' }> => ({
  kind: 'unresolved',
  warning: {
    kind: 'ambiguousParentInstance',
    instanceId: context.instance.id,
    parameterName: context.parameterName,
    parentResourceId: parent.parentResource.id,
    parentType: parentTypeOf(parent, context),
    candidateCount: parent.mount.rows.rows.length,
    ...reason,
  },
})
