/*
 * Checks one deploy row against what the build met, and gives the first obstacle it finds. Issues
 * of inline elements come first, then issues of the row, then a comparison of ids and aliases, and
 * last, on request, whether the aliases are unique. The order decides which kind a caller sees
 * when several apply.
 */
import type { DeployRow, ScopedDeployRowSource } from '#core/deploy/rows/deploy-row-types.ts'
import { MountedRow, type MountedRowIdentity } from '#core/model/instances/mounted-row.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InlineElementDeployIssue } from '#core/rows/identity/deploy/deploy-identity-issue.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { MountedOrigin } from './built-row-trace.ts'

export type SelectedRowValidation =
  | { readonly kind: 'matched'; readonly row: DeployRow }
  | { readonly kind: 'inlineInvalid' | 'invalid' }
  | { readonly kind: 'unavailable'; readonly reason: 'identityMismatch' | 'aliasAmbiguous' }

type SelectedRow = {
  readonly row: DeployRow
  readonly source: ScopedDeployRowSource
  /** The package that is expected to have written the row. */
  readonly owner: PackageId
  /** The row as the build has met it. */
  readonly origin: MountedOrigin
  readonly aliases: readonly MountedRowId[]
  readonly requireUniqueAliases: boolean
}

type ElementIdentity = Extract<MountedRowIdentity, { readonly kind: 'inlineElement' }>

/** Whether a row is sent as the build has met it, so that the game can rely on its ids. */
export function validateSelected(selected: SelectedRow): SelectedRowValidation {
  const { row, source, owner, requireUniqueAliases } = selected
  const { identity } = row
  const concernsElement = (issue: InlineElementDeployIssue) =>
    identity.kind === 'inlineElement' && inlineIssueMatchesElement(issue, identity, owner)
  if (source.inlineIssues.some(concernsElement)) return { kind: 'inlineInvalid' }
  // An inline element is judged by the row that hosts it, so an issue of the host makes its
  // elements invalid too.
  const rowKey = identity.kind === 'inlineElement' ? identity.hostRowKey : identity.rowKey
  if (rowsWithIssues(source).has(`${owner}/${rowKey}`)) return { kind: 'invalid' }
  if (row.deployId === undefined || !isExpected(selected)) return { kind: 'unavailable', reason: 'identityMismatch' }
  // An alias that finds no row at all fails this as well, not just one that finds several.
  const isShared = (alias: MountedRowId) => source.selection.findAllById(alias).length !== 1
  return requireUniqueAliases && row.aliasIds.some(isShared)
    ? { kind: 'unavailable', reason: 'aliasAmbiguous' }
    : { kind: 'matched', row }
}

function isExpected({ row, owner, origin, aliases }: SelectedRow): boolean {
  // The aliases must agree in order too: a, b against b, a is a mismatch.
  const { instanceId, sourceRow } = origin
  const met = sourceRow?.originalInstance ?? sourceRow?.instance
  return (
    met !== undefined &&
    row.identity.owner === owner &&
    row.deployId === instanceId &&
    MountedRow.identityKey(row.identity) === MountedRow.keyOf(met) &&
    row.aliasIds.length === aliases.length &&
    row.aliasIds.every((alias, index) => alias === aliases[index])
  )
}

/**
 * Kept by source object, so the set is not built anew for each row, and an entry can go once its
 * source is no longer in use.
 */
const issueRowsOfSource = new WeakMap<ScopedDeployRowSource, ReadonlySet<string>>()

const rowsWithIssues = (source: ScopedDeployRowSource): ReadonlySet<string> =>
  cachedCompute(
    issueRowsOfSource,
    source,
    () => new Set(source.identityIssues.map(({ owner, issue }) => `${owner}/${issue.rowKey}`)),
  )

/** Whether the issue is about the element, or about one that holds it. */
function inlineIssueMatchesElement(
  { hostType, schema, hostAuthorPackageId, issue }: InlineElementDeployIssue,
  element: ElementIdentity,
  owner: PackageId,
): boolean {
  const { path } = element
  const isOfHost =
    hostAuthorPackageId === owner &&
    issue.hostRowKey === element.hostRowKey &&
    PackageTypeKey.equals(hostType, element.hostType) &&
    PackageTypeKey.equals(schema.declaringHost, element.schema.declaringHost) &&
    schema.propertyPath.join('/') === element.schema.propertyPath.join('/')
  // The path of the issue need only be the start of the element's path. An issue at index 2 of
  // list B, inside element 0 of list A, concerns A0/B2 and also A0/B2/C1, but not A1/B2.
  const isOnPath =
    issue.propertyPath.every((propertyId, level) => path[level]?.listPropertyId === propertyId) &&
    issue.parentPath.every(
      ({ listPropertyId, index }, level) =>
        path[level]?.listPropertyId === listPropertyId && path[level]?.index === index,
    )
  // The parent path has one entry for each level above the issue, so its length is the level at
  // which the index is compared; with one parent that is path[1].
  const index = path[issue.parentPath.length]?.index
  // A duplicate key concerns both elements: with index 3 and first index 1, elements 1 and 3 both
  // match.
  const isNamed = issue.index === index || (issue.code === 'inlineElementKeyDuplicate' && issue.firstIndex === index)
  return isOfHost && isOnPath && isNamed
}
