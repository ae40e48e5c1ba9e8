import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InstanceCellCause, InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import type { ComposedRow, RowComposition } from '#core/rows/composition/row-composition.ts'
import type { DeployIdentityIssue } from '#core/rows/identity/deploy/deploy-identity-issue.ts'
import { canonicalDeployIdentities } from '#core/rows/identity/deploy/deploy-row-selection.ts'
import { rowIdentityReaderOf } from '#core/rows/identity/findings/identity-readers.ts'
import { deployIdsSharedAcrossPackages } from '#core/rows/identity/findings/shared-deploy-ids.ts'
import { CompositeKeyFailureDetail } from '#core/rows/identity/keys/composite-key-failure.ts'
import { keyReferenceMembers } from '#core/rows/identity/references/key-targets.ts'
import { assertNever } from '#core/values/invariant.ts'
import { isSameData } from '#core/values/json/static-value.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { type ErrorsByRow, ID_CELL } from './row-ids.ts'
import { namedProperty } from './row-values.ts'

type IdentifiedRows = {
  readonly bound: ProjectPackage
  readonly type: PackageTypeKey
  /** As the package declares it. */
  readonly resolved: ResolvedType
  readonly composition: RowComposition
  /** What the ids tell that the package itself gives the rows. */
  readonly ownErrors: ErrorsByRow
}

/**
 * What is wrong with the ids that a deployment gives rows, when the package alone could not tell it: others give the
 * type its key, or values to its members.
 */
export function deployedIdErrors({
  bound: { project, pkg },
  type,
  resolved,
  composition,
  ownErrors,
}: IdentifiedRows): readonly InstanceCellError[] {
  const { deployKey } = project.typeIndex.typeIdentity(type)
  const isSettled = deployKey.kind === 'elected' && composition.conflicts.length === 0
  const readBy = rowIdentityReaderOf(project, pkg.id, type)
  if (!isSettled || readBy === 'none') return []
  const isAlone = composition.participants.length === 1 && keyReferenceMembers(resolved).length === 0
  // Then the package itself has told all there is.
  if (isAlone && isSameData(deployKey.key, resolved.identity.compositeKey)) return []
  const { issueOrigins } = canonicalDeployIdentities(project, pkg, type, composition.rows).identities
  const issues = issueOrigins.flatMap(({ inputIndex, issue }) => {
    const row = composition.rows[inputIndex]
    // Assets get the right ids all the same, and each reference means the row that its author sees.
    if (issue.kind === 'storedIdShadowed' && readBy !== 'deploy') return []
    if (row === undefined || writerOfKey(row, issue, deployKey.key) !== pkg.id) return []
    const { authorPackageId } = row
    const isOwn = authorPackageId === pkg.id
    return isOwn && ownErrors.has(issue.rowKey) ? [] : [{ issue, authorPackageId, isOwn }]
  })
  if (issues.length === 0) return []
  const shared = deployIdsSharedAcrossPackages(project, pkg, { ...type, typeName: resolved.name })
  const keyPackage = deployKey.claim.pkg
  const elected = { readBy, keyPackage: keyPackage.toRef() } as const
  const causeOf = (issue: DeployIdentityIssue, authorPackageId: PackageId): InstanceCellCause => {
    switch (issue.kind) {
      case 'compositeKeyValueInvalid': {
        const detail = CompositeKeyFailureDetail.from(issue.failure)
        return project.dependencyGraph.closureIncludes(pkg, keyPackage.id)
          ? { kind: issue.kind, rowPackageEditable: pkg.isEditable, readBy, ...detail }
          : { kind: 'electedCompositeKeyValueInvalid', ...elected, ...detail }
      }
      case 'deployIdCollision': {
        const { deployId, count, rowKey } = issue
        const sharing = shared.get(rowKey)
        if (sharing === undefined) return { kind: 'electedKeyDuplicateId', ...elected, deployId, count }
        return {
          kind: 'deployIdSharedAcrossPackages',
          rowPackageEditable: pkg.isEditable,
          readBy,
          id: sharing.id,
          packages: sharing.sharedWith.map(({ rowPackage }) => rowPackage),
        }
      }
      case 'storedIdShadowed': {
        const { deployId, shadowingInstanceIds } = issue
        const shadowed = { kind: 'electedKeyStoredIdShadowed', ...elected, deployId, shadowingInstanceIds } as const
        return authorPackageId === pkg.id ? shadowed : { ...shadowed, rowPackage: project.packageRef(authorPackageId) }
      }
      default:
        return assertNever(issue)
    }
  }
  return issues.map(({ issue, authorPackageId, isOwn }) => {
    const { rowKey, instanceId } = issue
    const memberId = issue.kind === 'compositeKeyValueInvalid' ? issue.failure.member?.propertyId : undefined
    const member = memberId && resolved.effectiveProperties.byId.get(memberId)
    const cell = { instanceId, ...(isOwn && { rowKey }), ...(member ? namedProperty(member) : ID_CELL) }
    return { kind: 'cell', ...cell, cause: causeOf(issue, authorPackageId) }
  })
}

/** The package whose value is at fault: the author of the row, unless another one changes a member of the key. */
function writerOfKey(
  { authorPackageId, overriddenBy }: ComposedRow,
  issue: DeployIdentityIssue,
  key: readonly PropertyId[] = [],
): PackageId {
  const memberId = issue.kind === 'compositeKeyValueInvalid' ? issue.failure.member?.propertyId : undefined
  const writers = (memberId === undefined ? key : [memberId]).flatMap((id) => overriddenBy.get(id) ?? [])
  return writers[0] ?? authorPackageId
}
