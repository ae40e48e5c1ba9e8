/*
 * Runs the C# generator over a project and its catalog and turns the outcome into what a command
 * reports. A run that refuses to generate still counts as a run that worked; only a generator that
 * cannot be started is a failure at that level. The step above it then adds warnings to both
 * outcomes, and turns a refusal into a command failure that carries its reasons as sentences and
 * as data.
 */
import type { CliHost } from '#cli/frame/cli-command.ts'
import { type CliDiagnostic, CliFailure } from '#cli/frame/cli-result.ts'
import { loadCSharpSyntaxReader, trialReadingOf } from '#cli/frame/csharp-parser.ts'
import type { GeneratedProjectArtifacts, GenerationOutcome } from '#codegen/emit/run/generation-outcome.ts'
import { executeGeneration, prepareGeneration } from '#codegen/emit/run/generation-run.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { deployLineText, faultLines } from '#core/messages/deploy/deploy-lines.ts'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { stoppingErrorLines } from '#core/messages/generation/refusal-lines.ts'
import { valuesLeftOutLines } from '#core/messages/generation/values-left-out.ts'
import type { Project } from '#core/model/project/project.ts'
import { codeWarningsIn, generationFindings } from '#core/project-report/generation/generation-findings.ts'
import { projectReport } from '#core/project-report/project-report.ts'
import { faultsOfFindings } from '#core/validation/deployment/deploy-fault.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import { Result } from '#core/values/result.ts'

type SuccessfulRun = Extract<GenerationOutcome, { readonly kind: 'success' }>

type Generated = { readonly project: Project; readonly catalog: Catalog }

/** The code of a project, with what its authors should know of it. */
type GeneratedCode = {
  readonly artifacts: GeneratedProjectArtifacts
  readonly diagnostics: readonly CliDiagnostic[]
}

export async function generateCode(
  generated: Generated,
  host: Pick<CliHost, 'applicationRoot'>,
): Promise<Result<GeneratedCode, CliFailure>> {
  const run = await runGenerator(generated, host)
  if (run.kind === 'failure') return run
  const outcome = run.value
  const diagnostics = warningDiagnostics(outcome, generated)
  // A refusal keeps its warnings as well. What the data lacks is asked only of a run with
  // artifacts, because the message speaks of code that exists.
  return outcome.kind === 'success'
    ? Result.success({
        artifacts: outcome.artifacts,
        diagnostics: [...diagnostics, ...lackingData(outcome, generated)],
      })
    : Result.failure({ ...refusal(outcome, generated), diagnostics })
}

/** What the code goes without, whatever keeps it from the game. */
function lackingData(run: SuccessfulRun, generated: Generated): readonly CliDiagnostic[] {
  const { total } = projectReport({ ...generated, load: [], run })
  // A total of 1 gives "1 error" and 1234 gives "1,234 errors".
  const errors = total === 1 ? '1 error' : `${total.toLocaleString('en-US')} errors`
  const message = `The project has ${errors}, which "project check" names. The game may lack data.`
  // Neither part holds the code back: all errors together become one warning, left out at a total
  // of 0, while each line about values left out is an info of its own.
  return [
    ...(total === 0 ? [] : [{ severity: 'warning' as const, message }]),
    ...valuesLeftOutLines(run.valuesLeftOut, namesOf(generated)).map((line) => ({
      severity: 'info' as const,
      message: line,
    })),
  ]
}

/** Fails only where the generator cannot be started. Who writes no files has their texts made `whenRead`. */
export async function runGenerator(
  generated: Generated,
  host: Pick<CliHost, 'applicationRoot'>,
  texts?: 'whenRead',
): Promise<Result<GenerationOutcome, CliFailure>> {
  const reader = await loadCSharpSyntaxReader(host)
  if (reader.kind === 'failure') return reader
  const syntax = reader.value
  // The reader is needed until the generation has been executed, so both steps stay inside the
  // block. `finally` then releases it also when one of them throws.
  try {
    const readOnTrial = trialReadingOf(host)
    // `texts` is spread in only when given, so the key is absent otherwise instead of being set to
    // undefined.
    const prepared = await prepareGeneration({ ...generated, syntax, readOnTrial, ...(texts && { texts }) })
    return Result.success(executeGeneration(prepared))
  } finally {
    syntax.dispose()
  }
}

const namesOf = ({ project, catalog }: Generated) =>
  findingNamesOf({ project, catalog, t: translateFindings, reader: 'commands' })

/** What is about a package as a whole names it already. */
function ofPackages(packageIds: readonly string[], text: string): string {
  // For the package `shop` the text "no name" becomes "shop: no name", while a text that starts
  // with "shop: " comes back unchanged. Several ids are joined with commas, and without ids
  // nothing is put in front.
  const place = `${packageIds.join(', ')}: `
  return packageIds.length === 0 || text.startsWith(place) ? text : place + text
}

/** What the game gets otherwise than its team may expect, as the project report tells it. */
function warningDiagnostics(run: GenerationOutcome, generated: Generated): readonly CliDiagnostic[] {
  const names = namesOf(generated)
  return faultLines(faultsOfFindings(codeWarningsIn(generationFindings({ ...generated, run }))), names).map((line) => ({
    severity: 'warning',
    message: ofPackages([line.place.subject.packageId], deployLineText(line, names, 'package')),
  }))
}

function refusal(outcome: Extract<GenerationOutcome, { readonly kind: 'failure' }>, generated: Generated): CliFailure {
  // Several subjects of one error may lie in the same package; the set names that package once, in
  // the order of first mention.
  const lines = stoppingErrorLines({ ...generated, run: outcome }, namesOf(generated)).map(({ text, subjects }) => {
    return ofPackages([...new Set(subjects.map(({ packageId }) => packageId))], text)
  })
  const message = ['No code was generated:', ...lines.map((line) => `  ${line}`)].join('\n')
  // For programs, which cannot read sentences.
  const failures = StaticValue.normalize(
    outcome.failures.map(({ packageId, error, subjects }) => ({ packageId, error, subjects })),
  )
  // `reasons` holds the same sentences as the message, without the heading and the indentation. If
  // the failures cannot be normalized to static values, only the field `failures` is missing, and
  // the refusal is still told.
  const detail = { reasons: lines, ...(failures.kind === 'success' && { failures: failures.value }) }
  return CliFailure.operation('CLI_CODEGEN_REFUSED', message, detail)
}
