import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'

/** A declaration on which another one builds, as that one names it. */
export type LineageEntry = PackageTypeKey & { readonly name: DomainTypeName }

export type AncestorDeclaration = {
  readonly pkg: Package
  readonly typeId: DomainTypeId
  readonly typeName: DomainTypeName
}

export type AncestorChainIssue = { readonly kind: 'sourceUnresolved' }

/** The declarations on which an overlay builds, the nearest first. */
export const deriveAncestorChainFromLineage = (
  lineage: readonly LineageEntry[],
  project: Project,
): Result<readonly AncestorDeclaration[], AncestorChainIssue> =>
  Result.traverse(lineage, ({ packageId, domainTypeId: typeId, name: typeName }) => {
    const pkg = project.getPackage(packageId)
    return pkg === undefined ? Result.failure({ kind: 'sourceUnresolved' }) : Result.success({ pkg, typeId, typeName })
  })
