import { DomainType, type LocalDomainType } from '#core/model/domain-types/domain-type.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageDeclaration } from '#core/model/project/types/closure-lookups.ts'

/**
 * The types of other packages that a package can extend, each once, by the declaration that introduces it. Those that
 * the package shows already are left out.
 */
export const extendableTypes = (
  { dependencyGraph, typeIndex }: Project,
  pkg: Package,
): readonly PackageDeclaration<Package, LocalDomainType>[] =>
  dependencyGraph
    .getDependencyClosurePackages(pkg)
    .filter((source) => source !== pkg)
    .flatMap((source) =>
      source.domainTypes
        .toArray()
        .filter(DomainType.isLocal)
        .filter(({ id }) => typeIndex.declarationsOfRoot(pkg, { packageId: source.id, domainTypeId: id }).length === 0)
        .map((domainType) => ({ pkg: source, domainType })),
    )
