import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { composeCanonicalRows, type RowCompositionResult } from './row-composition.ts'

const rowsOfProject = new WeakMap<Project, Map<string, RowCompositionResult>>()

/** The rows of a type as the whole project writes them, which is what a deployment sends. */
export const composeProjectRows = (project: Project, type: PackageTypeKey): RowCompositionResult =>
  cachedComputeTwoLevel(rowsOfProject, project, PackageTypeKey.toKeyString(type), () =>
    composeCanonicalRows({ project, type, scope: { kind: 'project' } }),
  )
