/*
 * Builds the warnings of row scope filtering and passes them to the log of the input. Whatever is
 * sent from here goes through one gate that remembers contents in the filter state, so that calls
 * sharing the state do not repeat a warning. Other helpers only assemble parts of one: rows as
 * candidates, the place where a list stands, the reference that was read. Parts that depend on an
 * unknown site or origin are left out or stay undefined. Apart from that, the lookup of a mount
 * gives an empty result when there is no mount.
 */
import { type DeployMount, deployMountAt } from '#core/deploy/reads/deploy-mounts.ts'
import type { RowScopeWarning, WarningRowSource } from '#core/deploy/reads/read-warnings.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import { type MountedSite, mountedSiteRowSourceCoordinate } from '#core/model/project/mounted-site.ts'
import type { MatchedRowScopeDirection } from '#core/model/resources/master-data/row-selection.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import { InstanceResolverRow, type MountedRowId, type RowSelection } from '#core/rows/identity/row-selection.ts'
import type { RowScopeCandidateRow, RowScopeCandidates } from '#core/rows/row-scopes/row-scope-issue.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { MasterDataResourceId, PropertyId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import type { FilterChainLink, RowScopeFilterInput } from './row-scope-filter.ts'

export type RowScopeFailure = Extract<RowScopeWarning, { readonly kind: 'rowScopeUnresolved' }>

/** Told once, though the same rows are asked for again under each ancestor row. */
function warnOnce({ warningLog, rowScopeFilterState }: RowScopeFilterInput, warning: RowScopeWarning): void {
  // The whole warning is the key: two that differ only in `ancestorInstanceId` are both told,
  // while an equal one is dropped.
  const content = DomainFingerprint.canonicalize(warning)
  if (rowScopeFilterState.reported.has(content)) return
  rowScopeFilterState.reported.add(content)
  warningLog.push(warning)
}

export const reportRowScopeFailure = (input: RowScopeFilterInput, failure: RowScopeFailure): void =>
  warnOnce(input, failure)

/**
 * It names no row, so within one filter state it is told once for an element and resource, however
 * many ancestor rows meet the mix.
 */
export const recordMixedParentIds = (input: RowScopeFilterInput): void =>
  warnOnce(input, {
    kind: 'parentInstanceIdsMixed',
    elementName: input.elementName,
    resourceId: input.resource.id,
  })

/**
 * The caller gives only what concerns the references. The count is taken from the list of
 * declaring packages, so three ids, even repeated ones, give a `refCount` of 3.
 */
export const recordAmbiguousAncestorWarning = (
  input: RowScopeFilterInput,
  warning: Omit<
    Extract<RowScopeWarning, { readonly kind: 'ambiguousAncestorRef' }>,
    'kind' | 'elementName' | 'resourceId' | 'refCount'
  >,
): void =>
  warnOnce(input, {
    kind: 'ambiguousAncestorRef',
    ...warning,
    elementName: input.elementName,
    resourceId: input.resource.id,
    refCount: warning.refDeclaringPackageIds.length,
  })

const MOST_NAMED = 20

/** The first of the rows as warnings name them, with the number of all. */
export const candidatesOf = (rows: readonly RowWithOrigin[]): RowScopeCandidates => ({
  candidateRows: rows.slice(0, MOST_NAMED).map(namedRowOf),
  candidateCount: rows.length,
})

/** The same for rows of a selection, which knows their origins. */
export const candidatesAmong = (instances: readonly MountedRow[], selection: RowSelection): RowScopeCandidates => ({
  ...candidatesOf(
    instances.slice(0, MOST_NAMED).map((instance) => {
      // Origins are looked up only for the rows that will be named. The inner count would stop at
      // 20, so the full number is set over it: 25 instances give 20 rows and a count of 25.
      const known = selection.rowOriginOf(instance)
      return { instance, origin: known.kind === 'known' ? known.origin : undefined }
    }),
  ),
  candidateCount: instances.length,
})

const namedRowOf = (row: RowWithOrigin): RowScopeCandidateRow => ({
  rowId: row.instance.id,
  identity: MountedRow.identityOf(row.instance),
  ownerPackageIds: InstanceResolverRow.ownerPackageIds(row),
})

/** The row of the ancestor, or its host, is not the one row that it should be. */
export const inferredHostUnavailable = (
  resourceId: MasterDataResourceId,
  link: FilterChainLink,
  instanceId?: MountedRowId,
  row?: RowWithOrigin,
): RowScopeFailure => ({
  kind: 'rowScopeUnresolved',
  resourceId,
  rowScope: { kind: 'inferredHost', ancestorResourceId: link.resourceId },
  issue: { kind: 'rowUnavailable', ...(row && candidatesOf([row])) },
  ancestorInstanceId: link.instanceId,
  ...(instanceId === undefined ? {} : { instanceId }),
})

/** Nothing for a list whose host type is not known. */
export function warningRowSource(
  mount: MountPath,
  site: MountedSite | undefined,
  { typeRefFor }: Pick<DeployInstanceResolver, 'typeRefFor'>,
): WarningRowSource | undefined {
  const source = site && mountedSiteRowSourceCoordinate(site)
  if (mount.kind !== 'inlineElement') {
    // A source of the other kind counts as no canonical type here. A dependency mount is then
    // asked for by its type id, as other mounts are.
    const canonicalType = source?.kind === 'ordinary' ? source.type : undefined
    const criteria =
      mount.kind === 'dependency' && canonicalType !== undefined
        ? { canonicalType }
        : { definitionTypeId: mount.typeId }
    return {
      kind: 'ordinary',
      domainType: typeRefFor(criteria),
      ...(canonicalType === undefined ? {} : { canonicalType }),
    }
  }
  // Both the site and its source must be of an inline element, since the schema name comes from
  // the one and the host from the other.
  if (site?.kind !== 'inlineElement' || source?.kind !== 'inlineElement') return undefined
  const { hostType, declaringHost, propertyPath } = source
  return { kind: 'inlineElement', hostType, schema: { declaringHost, propertyPath }, schemaName: site.schema.name }
}

/** The reference that was read, as far as its site is known. */
export function readReferenceOf(
  direction: MatchedRowScopeDirection,
  { child, ancestor }: { readonly child?: MountedSite | undefined; readonly ancestor?: MountedSite | undefined },
  propertyId: PropertyId,
): Pick<RowScopeFailure, 'reference'> {
  // The side that holds the reference. A known site without a coordinate still gives the property
  // id; without a site, the empty object adds nothing when spread.
  const site = direction === 'childRefToAncestor' ? child : ancestor
  const source = site && mountedSiteRowSourceCoordinate(site)
  return site === undefined ? {} : { reference: { ...(source === undefined ? {} : { source }), propertyId } }
}

/** What the mount of a chain link gives. */
export const mountOf = (
  { validationScope, instanceResolver }: Pick<RowScopeFilterInput, 'validationScope' | 'instanceResolver'>,
  mount: MountPath | undefined,
): DeployMount => (mount === undefined ? {} : deployMountAt({ scope: validationScope, instanceResolver }, mount))
