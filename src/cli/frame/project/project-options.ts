import { ALLOW_EXTERNAL_OPTION, readAllowedExternalRoots } from '#cli/frame/allowed-external-roots.ts'
import type { CliCommand, CliHost, CliOptionSpec, OptionSection, ParsedOptions } from '#cli/frame/cli-command.ts'
import { CliFailure, type CliOutcome } from '#cli/frame/cli-result.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { ProjectLoadRequest } from './load-project.ts'

/** The first package of a new project, and the one that takes dependencies, unless another is named. */
export const DEFAULT_PACKAGE_ID = 'game'

export const PROJECT_OPTION_SPEC = {
  valued: ['dir', 'catalogs'],
  repeated: [ALLOW_EXTERNAL_OPTION],
} satisfies CliOptionSpec

export const PROJECT_OPTIONS: OptionSection = {
  title: 'Options of every command that opens a project',
  lines: [
    '--dir <path>               the project directory, which holds project.json',
    '--catalogs <path>          other service catalogs than those that ship with the program',
    `--${ALLOW_EXTERNAL_OPTION} <path>    a directory outside the project that its links may lead to; repeatable`,
  ],
}

export type ProjectCommandInput = {
  readonly parsed: ParsedOptions
  readonly allowedExternalRoots: readonly string[]
  readonly host: CliHost
  /** Fires when the command is interrupted. */
  readonly signal: AbortSignal
}

type ProjectCommand = {
  readonly valued?: readonly string[]
  readonly boolean?: readonly string[]
  readonly help: readonly string[]
  readonly run: (input: ProjectCommandInput) => Promise<CliOutcome>
}

/** A command that opens a project. */
export const projectCommand = ({ valued = [], boolean = [], help, run }: ProjectCommand): CliCommand => ({
  spec: { ...PROJECT_OPTION_SPEC, valued: [...valued, ...PROJECT_OPTION_SPEC.valued], boolean },
  help,
  sharedOptions: [PROJECT_OPTIONS],
  async run(parsed, host) {
    const external = await readAllowedExternalRoots(parsed)
    if (external.kind === 'failure') return external
    const { roots: allowedExternalRoots, notes } = external.value
    const outcome = await host.interruptible((signal) => run({ parsed, allowedExternalRoots, host, signal }))
    return Result.map(outcome, (result) => ({ ...result, diagnostics: [...notes, ...result.diagnostics] }))
  },
})

/** Which project to open. */
export function readProjectLoadRequest(
  { options }: Pick<ParsedOptions, 'options'>,
  allowedExternalRoots: readonly string[],
  { defaultCatalogsDir }: Pick<CliHost, 'defaultCatalogsDir'>,
): Result<ProjectLoadRequest, CliFailure> {
  const projectDir = options.get('dir')
  if (!projectDir) {
    const message = 'A project directory is required: pass --dir with the directory that holds project.json'
    return Result.failure(CliFailure.usage('CLI_PROJECT_DIR_REQUIRED', message))
  }
  // An option that was given empty, as by an unset variable of a script, must not mean another catalog.
  const catalogsDir = options.get('catalogs') ?? defaultCatalogsDir
  if (catalogsDir === '') {
    return Result.failure(CliFailure.usage('CLI_OPTION_REQUIRED', '--catalogs names no directory', 'catalogs'))
  }
  return Result.success({ projectDir, catalogsDir, allowedExternalRoots })
}

export const readPackageId = (option: string, value: string): Result<PackageId, CliFailure> =>
  Result.mapError(PackageId.create(value), () => {
    const message =
      `${JSON.stringify(value)} is not a package id: pass --${option} with letters (A to Z), digits and the ` +
      'characters _ . @ + - only'
    return CliFailure.usage('CLI_PACKAGE_ID_INVALID', message)
  })
