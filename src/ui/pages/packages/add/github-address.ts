import { validRange } from 'semver'
import { type GitHubPackageSource, PackageSource } from '#core/model/package-sources/package-source.ts'
import { GITHUB_WEB_ORIGIN } from '#core/model/package-sources/remote-package-locator.ts'
import { Result } from '#core/values/result.ts'

/** What the form asks for. */
export type GitHubFields = {
  /** "owner/repository" */
  readonly repository: string
  readonly folder: string
  /** A tag, a commit or another branch than the usual one; else empty. */
  readonly version: string
}

/** Spreads the address of a page over the fields; anything else stays. */
export function withAddressTakenApart(fields: GitHubFields): GitHubFields {
  const address = readGitHubAddress(fields.repository)
  if (address === undefined) return fields
  const { repository, folder, version } = address
  return { repository, folder: folder || fields.folder, version: version || fields.version }
}

/** Undefined for anything else. A branch with a slash in its name cannot be told from folders. */
function readGitHubAddress(text: string): GitHubFields | undefined {
  const address = text.trim().replace(/^(?=github\.com\/)/i, 'https://')
  if (!URL.canParse(address)) return undefined
  const { origin, pathname } = new URL(address)
  if (origin !== GITHUB_WEB_ORIGIN) return undefined
  const [owner, repo, view, named = '', ...folders] = pathname.split('/').filter(Boolean).map(decoded)
  if (owner === undefined || repo === undefined) return undefined
  const repository = `${owner}/${repo.replace(/\.git$/, '')}`
  const version = /^(?:main|master)$/.test(named) ? '' : named
  switch (view) {
    case 'commit':
      return { repository, folder: '', version }
    case 'tree':
      return { repository, folder: folders.join('/'), version }
    case 'blob':
      return { repository, folder: folders.slice(0, -1).join('/'), version }
    case 'releases':
      return { repository, folder: '', version: named === 'tag' ? folders.join('/') : '' }
    default:
      return { repository, folder: '', version: '' }
  }
}

function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}

/** "owner/repository" */
export function readGitHubRepository(text: string): GitHubPackageSource | undefined {
  const [owner = '', repo = '', ...others] = text.trim().split('/')
  return others.length === 0 ? Result.valueOrUndefined(PackageSource.github(owner, repo)) : undefined
}

type GitHubVersion = { readonly versionRange?: string; readonly commitSha?: string }

/** A commit with all its characters, a range of versions, or nothing for the newest one. */
export function readGitHubVersion(typed: string): GitHubVersion | undefined {
  const text = typed.trim()
  if (text === '') return {}
  if (/^[0-9a-f]{40}$/i.test(text)) return { commitSha: text }
  return validRange(text) === null ? undefined : { versionRange: text }
}
