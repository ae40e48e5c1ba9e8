/*
 * Turns the parsed options of a package add command line into one request, or into the first
 * failure met. The checks run in a fixed order: the package source, then --pin-only, then the
 * target package, and last the options that say which project to load. Failures travel as results,
 * so the caller gets either a complete request or one message to print. The default for
 * --target-package is applied here too, in a helper that package remove shares.
 */
import type { CliHost, ParsedOptions } from '#cli/frame/cli-command.ts'
import { CliFailure } from '#cli/frame/cli-result.ts'
import type { ProjectLoadRequest } from '#cli/frame/project/load-project.ts'
import { DEFAULT_PACKAGE_ID, readPackageId, readProjectLoadRequest } from '#cli/frame/project/project-options.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { gitHubLocator, type RemotePackageLocator } from '#core/model/package-sources/remote-package-locator.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

export type PackageAddRequest = ProjectLoadRequest & {
  readonly host: CliHost
  readonly source: RemotePackageLocator
  readonly versionRange?: string
  /** Declares the dependency. */
  readonly targetPackageId: PackageId
  /** Fetches the named package alone. */
  readonly pinOnly: boolean
}

export function parsePackageAddOptions(
  parsed: Pick<ParsedOptions, 'options' | 'flags'>,
  allowedExternalRoots: readonly string[],
  host: CliHost,
): Result<PackageAddRequest, CliFailure> {
  const { options, flags } = parsed
  const source = readSource(options)
  if (source.kind === 'failure') return source
  const pinOnly = flags.has('pin-only')
  // Checked after the source, so a malformed --commit is reported before a missing one. Without a
  // commit there is nothing to pin.
  if (pinOnly && !options.has('commit')) {
    const message =
      '--pin-only pins the commit --commit names; pass it with --commit, or drop --pin-only to install with the ' +
      'dependencies'
    return Result.failure(CliFailure.usage('CLI_PIN_ONLY_REQUIRES_COMMIT', message))
  }
  const target = readTargetPackageId(options)
  if (target.kind === 'failure') return target
  const versionRange = options.get('version-range')
  // The load request is spread first and the add fields go over it. versionRange is left out
  // entirely when the option is absent, so the request never carries the key with an undefined
  // value.
  return Result.map(readProjectLoadRequest(parsed, allowedExternalRoots, host), (request) => ({
    ...request,
    host,
    source: source.value,
    ...(versionRange !== undefined && { versionRange }),
    targetPackageId: target.value,
    pinOnly,
  }))
}

export const readTargetPackageId = (options: ParsedOptions['options']): Result<PackageId, CliFailure> =>
  readPackageId('target-package', options.get('target-package') ?? DEFAULT_PACKAGE_ID)

function readSource(options: ParsedOptions['options']): Result<RemotePackageLocator, CliFailure> {
  const [github, npm, commit] = ['github', 'npm', 'commit'].map((name) => options.get(name))
  // Both sides are equal when both options are given or neither is, so this one comparison refuses
  // both cases.
  if ((github === undefined) === (npm === undefined)) {
    return Result.failure(CliFailure.usage('CLI_SOURCE_REQUIRED', 'Pass exactly one of --github or --npm'))
  }
  // The check above guarantees that npm is set when github is not; the empty string only satisfies
  // the type checker.
  const source = github === undefined ? readNpmSource(npm ?? '') : readGitHubSource(github)
  // Past this line a commit was given and the source is valid, so what remains concerns the commit
  // alone.
  if (source.kind === 'failure' || commit === undefined) return source
  if (source.value.kind !== 'github') {
    const message = '--commit names a commit on GitHub; pass it with --github, or choose a release with --version-range'
    return Result.failure(CliFailure.usage('CLI_COMMIT_INVALID', message))
  }
  // Full length is required: an abbreviated commit, a branch or a tag is refused, while capital A
  // to F pass.
  if (!/^[0-9a-f]{40}$/i.test(commit)) {
    const message = `${JSON.stringify(commit)} is not a commit: pass --commit with its 40 digits and letters from a to f`
    return Result.failure(CliFailure.usage('CLI_COMMIT_INVALID', message))
  }
  return Result.success(gitHubLocator({ ...source.value, commitSha: commit }))
}

const readNpmSource = (name: string): Result<RemotePackageLocator, CliFailure> =>
  Result.mapError(PackageSource.npm(name), () => {
    const message = `${JSON.stringify(name)} is not the name of a package: pass --npm with a name such as @studio/items`
    return CliFailure.usage('CLI_SOURCE_INVALID', message)
  })

function readGitHubSource(place: string): Result<RemotePackageLocator, CliFailure> {
  // "acme/features/quests" gives owner "acme", repo "features" and folders ["quests"]. With "acme"
  // alone the repo is empty and left for PackageSource.github to judge. A trailing slash adds an
  // empty folder name, which the check below refuses.
  const [owner = '', repo = '', ...folders] = place.split('/')
  const source = PackageSource.github(owner, repo)
  // Neither empty names nor "." and "..".
  const isPlace = source.kind === 'success' && folders.every((name) => !/^\.{0,2}$/.test(name.trim()))
  if (!isPlace) {
    const message =
      `${JSON.stringify(place)} is not a place on GitHub: pass --github with <owner>/<repo> or ` +
      '<owner>/<repo>/<subdirectory>'
    return Result.failure(CliFailure.usage('CLI_SOURCE_INVALID', message))
  }
  // Without folders the join gives an empty string, which becomes undefined, so the repository
  // root has a single representation.
  return Result.success(gitHubLocator({ ...source.value, subdirectory: folders.join('/') || undefined }))
}
