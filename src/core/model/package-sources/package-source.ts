import { RestoreError } from '#core/values/errors/restore-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { PackageError, type PackageSourceField } from './package-error.ts'

/** A package of an npm-style registry. */
export type NpmPackageSource = { readonly kind: 'npm'; readonly packageName: string }

export type GitHubPackageSource = { readonly kind: 'github'; readonly owner: string; readonly repo: string }

/** Another folder on this computer. */
export type LocalFilePackageSource = { readonly kind: 'localFile'; readonly path: string }

/** Where a package comes from. */
export type PackageSource =
  /** Lives in the project folder and is edited there. */
  | { readonly kind: 'project' }
  /** A feature package that ships with the application; the project folder keeps it read-only. */
  | { readonly kind: 'bundled' }
  | NpmPackageSource
  | GitHubPackageSource
  | LocalFilePackageSource

type SourceKind = PackageSource['kind']

const FIELDS: Readonly<Record<SourceKind, readonly string[]>> = {
  project: [],
  bundled: [],
  npm: ['packageName'],
  github: ['owner', 'repo'],
  localFile: ['path'],
}

const PROJECT = { kind: 'project' } as const
const BUNDLED = { kind: 'bundled' } as const

/** New registry names are lower case; a scope stands in front with "@" and one slash. */
const NPM_PACKAGE_NAME = /^(?!.*\.\.)(?=.{1,214}$)(?:@[a-z0-9~-][a-z0-9._~-]*\/)?[a-z0-9~-][a-z0-9._~-]*$/
/** Managed accounts end in an underscore and the name of their company. */
const GITHUB_OWNER = /^[A-Za-z0-9][A-Za-z0-9_-]{0,38}$/
const GITHUB_REPOSITORY = /^(?!\.$)(?!.*\.\.)[A-Za-z0-9._-]{1,100}$/

export const PackageSource = {
  project: (): PackageSource => PROJECT,

  bundled: (): PackageSource => BUNDLED,

  npm: (packageName: string): Result<NpmPackageSource, PackageError> =>
    Result.map(checked('npmPackageName', packageName, NPM_PACKAGE_NAME), (name) => ({
      kind: 'npm',
      packageName: name,
    })),

  github: (owner: string, repo: string): Result<GitHubPackageSource, PackageError> =>
    Result.flatMap(checked('gitHubOwner', owner, GITHUB_OWNER), (checkedOwner) =>
      Result.map(checked('gitHubRepository', repo, GITHUB_REPOSITORY), (checkedRepo) => ({
        kind: 'github',
        owner: checkedOwner,
        repo: checkedRepo,
      })),
    ),

  /** Any text that is not blank; white space around it belongs to the path. */
  localFile: (path: string): Result<LocalFilePackageSource, PackageError> =>
    path.trim() === ''
      ? Result.failure(PackageError.emptySourceField('localFilePath'))
      : Result.success({ kind: 'localFile', path }),

  isProject: ({ kind }: PackageSource): boolean => kind === 'project',

  /** Fetched over the network and pinned in the lock file. */
  isRemote: (source: PackageSource): source is NpmPackageSource | GitHubPackageSource =>
    source.kind === 'npm' || source.kind === 'github',

  isPersistedInProjectDirectory: ({ kind }: PackageSource): boolean => kind === 'project' || kind === 'bundled',

  equals: (a: PackageSource, b: PackageSource): boolean => a === b || PackageSource.toKey(a) === PackageSource.toKey(b),

  /** Two sources share a key exactly when they are equal. */
  toKey(source: PackageSource): string {
    switch (source.kind) {
      case 'project':
      case 'bundled':
        return source.kind
      case 'npm':
        return `npm/${source.packageName}`
      case 'github':
        return `github/${source.owner}/${source.repo}`
      case 'localFile':
        return `localFile/${source.path}`
      default:
        return assertNever(source)
    }
  },

  restore(json: unknown): Result<PackageSource, RestoreError> {
    const refusal = RestoreError.unlessTaggedObject(json, 'package source', FIELDS, Object.keys(FIELDS).join(', '))
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    switch (fields.kind) {
      case 'npm':
        return RestoreError.parseAt(['packageName'], fields.packageName, { create: PackageSource.npm })
      case 'github':
        return restoreGitHub(fields)
      case 'localFile':
        return RestoreError.parseAt(['path'], fields.path, { create: PackageSource.localFile })
      default:
        return Result.success(fields.kind === 'project' ? PROJECT : BUNDLED)
    }
  },
}

/** Names are typed and pasted with white space around them, which belongs to none. */
function checked(field: PackageSourceField, text: string, grammar: RegExp): Result<string, PackageError> {
  const value = text.trim()
  if (value === '') return Result.failure(PackageError.emptySourceField(field))
  return grammar.test(value) ? Result.success(value) : Result.failure(PackageError.invalidSourceField(field, value))
}

function restoreGitHub(fields: Readonly<Record<string, unknown>>): Result<PackageSource, RestoreError> {
  const owner = RestoreError.textAt(['owner'], fields.owner)
  if (owner.kind === 'failure') return owner
  const repo = RestoreError.textAt(['repo'], fields.repo)
  if (repo.kind === 'failure') return repo
  const source = PackageSource.github(owner.value, repo.value)
  if (source.kind === 'success') return source
  const isOwnerRefused = 'field' in source.error && source.error.field === 'gitHubOwner'
  return isOwnerRefused
    ? RestoreError.rejected(['owner'], owner.value, source)
    : RestoreError.rejected(['repo'], repo.value, source)
}
