import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowComposition } from '#core/rows/composition/row-composition.ts'
import type { DeployIdentities } from '#core/rows/identity/deploy/deploy-identities.ts'
import { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import { createPackageRowSource, type PackageRowSource } from '#core/rows/identity/references/package-row-source.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { ComposedDeployIdentityIssue } from './deploy-row-types.ts'

export type DeployIdentityHolder = {
  /** The package whose references are followed. */
  readonly holder: Package
  readonly project: Project
  readonly packageById: (packageId: PackageId) => Package | undefined
  /** The declaration under which the rows of one of the holder's types are sent. */
  readonly deploySnapshotForDefinitionId: (typeId: DomainTypeId) => CompiledSnapshot | undefined
}

/** Tells which sent rows the references of a package name. Its types resolve as their rows are sent. */
export function createDeployIdentityContext(deploy: DeployIdentityHolder): CompositeIdentityContext {
  const { holder, project, packageById, deploySnapshotForDefinitionId } = deploy
  const revision = requirePackageRevision(project, holder)
  const sources = new Map<PackageId, PackageRowSource>()
  const ofPackage = (packageId: PackageId, source: PackageRowSource): PackageRowSource =>
    cachedCompute(sources, packageId, () => ({
      ...source,
      getOwnerResolutionById: (typeId) => {
        const snapshot = deploySnapshotForDefinitionId(typeId)
        const declaring = snapshot && packageById(snapshot.packageId)
        return declaring && revision.project.typeIndex.resolvedTypeInPackage(declaring, snapshot.id)
      },
      forDeclaration: (declaringPackageId) => {
        const declaration = packageById(declaringPackageId) && source.forDeclaration(declaringPackageId)
        return declaration && ofPackage(declaringPackageId, declaration)
      },
    }))
  return new CompositeIdentityContext(
    ofPackage(revision.pkg.id, createPackageRowSource(revision.pkg, revision.project, 'deploy')),
  )
}

/** Names a row as its author stores it, whatever its id is. */
export const storedRowIdKey = (authorPackageId: PackageId, rowKey: AuthoredValueRowKey): string =>
  `${authorPackageId}/${rowKey}`

type IdentifiedRows = {
  readonly composition: Pick<RowComposition, 'type' | 'rows'>
  readonly identities: Pick<DeployIdentities, 'issueOrigins'>
}

/** Each issue once, however many readers the rows have. */
export function collectComposedDeployIdentityIssues(
  composed: readonly IdentifiedRows[],
): readonly ComposedDeployIdentityIssue[] {
  const found = new Map<string, ComposedDeployIdentityIssue>()
  for (const { composition, identities } of composed) {
    for (const { inputIndex, issue } of identities.issueOrigins) {
      const row = composition.rows[inputIndex]
      if (row?.instance.rowKey !== issue.rowKey) {
        invariantViolation(`Invariant violation: no composed row has the identity issue of '${issue.instanceId}'`)
      }
      const { authorPackageId } = row
      const storedIdKey = storedRowIdKey(authorPackageId, issue.rowKey)
      entryOf(found, `${PackageTypeKey.toKeyString(composition.type)} ${storedIdKey}`, () =>
        issue.kind === 'storedIdShadowed' ? { ...issue, authorPackageId, storedIdKey } : { ...issue, authorPackageId },
      )
    }
  }
  return [...found.values()]
}
