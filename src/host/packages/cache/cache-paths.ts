/*
 * Works out which folder under the cache root belongs to a remote artifact, and creates folders
 * there without letting a link lead out. Naming returns a Result, so a refused name, version or
 * SHA reaches the caller as a message, whereas creation works on the disk and throws. The naming
 * functions return a path joined to the root, while ensureCacheDirectory expects one relative to
 * it.
 */
import { lstatSync, mkdirSync, realpathSync } from 'node:fs'
import { join, relative, resolve, sep } from 'node:path'
import { valid } from 'semver'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { errorCode } from '#host/files/error-code.ts'
import { isInside } from '#host/files/guarded-file.ts'
import { isCommitSha } from '#host/packages/remote/github-repository.ts'
import type { RemoteArtifact } from '#host/packages/remote/remote-artifact.ts'

export const cacheRootIn = (appDataFolder: string): string => join(appDataFolder, 'packages')

/** The folder of the artifact in the cache, or a message that says which part of it can name none. */
export function cacheEntryPath(cacheRoot: string, artifact: RemoteArtifact): Result<string, string> {
  switch (artifact.sourceKind) {
    case 'npm': {
      const { packageName, version } = artifact
      const source = PackageSource.npm(packageName)
      // A name that PackageSource.npm accepts but gives back altered is refused too, so the folder
      // carries exactly the text that was checked.
      if (source.kind === 'failure' || source.value.packageName !== packageName) {
        return Result.failure(`Invalid package name: ${packageName}`)
      }
      if (!isVersion(version)) return invalidVersion(version)
      return Result.success(join(cacheRoot, 'npm', ...packageName.split('/'), version))
    }
    case 'github':
      return remoteCachePathFor(cacheRoot, artifact)
    default:
      return assertNever(artifact)
  }
}

type GitHubRelease = {
  readonly owner: string
  readonly repo: string
  readonly version: string
  readonly commitSha?: string
}

export function remoteCachePathFor(
  cacheRoot: string,
  { owner, repo, version, commitSha }: GitHubRelease,
): Result<string, string> {
  const source = PackageSource.github(owner, repo)
  // Only an error on the owner field is blamed on the owner; other failures fall through to the
  // repository message.
  const isOwnerRefused = source.kind === 'failure' && 'field' in source.error && source.error.field === 'gitHubOwner'
  if (isOwnerRefused || owner !== owner.trim()) return Result.failure(`Invalid GitHub owner: ${owner}`)
  if (source.kind === 'failure' || repo !== repo.trim()) return Result.failure(`Invalid GitHub repository: ${repo}`)
  if (!isVersion(version)) return invalidVersion(version)
  // The folder of a version is the parent of the folders of its commits.
  if (commitSha === undefined) return Result.success(join(cacheRoot, 'git', owner, repo, version))
  if (!isCommitSha(commitSha)) return Result.failure(`Invalid GitHub commit SHA: ${commitSha}`)
  return Result.success(join(cacheRoot, 'git', owner, repo, version, commitSha))
}

/**
 * valid gives the normalized version or null, so only the canonical spelling passes: "v1.2.0"
 * comes back as "1.2.0" and is refused.
 */
const isVersion = (version: string) => valid(version) === version

const invalidVersion = (version: string) => Result.failure(`Invalid package version: ${version}`)

/** Makes the folders one by one, so that a link on the way leads nowhere else; gives the canonical path of the last. */
export function ensureCacheDirectory(cacheRoot: string, relativePath: string): string {
  const root = realpathSync.native(cacheRoot)
  // resolve folds ".." and lets an absolute path replace the root, so the check comes after it and
  // before anything is created.
  const path = resolve(root, relativePath)
  if (!isInside(root, path)) throw new Error('Remote package cache path is outside its root')
  let folder = root
  for (const segment of relative(root, path).split(sep).filter(Boolean)) {
    folder = innerFolder(root, join(folder, segment))
  }
  return folder
}

function innerFolder(root: string, path: string): string {
  try {
    // An existing entry of whatever type raises EEXIST, which is accepted here because the checks
    // below decide on what the path really leads to.
    mkdirSync(path)
  } catch (error) {
    if (errorCode(error) !== 'EEXIST') throw error
  }
  const folder = realpathSync.native(path)
  if (!isInside(root, folder)) throw new Error('Remote package cache path resolves outside its root')
  if (!lstatSync(folder).isDirectory()) throw new Error('Remote package cache path is not a directory')
  return folder
}
