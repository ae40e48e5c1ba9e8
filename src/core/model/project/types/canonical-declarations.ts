import type { Package, PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { PackageDeclaration } from './closure-lookups.ts'
import { type TypeResolution, typeResolutionLineage, typeResolutionsOf } from './type-resolutions.ts'

/** One of the declarations that together make up a type of the project. */
export type CanonicalDeclaration<P = Package> = PackageDeclaration<P> & {
  readonly resolution: TypeResolution
  /** Text of its own coordinate. */
  readonly key: string
  /** Such texts of all that it builds on. */
  readonly ancestors: ReadonlySet<string>
}

/** By the text of the type that they make up, in the order of the packages. Broken sources are left out. */
export function groupDeclarationsByCanonicalType<P extends Pick<PackageStructure, 'domainTypes'>>(
  packages: Iterable<P>,
  resolutionOf: (pkg: P, typeId: DomainTypeId) => TypeResolution | undefined,
): ReadonlyMap<string, readonly CanonicalDeclaration<P>[]> {
  const groups = new Map<string, CanonicalDeclaration<P>[]>()
  for (const pkg of packages) {
    for (const domainType of pkg.domainTypes) {
      const resolution = resolutionOf(pkg, domainType.id)
      if (resolution?.canonicalType === undefined) continue
      const ancestors = typeResolutionLineage(resolution).map((ancestor) => textOf(ancestor.declaration))
      cachedCompute(groups, textOf(resolution.canonicalType), () => []).push({
        pkg,
        domainType,
        resolution,
        key: textOf(resolution.declaration),
        ancestors: new Set(ancestors),
      })
    }
  }
  return groups
}

const textOf = PackageTypeKey.toKeyString

type CanonicalDeclarationGroups = ReturnType<typeof groupDeclarationsByCanonicalType<PackageStructure>>

const groupsOfStructure = new WeakMap<ProjectStructure, CanonicalDeclarationGroups>()

/** The types of a project, each with its declarations in all packages. */
export const canonicalDeclarationGroupsOf = (structure: ProjectStructure): CanonicalDeclarationGroups =>
  cachedCompute(groupsOfStructure, structure, () => {
    const resolutions = typeResolutionsOf(structure)
    return groupDeclarationsByCanonicalType(structure, ({ id }, typeId) =>
      resolutions.at({ packageId: id, domainTypeId: typeId }),
    )
  })

/** The declarations of one type in all packages. */
export const canonicalDeclarationsOf = (
  structure: ProjectStructure,
  type: PackageTypeKey,
): readonly CanonicalDeclaration<PackageStructure>[] => canonicalDeclarationGroupsOf(structure).get(textOf(type)) ?? []
