import { readAllowedExternalRoots } from '#cli/frame/allowed-external-roots.ts'
import type { CliHost, ParsedOptions } from '#cli/frame/cli-command.ts'
import type { CliDiagnostic, CliFailure } from '#cli/frame/cli-result.ts'
import { loadProjectForCommand } from '#cli/frame/project/load-project.ts'
import { readProjectLoadRequest } from '#cli/frame/project/project-options.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { masterDataRootBuild } from '#core/deploy/build/master-data-root-build.ts'
import type { UnplacedReason, UnplacedRow } from '#core/deploy/expansion/unplaced-rows/unplaced-rows.ts'
import { refusedTransformsOf } from '#core/deploy/template/preparation/run-transforms.ts'
import type { DeployTemplatePreparation, SendBlocker } from '#core/deploy/template/preparation/template-preparation.ts'
import type { DeployTemplate } from '#core/deploy/template/template-yaml.ts'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { rowIdLine } from '#core/messages/rows/row-ids.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { isCompilationSourceErrorBlocking } from '#core/transforms/transform-checks/transform-compilation.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { deployWarningLines, type TemplateRefusal } from './deploy-refusal.ts'
import { applicationErrorText } from './deploy-texts/build-error-texts.ts'
import { findingLines, modelText } from './deploy-texts/shown-text.ts'
import { transformLines } from './deploy-texts/transform-texts.ts'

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

/** Why the package must not be sent; nothing when it may, or has nothing to send. */
export function templateRefusalOf(
  pkg: Package,
  preparation: DeployTemplatePreparation,
  deployed: Pick<ProjectToDeploy, 'project' | 'catalog'>,
): TemplateRefusal | undefined {
  const { id: packageId } = pkg
  switch (preparation.kind) {
    case 'ready':
    case 'noResources':
      return undefined
    case 'blocked':
      return { packageId, reasons: blockerLines(pkg, preparation.blocker, deployed.project) }
    case 'generationFailed':
      return { packageId, ...generationRefusal(pkg, preparation.error, deployed) }
    default:
      return assertNever(preparation)
  }
}

function blockerLines(
  { id, masterDataResources: resources }: Package,
  blocker: SendBlocker,
  { structure }: Project,
): readonly string[] {
  switch (blocker.kind) {
    case 'identity':
      return blocker.diagnostics.map((found) =>
        rowIdLine(
          found,
          findingNamesOf({ structure, t: translateFindings, reader: 'commands' }),
          found.anchor.packageId === id ? 'package' : 'project',
        ),
      )
    case 'incompleteTemplate':
      return deployWarningLines(blocker.blockingWarnings, { blocking: true, resources })
    default:
      return assertNever(blocker)
  }
}

function generationRefusal(
  pkg: Package,
  error: ApplicationError,
  deployed: Pick<ProjectToDeploy, 'project' | 'catalog'>,
): Omit<TemplateRefusal, 'packageId'> {
  if (error.kind !== 'invalidActionTransforms') return { reasons: [applicationErrorText(error)] }
  const sources = refusedTransformsOf({ ...deployed, pkg })
  return {
    reasons: sources.flatMap(transformLines),
    actionTransformRefusalCode: sources.some(isCompilationSourceErrorBlocking)
      ? 'CLI_ACTION_TRANSFORM_INVALID'
      : 'CLI_ACTION_TRANSFORM_INCOMPLETE',
  }
}

/** What the template of a package leaves out on purpose, or doubts. */
export function templateNotes(
  pkg: Package,
  { warnings }: Pick<DeployTemplate, 'warnings'>,
  { project, catalog }: Pick<ProjectToDeploy, 'project' | 'catalog'>,
): readonly CliDiagnostic[] {
  const note = (severity: CliDiagnostic['severity']) => (text: string) => ({ severity, message: `${pkg.id}: ${text}` })
  const unsent = pkg.masterDataResources.toArray().flatMap(({ id: rootResourceId, parent }) => {
    if (parent.kind !== 'root') return []
    const build = masterDataRootBuild({ pkg, project, catalog, rootResourceId })
    return build.kind === 'success' && build.value.kind === 'traced' ? build.value.trace.unplaced : []
  })
  return [
    ...deployWarningLines(warnings, { blocking: false, resources: pkg.masterDataResources }).map(note('warning')),
    ...unsentRowLines(pkg, unsent).map(note('info')),
  ]
}

const UNSENT_REASONS: Readonly<Record<UnplacedReason<unknown>['kind'], string>> = {
  notSelected: 'no row above matches',
  noParent: 'no row above is sent',
  elementSkipped: 'the row above has no place for such rows',
  noAction: 'the transforms give no action',
  actionRefused: 'the actions cannot be sent',
  itemCountExceeded: 'the row above takes fewer',
}

function unsentRowLines(pkg: Package, rows: readonly UnplacedRow<unknown>[]): readonly string[] {
  const byReason = Map.groupBy(rows, ({ resourceId, reason }) => `${resourceId} ${reason.kind}`)
  return findingLines(
    [...byReason.values()].flatMap((group) => {
      const [first] = group
      const resource = first && pkg.masterDataResources.get(first.resourceId)
      if (first === undefined || resource === undefined) return []
      const count = group.length === 1 ? '1 row is not sent' : `${group.length} rows are not sent`
      const text = `${modelText(resource.location)} (${resource.id}): ${count}: ${UNSENT_REASONS[first.reason.kind]}`
      return [{ text, rows: group.map(({ instanceId }) => instanceId) }]
    }),
  )
}
