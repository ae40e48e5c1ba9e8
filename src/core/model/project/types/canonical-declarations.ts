import type { Package, PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute, cachedComputeWeakPair, entryOf } from '#core/values/collections/identity-cache.ts'
import type { PackageDeclaration } from './closure-lookups.ts'
import {
  type PackageResolutions,
  type TypeResolution,
  typeResolutionLineage,
  typeResolutionsOf,
} from './type-resolutions.ts'

/** One of the declarations that together make up a type of the project. */
export type CanonicalDeclaration<P = Package> = PackageDeclaration<P> & {
  readonly resolution: TypeResolution
  /** Text of its own coordinate. */
  readonly key: string
  /** Such texts of all that it builds on. */
  readonly ancestors: ReadonlySet<string>
}

type StructureDeclaration = CanonicalDeclaration<PackageStructure>

const textOf = PackageTypeKey.toKeyString

const groupsOfStructure = new WeakMap<ProjectStructure, ReadonlyMap<string, readonly StructureDeclaration[]>>()

/**
 * The types of a project, each with its declarations in the order of the packages, by the text of the type. Broken
 * sources are left out.
 */
export const groupDeclarationsByCanonicalType = (
  structure: ProjectStructure,
): ReadonlyMap<string, readonly StructureDeclaration[]> =>
  cachedCompute(groupsOfStructure, structure, () => {
    const resolutions = typeResolutionsOf(structure)
    const groups = new Map<string, StructureDeclaration[]>()
    for (const pkg of structure) {
      for (const [type, declaration] of declarationsOfPackage(pkg, resolutions.ofPackage(pkg.id))) {
        entryOf(groups, type, () => []).push(declaration)
      }
    }
    return groups
  })

type DeclarationsWithTypes = readonly (readonly [type: string, declaration: StructureDeclaration])[]

const declarationsOfPackages = new WeakMap<PackageStructure, WeakMap<PackageResolutions, DeclarationsWithTypes>>()

/** An edit of one package leaves those of the others alone. */
const declarationsOfPackage = (pkg: PackageStructure, resolutions: PackageResolutions): DeclarationsWithTypes =>
  cachedComputeWeakPair(declarationsOfPackages, pkg, resolutions, () =>
    pkg.domainTypes.toArray().flatMap((domainType) => {
      const resolution = resolutions.get(domainType.id)
      if (resolution?.canonicalType === undefined) return []
      const key = textOf(resolution.declaration)
      const ancestors = new Set(typeResolutionLineage(resolution).map(({ declaration }) => textOf(declaration)))
      return [[textOf(resolution.canonicalType), { pkg, domainType, resolution, key, ancestors }] as const]
    }),
  )

/** The declarations of one type in all packages. */
export const canonicalDeclarationsOf = (
  structure: ProjectStructure,
  type: PackageTypeKey,
): readonly StructureDeclaration[] => groupDeclarationsByCanonicalType(structure).get(textOf(type)) ?? []
