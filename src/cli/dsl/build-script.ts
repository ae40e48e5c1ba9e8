/*
 * Evaluates a package script, finds the package that it exports and builds it, with each failure
 * of the script turned into a CliFailure. Code of the script runs through runScriptCode, first to
 * load the entry and then, by way of runFunctions, to find the export. The result hands out that
 * same wrapper as `run`, so callers can go on calling functions of the script under the same
 * handling. Errors that cannot be laid to the script are thrown on.
 */
import { CliFailure } from '#cli/frame/cli-result.ts'
import { projectLabel } from '#cli/frame/project/project-dir.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { Result } from '#core/values/result.ts'
import { createDslModule } from './module/dsl-module.ts'
import { DSL_MODULE_NAME } from './package-scaffold.ts'
import type { BuildError } from './records/build-error.ts'
import { describeBuildError } from './records/build-error-words.ts'
import type { BuiltPackage } from './records/built-package.ts'
import type { PackageDefinition } from './records/package-definition.ts'
import { ReplacedBuiltIn } from './script/built-ins.ts'
import { describeEvaluationFailure } from './script/evaluation-failure.ts'
import type { RuntimeModules } from './script/evaluation-registry.ts'
import { findPackageExport } from './script/find-package-export.ts'
import { type EvaluatedEntry, loadDslEntry } from './script/load-dsl-entry.ts'
import { runScriptCode } from './script/run-script-code.ts'

export type BuiltScript = {
  /** Without a ledger: all drawn ids are new. */
  readonly built: BuiltPackage
  /** Builds the package again; absent when the script hands out only what it has built itself. */
  readonly definition: PackageDefinition | undefined
  /** Runs functions of the script, whose failures become those of the command. */
  readonly run: <Value>(work: () => Value) => Result<Value, CliFailure>
  /** The failure of the command, for what a promise of the script was rejected with. */
  readonly rejected: (failure: unknown) => CliFailure
}

/** Evaluates a script and builds its package once, without a ledger. */
export function buildScript(entryPath: string, catalog: Catalog): Result<BuiltScript, CliFailure> {
  // The module that scripts import by this name is made anew for each call, from the catalog
  // given.
  const modules = new Map([[DSL_MODULE_NAME, createDslModule(catalog)]])
  const evaluated = evaluate(entryPath, modules)
  if (evaluated.kind === 'failure') return Result.failure(evaluationFailed(evaluated.error))
  const run: BuiltScript['run'] = (work) => runFunctions(evaluated.value, work)
  // Looking for the export can run code of the script, hence the wrapper. Two layers of failure
  // follow: the outer is already a CliFailure, while the inner still holds a plain message.
  const found = run(() => findPackageExport(projectLabel(entryPath), evaluated.value.exports))
  if (found.kind === 'failure') return found
  if (found.value.kind === 'failure') return Result.failure(evaluationFailed(found.value.error))
  const { build, definition } = found.value.value
  return build.kind === 'failure'
    ? Result.failure(buildFailed(entryPath, build.error))
    : Result.success({
        built: build.value,
        definition,
        run,
        rejected: (failure) => evaluationFailed(evaluated.value.describeRejection(failure)),
      })
}

function evaluate(entryPath: string, modules: RuntimeModules): ReturnType<typeof loadDslEntry> {
  try {
    return runScriptCode(() => loadDslEntry(entryPath, modules))
  } catch (failure) {
    // Only a replaced built-in is reported as a fault of the script here. Anything else that is
    // thrown passes on unchanged.
    if (!(failure instanceof ReplacedBuiltIn)) throw failure
    return Result.failure(describeEvaluationFailure(projectLabel(entryPath), failure))
  }
}

function runFunctions<Value>({ describeFailure }: EvaluatedEntry, work: () => Value): Result<Value, CliFailure> {
  try {
    // A promise that `work` returns is not awaited, so its later rejection does not reach this
    // catch. `rejected` in BuiltScript words such failures.
    return Result.success(runScriptCode(work))
  } catch (failure) {
    const message = describeFailure(failure)
    // No description means that the failure is not one to report as the script's, so it is thrown
    // on.
    if (message === undefined) throw failure
    return Result.failure(evaluationFailed(message))
  }
}

const evaluationFailed = (message: string): CliFailure => CliFailure.operation('CLI_DSL_EVALUATION_FAILED', message)

/**
 * The message gets the errors in words, the detail gets the error records themselves.
 */
const buildFailed = (entryPath: string, errors: readonly BuildError[]): CliFailure =>
  refusedBuild(entryPath, errors.map(describeBuildError), errors)

/** One line for each thing that is wrong. */
export const refusedBuild = (
  entryPath: string,
  lines: readonly string[],
  detail: readonly unknown[] = lines,
): CliFailure => {
  const message = [`${projectLabel(entryPath)} does not build:`, ...lines.map((line) => `  ${line}`)].join('\n')
  // Without a detail of its own, a refusal carries its lines as the detail.
  return CliFailure.operation('CLI_DSL_BUILD_FAILED', message, DomainFingerprint.json(detail))
}
