import type { PackageCollection } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import { composeCanonicalRows, type RowCompositionResult } from './row-composition.ts'

type RowsByType = Map<string, RowCompositionResult>

const rowsOfProject = new WeakMap<Project, RowsByType>()
const lastOfStructure = new WeakMap<ProjectStructure, { packages: PackageCollection; rows: RowsByType }>()

/** The rows of a type as the whole project writes them, which is what a deployment sends. */
export const composeProjectRows = (project: Project, type: PackageTypeKey): RowCompositionResult =>
  cachedCompute(entryOf(rowsOfProject, project, rowsKnownOf), PackageTypeKey.toKeyString(type), () =>
    composeCanonicalRows({ project, type, scope: { kind: 'project' } }),
  )

/** Most projects are an edit of the last one: only the types whose rows it changes are composed again. */
function rowsKnownOf({ structure, packages }: Project): RowsByType {
  const last = lastOfStructure.get(structure)
  const rows: RowsByType = new Map(last?.rows)
  // One structure means the same packages in the same order.
  const before = last?.packages.values()
  for (const now of packages) {
    const pkg = before?.next().value
    if (pkg === undefined || now === pkg) continue
    const changed = [
      ...now.authoredInstances.typesThatDiffer(pkg.authoredInstances),
      ...now.overlayInstances.typesThatDiffer(pkg.overlayInstances),
    ]
    for (const typeKey of changed) rows.delete(typeKey)
  }
  lastOfStructure.set(structure, { packages, rows })
  return rows
}
