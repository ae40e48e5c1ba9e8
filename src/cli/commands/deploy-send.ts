/**
 * How a stack is sent. The template comes from a file or is built from a package, and only then anything connects
 * (`cli/frame/connection`). The stack is updated or created (`host/backend/stack-upsert.ts`) and watched
 * (`core/deploy/sending`, which takes clock and timer as arguments, because the window runs it too).
 */

import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { relative } from 'node:path'
import type { CliHost, ParsedOptions } from '#cli/frame/cli-command.ts'
import { type CliDiagnostic, CliFailure, type CliOutcome } from '#cli/frame/cli-result.ts'
import { backendCommandFailure } from '#cli/frame/connection/backend-command-failure.ts'
import type { ConnectionOptions } from '#cli/frame/connection/connection-options.ts'
import { withDeployConnection } from '#cli/frame/connection/with-deploy-connection.ts'
import { fileErrorRemedy } from '#cli/frame/file-error-remedy.ts'
import { readPackageId } from '#cli/frame/project/project-options.ts'
import { writeDiagnostics } from '#cli/frame/report-result.ts'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import { DEFAULT_STACK_NAME, DeployStackName, type StackNameRefusal } from '#core/model/package-sources/stack-name.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { isDeployTemplate } from '#host/backend/sessions/template-resources.ts'
import { upsertStack } from '#host/backend/stack-upsert.ts'
import { errorCode } from '#host/files/error-code.ts'
import { templateBuildRefusal } from './deploy-refusal.ts'
import { loadProjectToDeploy, type ProjectToDeploy, templateNotes, templateRefusalOf } from './package-template.ts'
import { compareWithStack, type SentByName } from './stack-comparison.ts'
import { readStackName, readTimeout } from './stack-options.ts'
import { awaitDeployedStack, cancelledSending, type ProgressReporter } from './stack-waits.ts'

/** A file, or a package of the project that the other options name. */
type TemplateSource =
  | { readonly kind: 'file'; readonly path: string; readonly stackName: string }
  | { readonly kind: 'package'; readonly packageId: PackageId; readonly stackName: string | undefined }

/**
 * What is known before anything connects. A missing yaml is still a success: the command then ends
 * with the action notSent.
 */
type TemplateRead = {
  readonly stackName: string
  /** Nothing when the package has no resources. */
  readonly yaml: string | undefined
  /** Where it came from, for messages. */
  readonly origin: string
  readonly diagnostics: readonly CliDiagnostic[]
  /** Absent for files, and where the command line names the stack. */
  readonly sentByName?: SentByName
}

/**
 * The report is optional and is only handed on to the wait for the stack.
 */
type TemplateSending = {
  readonly parsed: Pick<ParsedOptions, 'options' | 'repeatedOptions'>
  readonly connectionOptions: ConnectionOptions
  readonly host: CliHost
  readonly report?: ProgressReporter
}

