import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { Collection } from '#core/values/collections/collection.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type DependencyFacts, dependencyFactsOf, unknownPackage } from './dependency-facts.ts'

/**
 * All packages of a project without their rows, in project order. What follows from types and resources is remembered
 * for this object, so that it outlives every edit of a row.
 */
export class ProjectStructure extends Collection<PackageId, PackageStructure> {
  readonly dependencies: DependencyFacts

  constructor(structures: readonly PackageStructure[]) {
    super(new Map(structures.map((structure) => [structure.id, structure])))
    this.dependencies = dependencyFactsOf(structures)
  }

  require(id: PackageId): PackageStructure {
    return this.get(id) ?? unknownPackage(id)
  }

  declarationAt({ packageId, domainTypeId }: PackageTypeKey): DomainType | undefined {
    return this.get(packageId)?.domainTypes.get(domainTypeId)
  }
}

const remembered = new WeakChainCache<ProjectStructure>()

/** The same object as long as no package comes, goes, moves or changes in anything but its rows. */
export function projectStructureOf(packages: Iterable<{ readonly structure: PackageStructure }>): ProjectStructure {
  const structures = Array.from(packages, ({ structure }) => structure)
  return cachedComputeWeakChain(remembered, structures, '', () => new ProjectStructure(structures))
}
