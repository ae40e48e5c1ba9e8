import { CliFailure } from '#cli/frame/cli-result.ts'
import { DeployStackName } from '#core/model/package-sources/stack-name.ts'
import { Result } from '#core/values/result.ts'

export const DEFAULT_TIMEOUT_SECONDS = 600

/** A week. A timer that is set for more than 24 days fires at once. */
const MAX_TIMEOUT_SECONDS = 7 * 24 * 60 * 60

/** A stack is named as the window names it: white space becomes hyphens. */
export function readStackName(option: string | undefined): Result<string, CliFailure> {
  if (option === undefined) {
    return Result.failure(CliFailure.usage('CLI_OPTION_REQUIRED', 'No stack is given: pass --stack', 'stack'))
  }
  const name = DeployStackName.normalize(option)
  if (DeployStackName.errorOf(name) === undefined) return Result.success(name)
  const message =
    `${JSON.stringify(option)} is not a stack name: pass --stack with at most 128 letters (A to Z), digits, hyphens ` +
    'and underscores'
  return Result.failure(CliFailure.usage('CLI_STACK_NAME_INVALID', message))
}

/** What cannot be undone is done to the stack that was named, not to one whose name is like it. */
export function readExactStackName(option: string | undefined): Result<string, CliFailure> {
  const name = readStackName(option)
  if (name.kind === 'failure' || name.value === option) return name
  const message = `No stack is named ${JSON.stringify(option)}. If ${name.value} is meant, pass --stack ${name.value}`
  return Result.failure(CliFailure.usage('CLI_STACK_NAME_INVALID', message))
}

/** Milliseconds of an option in seconds. */
export function readTimeout(option: string | undefined): Result<number, CliFailure> {
  const seconds = option === undefined ? DEFAULT_TIMEOUT_SECONDS : /^\d+$/.test(option) ? Number(option) : 0
  if (seconds >= 1 && seconds <= MAX_TIMEOUT_SECONDS) return Result.success(seconds * 1000)
  const message = `--timeout takes whole seconds from 1 to ${MAX_TIMEOUT_SECONDS}`
  return Result.failure(CliFailure.usage('CLI_TIMEOUT_INVALID', message))
}