/** Sends a template as a stack and waits until the stack has settled. */
export async function deploySendCommand({
  parsed,
  connectionOptions,
  host,
  report,
}: TemplateSending): Promise<CliOutcome> {
  // The options are judged before a file is read or a project loaded, so that a wrong timeout is
  // told without that work.
  const source = readTemplateSource(parsed)
  if (source.kind === 'failure') return source
  const timeout = readTimeout(parsed.options.get('timeout'))
  if (timeout.kind === 'failure') return timeout
  const maxDurationMs = timeout.value
  const template = await readTemplateForSend(source.value, parsed, host)
  if (template.kind === 'failure') return template
  const { stackName, yaml, origin, diagnostics, sentByName } = template.value
  // Ends before the connection is made. Nothing has been written to the console yet, so the
  // diagnostics go out with the result and without the mark that they are written.
  if (yaml === undefined) return Result.success({ data: { stackName, action: 'notSent' }, lines: [], diagnostics })

  // Whoever reads them may still stop the command.
  writeDiagnostics(diagnostics, console.error)
  // A copy, because the list of the template is readonly and the losses found during the
  // connection are added to this one.
  const told = [...diagnostics]
  const outcome = await withDeployConnection(connectionOptions, host, async ({ client }, signal) => {
    // For a file, or a stack named with --stack, sentByName is absent. Then nothing is compared,
    // compared is undefined and there are no losses to tell.
    const compared = sentByName && (await compareWithStack(client, sentByName))
    if (compared?.refusal !== undefined) return Result.failure(compared.refusal)
    // Catches a stop that came during the comparison. It has to stand before the race: once()
    // waits for an abort still to come and would not settle for a signal that is already aborted.
    // No await lies between this check and the race, so no abort slips through there.
    if (signal.aborted) return Result.failure(cancelledSending(stackName))
    const losses = compared?.losses ?? []
    writeDiagnostics(losses, console.error)
    told.push(...losses)
    console.error(`Sending ${origin} to stack ${stackName}`)
    // An abort gives null, which sets it apart from each result of the upsert. The race ends only
    // the waiting: upsertStack is not given the signal.
    const sent = await Promise.race([upsertStack(client, stackName, yaml), once(signal, 'abort').then(() => null)])
    if (sent === null) return Result.failure(cancelledSending(stackName))
    if (!sent.success) {
      return Result.failure(backendCommandFailure(sent.error, { kind: 'sendingTemplate', stackName }))
    }
    const { action } = sent.data
    // The same signal also reaches this wait, together with the time limit. Result.map leaves a
    // failure of the wait as it is and shapes only a settled status into the outcome.
    const settled = await awaitDeployedStack({ client, stackName, maxDurationMs, signal, report }, yaml)
    return Result.map(settled, (status) => ({
      data: { stackName, action, status },
      lines: [`${stackName}: ${status}`],
    }))
  })
  // Read after the connection has ended, so told includes the losses. Success and failure both get
  // the list and the mark that it is written, even when the connection fails before the callback
  // runs, since the diagnostics of the template were written before it.
  const written = { diagnostics: told, areDiagnosticsWritten: true }
  return Result.mapError(
    Result.map(outcome, (result) => ({ ...result, ...written })),
    (failure) => ({ ...failure, ...written }),
  )
}

/**
 * Exactly one of --template and --package must have a value. An empty value counts as not given:
 * an empty --template beside --package core reads the package.
 */
function readTemplateSource({ options }: Pick<ParsedOptions, 'options'>): Result<TemplateSource, CliFailure> {
  const path = options.get('template')
  const packageOption = options.get('package')
  if (path && packageOption) {
    const message = 'Two templates are given: pass either --template or --package'
    return Result.failure(CliFailure.usage('CLI_OPTION_CONFLICT', message))
  }
  if (path) {
    // A file tells no package to take a name from, so --stack is the only source of the stack name
    // here.
    return Result.map(readStackName(options.get('stack')), (stackName) => ({ kind: 'file', path, stackName }))
  }
  if (!packageOption) {
    const message =
      'No template is given: pass --template with a template file, or --package with a package of the project in --dir'
    return Result.failure(CliFailure.usage('CLI_OPTION_REQUIRED', message, 'template'))
  }
  const packageId = readPackageId('package', packageOption)
  if (packageId.kind === 'failure') return packageId
  const stackOption = options.get('stack')
  // A missing --stack is no fault here, because the name can be taken from the package once the
  // project is loaded. An empty --stack is not undefined and so is still judged by readStackName.
  const stackName = stackOption === undefined ? Result.success(undefined) : readStackName(stackOption)
  return Result.map(stackName, (name) => ({ kind: 'package', packageId: packageId.value, stackName: name }))
}

/**
 * Only the package source loads the project. A file is sent without one, and so without notes on
 * the project and without a comparison by name.
 */
