import type { LoadFailureKind } from '#core/contract/failure-kinds.ts'
import type { Project } from '#core/model/project/project.ts'
import { missingPackageFault } from '#core/validation/packages/package-checks.ts'
import type { WordedFinding } from '#core/validation/packages/place-of.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'

const NOT_FOUND: LoadFailureKind = 'dependency_not_found'

/**
 * What the load of a project has reported. That a package lacks another one is said by `lineOf`, as in the report of this
 * package: people read one sentence wherever it stops them.
 */
export function withWordedMissingPackages(
  load: readonly Diagnostic[],
  project: Project,
  lineOf: (fault: WordedFinding) => string,
): readonly Diagnostic[] {
  const missing = new Set<string | undefined>(
    load.flatMap(({ code, metadata }) => (code === NOT_FOUND ? [metadata?.packageId] : [])),
  )
  if (missing.size === 0) return load
  const worded = project.structure.dependencies.missingDependencies
    .filter(({ dependency }) => missing.has(dependency.packageId))
    .map((source): Diagnostic => ({ code: NOT_FOUND, severity: 'error', message: lineOf(missingPackageFault(source)) }))
  return [...worded, ...load.filter(({ code }) => code !== NOT_FOUND)]
}
