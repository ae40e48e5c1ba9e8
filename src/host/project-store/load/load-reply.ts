/*
 * Turns the outcome of a load into the plain reply that the window gets. A failed load still
 * carries its problems whole, so file, restore and cause can be passed on. A loaded project
 * carries only flat diagnostics, from which the kind, message and localization of each problem are
 * built again.
 */
import { relative, sep } from 'node:path'
import { LOAD_FAILURE_KINDS, type LoadFailureKind } from '#core/contract/failure-kinds.ts'
import type { LoadFailure, LoadProblem, LoadReply, LoadWarning } from '#core/contract/project-channels.ts'
import { ProjectSnapshotCodec, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { isInside } from '#host/files/guarded-file.ts'
import type { ProjectLoadDiagnostic } from '#host/packages/load-diagnostics.ts'
import type { ProjectLoadResult } from './load-project-folder.ts'

/** What the window gets of a load. */
export function toLoadProjectReply(result: ProjectLoadResult, projectDir: string): LoadReply {
  if (result.kind === 'failure') {
    const { errors, warnings } = result.error.error
    return {
      kind: 'failed',
      errors: errors.map((error) => toLoadFailure(error, projectDir)),
      warnings: warnings.map(toLoadWarning),
    }
  }
  // A project may open and still have errors, such as a package outside its folder that could not
  // be read, so both severities are sorted out here.
  const { data, diagnostics } = result.value
  const { project, lockEntries, remoteCacheFetchedAtByPackageId, hasUnsavedLockEntries } = data
  return {
    kind: 'loaded',
    project: toProjectSnapshotDto(project),
    lockEntries: ProjectSnapshotCodec.toHostLockEntries(lockEntries),
    remoteCacheFetchedAtByPackageId: Object.fromEntries(remoteCacheFetchedAtByPackageId),
    hasUnsavedLockEntries,
    errors: diagnostics.filter(({ severity }) => severity === 'error').map(fromDiagnostic),
    warnings: diagnostics.filter(({ severity }) => severity !== 'error').map(fromDiagnostic),
  }
}

function toLoadFailure(problem: ProjectLoadDiagnostic, projectDir: string): LoadFailure {
  // Only the first path is shown: in project /p, /p/packages/a.json becomes packages/a.json, while
  // /p itself or a path outside stays whole.
  const failure = { ...toLoadProblem(problem), file: shownPath(problem.paths[0], projectDir) }
  if (!('restore' in problem)) return failure
  // The file within restore is held back; the window gets the rest of it.
  const { file, ...restore } = problem.restore
  return { ...failure, restore }
}

const toLoadWarning = (problem: ProjectLoadDiagnostic): LoadWarning =>
  'cause' in problem ? { ...toLoadProblem(problem), cause: problem.cause } : toLoadProblem(problem)

const toLoadProblem = (problem: ProjectLoadDiagnostic): LoadProblem => {
  const { kind, message, localization } = problem
  return localization === undefined ? { kind, message } : { kind, message, localization }
}

/** Below the project folder with "/", as in all that names a project's files. */
const shownPath = (path: string, projectDir: string): string =>
  path !== projectDir && isInside(projectDir, path) ? relative(projectDir, path).split(sep).join('/') : path

/**
 * Undoes what toDiagnostic did when the project was loaded: code was the kind, and metadata the
 * params. Without a messageKey there was no localization.
 */
function fromDiagnostic({ code, message, messageKey, metadata = {} }: Diagnostic): LoadProblem {
  if (!isLoadFailureKind(code)) return invariantViolation(`Invariant violation: a load does not tell of ${code}`)
  return messageKey === undefined
    ? { kind: code, message }
    : { kind: code, message, localization: { messageKey, params: metadata } }
}

/**
 * Own keys only, or a code such as "toString" would pass as a kind.
 */
const isLoadFailureKind = (code: string): code is LoadFailureKind => Object.hasOwn(LOAD_FAILURE_KINDS, code)
