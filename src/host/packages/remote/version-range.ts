import { maxSatisfying, rsort, validRange } from 'semver'
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import { type Failure, Result } from '#core/values/result.ts'
import { invalidInput, registryFailure } from './upstream-request.ts'

/** The range, unless it asks for no version in particular: manifests write "*" where none was given. */
export const statedRange = (range: string | undefined): string | undefined =>
  range === undefined || ['', '*'].includes(range.trim()) ? undefined : range

/** The refusal of a text that is no range. */
export function invalidRange(range: string): Failure<RegistryFailure> | undefined {
  if (validRange(range) !== null) return undefined
  return invalidInput('versionRange', range, `Invalid version range: ${range}`)
}

type PublishedVersions = {
  readonly registry: 'npm' | 'github'
  readonly name: string
  readonly versions: readonly string[]
  /** What lacks a version, as in "No tag of …". */
  readonly description: string
}

/** The highest version that satisfies the range. */
export function newestSatisfying(published: PublishedVersions, range: string): Result<string, RegistryFailure> {
  const { registry, name, versions, description } = published
  const newest = maxSatisfying(versions, range)
  if (newest !== null) return Result.success(newest)
  const [latestVersion] = rsort([...versions])
  return registryFailure(`No ${description} satisfies "${range}"`, {
    kind: 'noVersionSatisfies',
    registry,
    name,
    range,
    publishedCount: versions.length,
    ...(latestVersion !== undefined && { latestVersion }),
  })
}
