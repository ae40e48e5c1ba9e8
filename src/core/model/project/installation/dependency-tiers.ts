import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** How far packages stand from the project's own, in the order in which their groups are shown. */
const DEPENDENCY_TIER_ORDER = ['project', 'directDependency', 'transitiveDependency', 'other'] as const

export type DependencyTier = (typeof DEPENDENCY_TIER_ORDER)[number]

const remembered = new WeakMap<ProjectStructure, ProjectDependencyTiers>()

export class ProjectDependencyTiers {
  static readonly ORDER = DEPENDENCY_TIER_ORDER
  readonly #tiers: ReadonlyMap<PackageId, DependencyTier>

  private constructor(tiers: ReadonlyMap<PackageId, DependencyTier>) {
    this.#tiers = tiers
  }

  /** The same object until something other than rows changes. */
  static resolve({ structure }: Project): ProjectDependencyTiers {
    return cachedCompute(remembered, structure, () => new ProjectDependencyTiers(tiersOf(structure)))
  }

  tierOf(id: PackageId): DependencyTier {
    return this.#tiers.get(id) ?? 'other'
  }
}

/** A dependency that the project lacks has its tier too. */
function tiersOf(structure: ProjectStructure): ReadonlyMap<PackageId, DependencyTier> {
  const own = structure.toArray().filter(({ source }) => PackageSource.isProject(source))
  const tiers = new Map<PackageId, DependencyTier>(own.map(({ id }) => [id, 'project']))
  for (const id of own.flatMap(({ dependencies }) => [...dependencies.keys()])) {
    if (!tiers.has(id)) tiers.set(id, 'directDependency')
  }
  // The loop also visits what it adds.
  for (const id of tiers.keys()) {
    for (const further of structure.get(id)?.dependencies.keys() ?? []) {
      if (!tiers.has(further)) tiers.set(further, 'transitiveDependency')
    }
  }
  return tiers
}
