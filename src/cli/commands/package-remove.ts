/*
 * Removes one declared dependency from a package, saves the project and reports what else left
 * with it. The command line is read first, then the project is loaded, edited in memory and saved;
 * a failure at one step ends the command before the next. The project as loaded is kept beside the
 * edited one, because both the warnings about dangling references and the final sentence compare
 * the two. Diagnostics gathered while loading are carried into the answer.
 */
import { type CliDiagnostic, CliFailure, type CliOutcome, cliDiagnostics } from '#cli/frame/cli-result.ts'
import { loadProjectForCommand } from '#cli/frame/project/load-project.ts'
import { projectLabel } from '#cli/frame/project/project-dir.ts'
import {
  DEFAULT_PACKAGE_ID,
  type ProjectCommandInput,
  readPackageId,
  readProjectLoadRequest,
} from '#cli/frame/project/project-options.ts'
import { saveProjectForCommand } from '#cli/frame/project/save-project.ts'
import { unexpectedArgument } from '#cli/frame/unexpected-argument.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import type { DependencyDeletion } from '#core/model/project/installation/installed-release.ts'
import type { Project } from '#core/model/project/project.ts'
import { dependencyDeletionImpact } from '#core/validation/deletion/dependency-deletion.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { Result } from '#core/values/result.ts'
import { readTargetPackageId } from './package-options.ts'
import {
  danglingReferenceWarnings,
  describeRemovalEffects,
  type RemovalContext,
  type RemovalOutcome,
  removeDependencyAndOrphan,
  stillDependedHint,
  undeclaredDependencyHint,
} from './removal-effects.ts'

/** Takes back a dependency of a package, and takes out of the project what nothing needs any more. */
export async function packageRemoveCommand(input: ProjectCommandInput): Promise<CliOutcome> {
  const { parsed, allowedExternalRoots, host, signal } = input
  // Read before the project is loaded, so a mistake in the options is answered without that work.
  const removal = readRemoval(input)
  if (removal.kind === 'failure') return removal
  const request = readProjectLoadRequest(parsed, allowedExternalRoots, host)
  if (request.kind === 'failure') return request
  const loaded = await loadProjectForCommand(request.value, { host, signal })
  if (loaded.kind === 'failure') return loaded

  const { project, lockEntries } = loaded.value.data
  // Packages that are missing may hold what the answer leaves out.
  const found = cliDiagnostics(loaded.value.diagnostics)
  const context = { projectDir: request.value.projectDir, lockEntries }
  const { targetPackageId, dependencyPackageId } = removal.value
  const target = project.getPackage(targetPackageId)
  // True in two cases: the target package is not in the project, or it is there but does not
  // declare the dependency. The fact below tells them apart, and the same hint follows either one.
  if (!target?.dependencies.has(dependencyPackageId)) {
    const hint = undeclaredDependencyHint(project, dependencyPackageId, context)
    const fact = target
      ? `${targetPackageId} does not depend on ${dependencyPackageId}`
      : `The project has no package ${JSON.stringify(targetPackageId)} (--target-package, default ${DEFAULT_PACKAGE_ID})`
    return failed(`${fact}. ${hint}`, found)
  }
  // The result holds a new project, and the one loaded above still shows the state before the
  // removal. Later steps rely on that difference.
  const removed = removeDependencyAndOrphan(project, removal.value)
  if (removed.kind === 'failure') {
    const wording = errorWordingIn({ translations: translateEnglish })
    return failed(wording.errorLine(toApplicationError(removed.error.error)))
  }
  const { catalog } = loaded.value
  // Worked out from the projects before and after the edit. leftWithIt names the packages that
  // went along with the dependency, so references to them are looked for as well.
  const impact = dependencyDeletionImpact(
    { project, catalog, packageId: targetPackageId },
    { project: removed.value.project, removedPackageIds: removed.value.leftWithIt },
  )
  // Nothing has been written up to this point. If saving fails, that failure is the outcome, and
  // no line claims a removal.
  const saved = await saveProjectForCommand({
    loaded: loaded.value,
    edited: removed.value.project,
    failureMessage: `Could not remove ${dependencyPackageId} from ${targetPackageId}`,
  })
  // The diagnostics keep the order of the work: those from loading, then the dangling references,
  // then those from saving.
  return Result.map(saved, ({ diagnostics }) => ({
    data: { removed: dependencyPackageId, leftWithIt: removed.value.leftWithIt },
    lines: [removalLine(project, removal.value, removed.value, context)],
    diagnostics: [...found, ...danglingReferenceWarnings(impact, removal.value), ...diagnostics],
  }))
}

/**
 * Failures of the operation itself share one code here, while mistakes in the options are usage
 * failures with codes of their own.
 */
const failed = (message: string, diagnostics: readonly CliDiagnostic[] = []): CliOutcome =>
  Result.failure({ ...CliFailure.operation('CLI_PACKAGE_REMOVE_FAILED', message), diagnostics })

function readRemoval({ parsed }: ProjectCommandInput): Result<DependencyDeletion, CliFailure> {
  const unexpected = unexpectedArgument(parsed, 'package', 'dir')
  if (unexpected !== undefined) return Result.failure(unexpected)
  const option = parsed.options.get('package')
  // Catches an empty --package value as well as a missing one, so both get the same message.
  if (!option) {
    const message = 'No package is given: pass --package with the id of the dependency'
    return Result.failure(CliFailure.usage('CLI_OPTION_REQUIRED', message, 'package'))
  }
  return Result.combine({
    dependencyPackageId: () => readPackageId('package', option),
    targetPackageId: () => readTargetPackageId(parsed.options),
  })
}

/**
 * Builds the closing sentence for one of three outcomes: other packages still need the dependency,
 * it stays as a package of its own, or it left the project.
 */
function removalLine(
  before: Project,
  removal: DependencyDeletion,
  { project, dependents }: RemovalOutcome,
  context: RemovalContext,
): string {
  const { targetPackageId, dependencyPackageId } = removal
  const fact = `${targetPackageId} in ${projectLabel(context.projectDir)} no longer depends on ${dependencyPackageId}`
  // Tested first because a package with remaining dependents is also still in the project, and the
  // next check would then give the wrong reason.
  if (dependents.length > 0) {
    const dependentIds = dependents.map(({ id }) => id).join(', ')
    const hint = stillDependedHint(project, dependencyPackageId, dependents, context)
    // The hint brings its own ending; when it is empty, a full stop closes the sentence instead.
    return `${fact}, which stays in the project for ${dependentIds}${hint || '.'}`
  }
  // This asks the edited project, not the one before, where the dependency would still be found.
  if (project.packages.has(dependencyPackageId)) return `${fact}, which stays in the project as a package of its own.`
  // The effects are described from the project before the edit, since packages that left can no
  // longer be looked up in the edited one.
  return `${fact}.${describeRemovalEffects(before, [removal], context, 'That')}`
}
