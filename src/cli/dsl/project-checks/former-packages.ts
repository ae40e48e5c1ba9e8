/*
 * Takes a shared domain type id as the sign that another package may be an earlier build of `pkg`,
 * and words a remedy that depends on who builds on that package.
 */
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'

/** After a script has given its package another id, the project still has the one that it built before. */
export const formerPackageWarnings = (pkg: Package, project: Project): readonly string[] =>
  project.packages.toArray().flatMap((other) => {
    // Compared by reference, so `pkg` has to be the project's own object; otherwise it would be
    // found to share every type with itself.
    const shared =
      other === pkg ? [] : other.domainTypes.toArray().filter(({ id }) => pkg.domainTypes.get(id) !== undefined)
    if (shared.length === 0) return []
    const names = shared.map(({ name }) => name).join(', ')
    // Dependents that are not editable do not count: with no others, the advice is simply to
    // delete.
    const dependents = project.dependencyGraph.getDirectDependents(other.id).filter(({ isEditable }) => isEditable)
    const remedy =
      dependents.length === 0
        ? `delete ${other.id} in the window, or its folder in packages`
        : `delete ${pkg.id} in the window, change the ID of ${other.id} to ${pkg.id} there, so that ` +
          `${dependents.map(({ id }) => id).join(', ')} can follow, and build again`
    return [
      `${other.id} has types of ${pkg.id} under the same ids: ${names}. If ${pkg.id} takes its place, ${remedy}; ` +
        'otherwise the game gets both',
    ]
  })
