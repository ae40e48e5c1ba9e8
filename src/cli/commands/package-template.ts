import { readAllowedExternalRoots } from '#cli/frame/allowed-external-roots.ts'
import type { CliHost, ParsedOptions } from '#cli/frame/cli-command.ts'
import type { CliDiagnostic, CliFailure } from '#cli/frame/cli-result.ts'
import { loadProjectForCommand } from '#cli/frame/project/load-project.ts'
import { readProjectLoadRequest } from '#cli/frame/project/project-options.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { refusedTransformsOf } from '#core/deploy/template/preparation/run-transforms.ts'
import type { DeployTemplatePreparation } from '#core/deploy/template/preparation/template-preparation.ts'
import { type DeployLine, deployLines, deployLineText } from '#core/messages/deploy/deploy-lines.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { ownFaultLine } from '#core/messages/forecast/own-faults.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { ownFaultsOf } from '#core/project-report/project-faults.ts'
import { isCompilationSourceErrorBlocking } from '#core/transforms/transform-checks/transform-compilation.ts'
import { Result } from '#core/values/result.ts'
import type { RefusalReason, TemplateRefusal } from './deploy-refusal.ts'

/** A project of which nothing is missing. */
export type ProjectToDeploy = {
  readonly project: Project
  readonly catalog: Catalog
  readonly diagnostics: readonly CliDiagnostic[]
}

/** What a file did not yield would be deleted from the backend: a project that is not whole is refused. */
export async function loadProjectToDeploy(
  parsed: Pick<ParsedOptions, 'options' | 'repeatedOptions'>,
  host: CliHost,
): Promise<Result<ProjectToDeploy, CliFailure>> {
  const external = await readAllowedExternalRoots(parsed)
  if (external.kind === 'failure') return external
  const { roots, notes } = external.value
  const request = readProjectLoadRequest(parsed, roots, host)
  if (request.kind === 'failure') return request
  // Only the load can be interrupted: what follows occupies the thread, and would not hear of it.
  const loaded = await host.interruptible((signal) =>
    loadProjectForCommand(request.value, { host, signal, refuseIncomplete: true }),
  )
  return Result.map(loaded, ({ data, catalog }) => ({ project: data.project, catalog, diagnostics: notes }))
}

const namesIn = ({ project, catalog }: Pick<ProjectToDeploy, 'project' | 'catalog'>): FindingNames =>
  findingNamesOf({ project, catalog, t: translateFindings, reader: 'commands' })

/** Why the package must not be sent; nothing when it may, or has nothing to send. */
export function templateRefusalOf(
  pkg: Package,
  preparation: DeployTemplatePreparation,
  { project, catalog }: Pick<ProjectToDeploy, 'project' | 'catalog'>,
): TemplateRefusal | undefined {
  if (preparation.kind === 'ready' || preparation.kind === 'noResources') return undefined
  const built = { project, catalog, pkg }
  const names = namesIn(built)
  const reasons = deployLines(preparation, built, names).blocking.map((line) => reasonOf(line, names))
  const hasFaultyTransforms =
    preparation.kind === 'generationFailed' && preparation.error.kind === 'invalidActionTransforms'
  if (!hasFaultyTransforms) return { packageId: pkg.id, reasons }
  return {
    packageId: pkg.id,
    reasons,
    actionTransformRefusalCode: refusedTransformsOf(built).some(isCompilationSourceErrorBlocking)
      ? 'CLI_ACTION_TRANSFORM_INVALID'
      : 'CLI_ACTION_TRANSFORM_INCOMPLETE',
  }
}

function reasonOf(line: DeployLine, names: FindingNames): RefusalReason {
  const { packageId } = line.place.subject
  return { text: deployLineText(line, names, 'package'), mendedIn: packageId, ...rowsOf(line) }
}

/** What the template of a package leaves out on purpose, or doubts. */
export function templateNotes(
  pkg: Package,
  preparation: DeployTemplatePreparation,
  { project, catalog }: Pick<ProjectToDeploy, 'project' | 'catalog'>,
): readonly CliDiagnostic[] {
  const built = { project, catalog, pkg }
  const names = namesIn(built)
  return deployLines(preparation, built, names).others.map((line) => ({
    severity: line.tier === 'notice' ? 'info' : 'warning',
    message: `${line.place.subject.packageId}: ${deployLineText(line, names, 'package')}`,
    ...rowsOf(line),
  }))
}

/** For programs: all rows, of which the text names the first. */
export const rowsOf = ({ rows }: DeployLine): Pick<CliDiagnostic, 'rows'> =>
  rows.length === 0 ? {} : { rows: rows.map(({ id }) => id) }

/** Which templates do not go to the stacks of their names. Only whoever sends them can tell whether they do. */
export function stackNameNotes({ project, catalog }: ProjectToDeploy): readonly CliDiagnostic[] {
  const wording = errorWordingIn({ translations: translateEnglish, names: namesIn({ project, catalog }) })
  return ownFaultsOf({ project, load: [] }).flatMap((fault) =>
    fault.kind === 'stackName' ? [{ severity: 'warning', message: ownFaultLine(fault, wording) }] : [],
  )
}
