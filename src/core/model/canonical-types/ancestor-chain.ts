import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import {
  isTypeResolutionOperable,
  type TypeResolution,
  typeResolutionLineage,
} from '#core/model/project/types/type-resolutions.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'

/** A declaration on which another one builds, as that one names it. */
export type LineageEntry = PackageTypeKey & { readonly name: DomainTypeName }

type AncestorDeclaration = {
  readonly pkg: Package
  readonly typeId: DomainTypeId
  readonly typeName: DomainTypeName
}

export type AncestorChainIssue = { readonly kind: 'sourceUnresolved' }

/** What the overlays of a package build on, by their names; a local type builds on nothing. */
export type PackageLineageMap = {
  /** The nearest first. Absent behind a broken source. */
  readonly lineageByTypeName: ReadonlyMap<DomainTypeName, readonly LineageEntry[]>
}

/** The declarations on which an overlay builds, the nearest first. */
export const deriveAncestorChainFromLineage = (
  lineage: readonly LineageEntry[],
  project: Project,
): Result<readonly AncestorDeclaration[], AncestorChainIssue> =>
  Result.traverse(lineage, ({ packageId, domainTypeId: typeId, name: typeName }) => {
    const pkg = project.getPackage(packageId)
    return pkg === undefined ? Result.failure({ kind: 'sourceUnresolved' }) : Result.success({ pkg, typeId, typeName })
  })

const lineagesOfPackage = new WeakMap<ReadonlyMap<DomainTypeId, TypeResolution>, PackageLineageMap>()

export const buildPackageLineageMap = (resolutions: ReadonlyMap<DomainTypeId, TypeResolution>): PackageLineageMap =>
  cachedCompute(lineagesOfPackage, resolutions, () => {
    const lineageByTypeName = new Map<DomainTypeName, readonly LineageEntry[]>()
    for (const resolution of resolutions.values()) {
      const { name } = resolution.resolved
      if (isTypeResolutionOperable(resolution)) lineageByTypeName.set(name, lineageOf(resolution))
    }
    return { lineageByTypeName }
  })

const lineageOf = (resolution: TypeResolution): readonly LineageEntry[] =>
  typeResolutionLineage(resolution).map(({ declaration, resolved: { name } }) => ({ ...declaration, name }))