export async function readTemplateForSend(
  source: TemplateSource,
  parsed: Pick<ParsedOptions, 'options' | 'repeatedOptions'>,
  host: CliHost,
): Promise<Result<TemplateRead, CliFailure>> {
  if (source.kind === 'file') return readTemplateFile(source)
  const loaded = await loadProjectToDeploy(parsed, host)
  if (loaded.kind === 'failure') return loaded
  const { project } = loaded.value
  const pkg = project.getPackage(source.packageId)
  if (pkg === undefined) {
    const ids = project.packages.toArray().map(({ id }) => id)
    const message = `The project has no package ${source.packageId}. Pass --package with one of these: ${ids.join(', ')}`
    return Result.failure(CliFailure.usage('CLI_PACKAGE_NOT_FOUND', message, ids))
  }
  // The refusal of the name is carried along instead of returned, because only
  // buildPackageTemplate finds out whether the package has resources, and without them the name
  // does not matter.
  const stack = {
    stackName: source.stackName ?? DeployStackName.normalize(pkg.name),
    isNamed: source.stackName !== undefined,
    refusal: refuseStackName(pkg, project, source.stackName),
  }
  return buildPackageTemplate(pkg, stack, loaded.value)
}

/** A package is sent to the stack of its name. Whoever gives another one knows which other packages are sent there. */
function refuseStackName(pkg: Package, project: Project, given: string | undefined): CliFailure | undefined {
  const candidateOf = ({ id, name }: Package) => ({ packageId: id, packageName: name, stackName: name })
  // With a name from --stack this list stays empty, so no other package is held against it. The
  // name itself is still judged.
  const others = given === undefined ? project.packages.toArray().filter((other) => other !== pkg) : []
  // The given name replaces only the stack name; the package keeps its own name in the candidate.
  const sent = { ...candidateOf(pkg), ...(given !== undefined && { stackName: given }) }
  const [refusal] = DeployStackName.refusalsOf([sent], others.map(candidateOf))
  return refusal && stackNameFailure(refusal, project)
}

/**
 * Each kind is a usage failure, since another name passed with --stack is the way out of all of
 * them.
 */
function stackNameFailure({ packageId, stackName, problem }: StackNameRefusal, project: Project): CliFailure {
  switch (problem.kind) {
    // JSON.stringify puts the name in quotes, so that an empty name or spaces at its ends can be
    // seen.
    case 'invalid': {
      const message =
        `No stack can have the name of ${packageId}, ${JSON.stringify(stackName)}: pass --stack with at most 128 ` +
        'letters (A to Z), digits, hyphens and underscores'
      return CliFailure.usage('CLI_STACK_NAME_INVALID', message)
    }
    case 'reserved': {
      const message =
        `The stack ${DEFAULT_STACK_NAME} holds the client ID and secret the game signs in with, which the template ` +
        'of a package would delete. Pass --stack with another name'
      return CliFailure.usage('CLI_DEPLOY_DEFAULT_STACK', message)
    }
    case 'shared': {
      // The ids are picked out of the project by this set, so each is named once and in the order
      // of the project. If b is refused for sharing with a, and the project lists a before b, the
      // message says a, b.
      const sharing = new Set([packageId, ...problem.packages.map((other) => other.packageId)])
      const ids = project.packages.toArray().flatMap(({ id }) => (sharing.has(id) ? [id] : []))
      const message =
        `The packages ${ids.join(', ')} share the stack name ${DeployStackName.normalize(stackName)}, and each would ` +
        'delete the resources of the others there. Pass --stack with a name that only this package is sent to'
      return CliFailure.usage('CLI_STACK_NAME_SHARED', message, ids)
    }
    default:
      return assertNever(problem)
  }
}

/**
 * Joins the name with the verdict on it. A refusal does not end the command by itself: a package
 * without resources still succeeds with one.
 */
type JudgedStack = {
  readonly stackName: string
  /** By the command line, not by the package. */
  readonly isNamed: boolean
  /** Why no template may be sent there. */
  readonly refusal: CliFailure | undefined
}

