import type { Project } from '#core/model/project/project.ts'
import { restoringProject } from '#core/model/project/project-snapshot-codec.ts'
import type { RestoreFailure } from '#core/values/errors/application-error.ts'
import { restoreFailureOf } from '#core/values/errors/application-error-mapping.ts'
import { Result } from '#core/values/result.ts'
import { inSlices } from '#ui/shell/in-slices.ts'
import { keptPackages, keptProject } from './kept-packages.ts'

/** Restores one package after the other, with pauses for the window. What equals the present project stays the same. */
export async function restoreProjectWithContext(
  snapshot: unknown,
  present?: Project,
): Promise<Result<Project, RestoreFailure>> {
  const restored = await inSlices(restoringProject(snapshot, keptPackages(present)))
  if (restored.kind === 'failure') return restored
  const [rejection] = restored.rejections
  // What is left out here is gone with the next save.
  if (rejection !== undefined) return Result.failure(restoreFailureOf(rejection.error))
  return Result.success(keptProject(present, restored.value))
}
