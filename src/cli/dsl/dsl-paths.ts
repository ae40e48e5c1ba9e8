import { join, resolve } from 'node:path'
import type { ParsedOptions } from '#cli/frame/cli-command.ts'
import { CliFailure } from '#cli/frame/cli-result.ts'
import { Result } from '#core/values/result.ts'
import { isInsidePackages } from '#host/files/inside-packages.ts'
import { DSL_ENTRY, DSL_FOLDER } from './package-scaffold.ts'

type PathOption = 'entry' | 'ledger' | 'out'

/** The path of an option, or its default. Nothing of a script may lie among the packages: the next save deletes it. */
export async function readDslPath(
  { options }: Pick<ParsedOptions, 'options'>,
  option: PathOption,
  defaultPath: string,
  projectDir: string,
): Promise<Result<string, CliFailure>> {
  const given = options.get(option)
  if (given === '') {
    return Result.failure(CliFailure.usage('CLI_OPTION_REQUIRED', `--${option} names no path`, option))
  }
  const path = given === undefined ? defaultPath : resolve(given)
  if (!(await isInsidePackages(path, projectDir))) return Result.success(path)
  const message =
    `${path} lies among the packages of the project, where the next save would delete it. Keep scripts and what belongs ` +
    `to them in ${join(projectDir, DSL_FOLDER)}, and pass --${option} with a path there`
  return Result.failure(CliFailure.usage('CLI_DSL_INSIDE_PACKAGES', message, option))
}

export const defaultEntryOf = (projectDir: string): string => resolve(projectDir, DSL_FOLDER, DSL_ENTRY)

/** The ledger stands beside its script. */
export const defaultLedgerOf = (entryPath: string): string => `${entryPath.replace(/\.ts$/, '')}.ids.json`

export const defaultSurfacesOf = (projectDir: string): string => resolve(projectDir, DSL_FOLDER, 'surfaces')