/** Built before anything connects, and where Ctrl+C ends the process. */
function buildPackageTemplate(
  pkg: Package,
  { stackName, isNamed, refusal: stackRefusal }: JudgedStack,
  deployed: ProjectToDeploy,
): Result<TemplateRead, CliFailure> {
  const { project, catalog } = deployed
  const { sendPreparation: preparation } = prepareDeployTemplatePreview({ project, catalog, pkg })
  // Comes before the refusals of the template, so a wrong stack name is told first. A package
  // without resources passes, as nothing is sent to the refused stack.
  if (stackRefusal !== undefined && preparation.kind !== 'noResources') return Result.failure(stackRefusal)
  const refusal = templateRefusalOf(pkg, preparation, deployed)
  // The second argument replaces the default wording, which speaks of templates that are written
  // to files.
  if (refusal !== undefined) return Result.failure(templateBuildRefusal([refusal], 'nothing was sent'))
  // Relies on templateRefusalOf to refuse each other kind. The test also narrows the type, so that
  // the template can be read below.
  if (preparation.kind !== 'ready' && preparation.kind !== 'noResources') {
    return invariantViolation('Invariant violation: a template that is not refused is built')
  }
  const { template } = preparation
  const diagnostics = [...deployed.diagnostics, ...templateNotes(pkg, preparation, deployed)]
  const origin = `package ${pkg.id}`
  if (preparation.kind === 'ready') {
    const { yaml, resourceCount } = template
    // Only a stack that takes its name from the package is compared with what it holds before the
    // sending. With --stack the field is left out, and deploySendCommand skips the comparison.
    const sentByName = isNamed ? undefined : { pkg, project, stackName, yaml, resourceCount }
    return Result.success({ stackName, yaml, origin, diagnostics, ...(sentByName && { sentByName }) })
  }
  // A stack that the package must not be sent to is not its own to delete.
  const removal = stackRefusal === undefined ? `; stack delete --stack ${stackName} removes it` : ''
  const message = `${pkg.id} has no resources, so that nothing was sent. A stack that it had stays as it is${removal}`
  return Result.success({
    stackName,
    yaml: undefined,
    origin,
    diagnostics: [...diagnostics, { severity: 'info', message }],
  })
}

/**
 * Reading, decoding and the check of the content share one try block. Bytes that cannot be decoded
 * therefore end as an unreadable file, while readable text that is no template returns its own
 * failure without a throw.
 */
async function readTemplateFile({
  path,
  stackName,
}: Extract<TemplateSource, { readonly kind: 'file' }>): Promise<Result<TemplateRead, CliFailure>> {
  try {
    // Bytes that are no UTF-8 would reach the backend as other letters.
    const yaml = new TextDecoder('utf-8', { fatal: true }).decode(await readFile(path))
    if (!isDeployTemplate(yaml)) return Result.failure(noTemplate(path))
    return Result.success({ stackName, yaml, origin: relative('', path) || path, diagnostics: [] })
  } catch (error) {
    // An error for which errorCode finds nothing still needs a word in the message and in the
    // detail of the failure.
    const code = errorCode(error) ?? 'unknown error'
    const message =
      code === 'ENOENT'
        ? `${path} does not exist (ENOENT): pass --template with the path of a template file, such as one deploy ` +
          'generate wrote into its --out directory'
        : `${path} could not be read (${code}). ${fileErrorRemedy(code)}`
    return Result.failure(CliFailure.usage('CLI_TEMPLATE_UNREADABLE', message, code))
  }
}

/** An empty or cut-off file would delete all that the stack has. */
const noTemplate = (path: string): CliFailure =>
  CliFailure.usage(
    'CLI_TEMPLATE_INVALID',
    `${path} is no whole deploy template: it is not valid YAML, or has no mapping "Resources". Nothing was sent. Pass ` +
      '--template with a file that deploy generate wrote, or write this one again',
    path,
  )
