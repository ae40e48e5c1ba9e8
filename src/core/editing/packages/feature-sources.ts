import { validRange } from 'semver'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import {
  GITHUB_WEB_ORIGIN,
  type GitHubPackageLocator,
  gitHubLocator,
  type RemotePackageLocator,
} from '#core/model/package-sources/remote-package-locator.ts'
import type { Project } from '#core/model/project/project.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { InstallCandidate } from './feature-install-plan.ts'

/** Where a feature is installed from. */
export type FeatureInstallSource =
  /** It ships with the application. */
  | { readonly kind: 'bundled' }
  | {
      readonly kind: 'remote'
      readonly source: RemotePackageLocator
      readonly versionRange?: string
    }

export type InstallSourceFailure = {
  readonly kind: 'unusableInstallSource' | 'installUrlMismatch'
  readonly featureId: PackageId
}

/** A folder of a repository, as its page shows it. */
type GitHubLocation = {
  readonly owner: string
  readonly repo: string
  /** A branch, a tag or a commit. */
  readonly ref: string
  /** Empty for the root. */
  readonly subdirectory: string
}

/** What the catalog has recorded for a feature from GitHub. */
export type RecordedLocation = Pick<GitHubLocation, 'owner' | 'repo' | 'ref'> & { readonly commitSha: string }

type FeatureRecord = {
  readonly featureId: PackageId
  /** The member "install" of the feature. */
  readonly install: unknown
  readonly recorded: RecordedLocation | undefined
}

export function readInstallSource({
  featureId,
  install,
  recorded,
}: FeatureRecord): Result<FeatureInstallSource, InstallSourceFailure> {
  const unusable = Result.failure({ kind: 'unusableInstallSource', featureId } as const)
  if (!isPlainObject(install)) return unusable
  const { url, versionRange } = install
  if (versionRange !== undefined && (typeof versionRange !== 'string' || validRange(versionRange) === null)) {
    return unusable
  }
  if (url !== undefined && install.kind !== undefined && install.kind !== 'github') return unusable
  switch (url === undefined ? install.kind : 'github') {
    case 'bundled':
      return versionRange === undefined ? Result.success({ kind: 'bundled' }) : unusable
    case 'npm': {
      const source = typeof install.packageName === 'string' ? PackageSource.npm(install.packageName) : unusable
      return source.kind === 'success' ? Result.success(remoteSource(source.value, versionRange)) : unusable
    }
    case 'github': {
      const location = url === undefined ? readGitHubLocation(install) : readGitHubTreeInstallSource(url)
      return bindGitHubLocation({ featureId, location, recorded, versionRange })
    }
    default:
      return unusable
  }
}

const remoteSource = (source: RemotePackageLocator, versionRange: string | undefined): FeatureInstallSource => ({
  kind: 'remote',
  source,
  ...(versionRange !== undefined && { versionRange }),
})

/** The address of a folder of a repository, as a browser shows it. */
export function readGitHubTreeInstallSource(text: unknown): GitHubLocation | undefined {
  if (typeof text !== 'string' || !URL.canParse(text)) return undefined
  const { origin, username, password, pathname } = new URL(text)
  if (origin !== GITHUB_WEB_ORIGIN || username !== '' || password !== '') return undefined
  const segments = pathname.slice(1).split('/')
  const [owner, repo, tree, ref, ...folders] = segments
  if (segments.includes('') || tree !== 'tree') return undefined
  return readGitHubLocation({ owner, repo, ref, subdirectory: folders.join('/') })
}

function readGitHubLocation({
  owner,
  repo,
  ref,
  subdirectory = '',
}: Readonly<Record<string, unknown>>): GitHubLocation | undefined {
  if (typeof owner !== 'string' || typeof repo !== 'string') return undefined
  if (typeof ref !== 'string' || typeof subdirectory !== 'string') return undefined
  const source = PackageSource.github(owner, repo)
  const isFolder = subdirectory === '' || subdirectory.split('/').every((name) => !/^\.{0,2}$/.test(name))
  if (source.kind === 'failure' || ref.trim() === '' || !isFolder) return undefined
  return { owner: source.value.owner, repo: source.value.repo, ref, subdirectory }
}

type LocationBinding = {
  readonly featureId: PackageId
  readonly location: GitHubLocation | undefined
  readonly recorded: RecordedLocation | undefined
  readonly versionRange: string | undefined
}

/** The feature at the commit that the catalog was checked with. */
function bindGitHubLocation({
  featureId,
  location,
  recorded,
  versionRange,
}: LocationBinding): Result<FeatureInstallSource, InstallSourceFailure> {
  const isRange = versionRange === undefined || validRange(versionRange) !== null
  if (location === undefined || recorded === undefined || !isRange) {
    return Result.failure({ kind: 'unusableInstallSource', featureId })
  }
  const { owner, repo, ref, subdirectory } = location
  if (owner !== recorded.owner || repo !== recorded.repo || ref !== recorded.ref) {
    return Result.failure({ kind: 'installUrlMismatch', featureId })
  }
  const { commitSha } = recorded
  const source = gitHubLocator({ kind: 'github', owner, repo, subdirectory: subdirectory || undefined, commitSha })
  return Result.success(remoteSource(source, versionRange))
}

export type FeatureDependencyFailure =
  | { readonly kind: 'selfDependency'; readonly featureId: PackageId }
  | {
      readonly kind: 'unknownDependency' | 'duplicateDependency'
      readonly featureId: PackageId
      readonly dependencyId: PackageId
    }

/** The first dependency between features that cannot be meant. */
export function featureDependencyFailure(features: readonly InstallCandidate[]): FeatureDependencyFailure | undefined {
  const ids = new Set(features.map(({ id }) => id))
  for (const { id: featureId, dependsOn } of features) {
    for (const [index, dependencyId] of dependsOn.entries()) {
      if (!ids.has(dependencyId)) return { kind: 'unknownDependency', featureId, dependencyId }
      if (dependencyId === featureId) return { kind: 'selfDependency', featureId }
      if (dependsOn.indexOf(dependencyId) < index) return { kind: 'duplicateDependency', featureId, dependencyId }
    }
  }
  return undefined
}

type InstallableFeature = { readonly id: PackageId; readonly installSource: FeatureInstallSource }

type FeatureUpdatePlan<Feature> = {
  readonly feature: Feature
  /** The package that declares the dependency on it. */
  readonly targetPackageId: PackageId
  readonly knownDefaultBranchHead?: GitHubPackageLocator
}

/** Nothing when the project has no such feature, or one that comes with the application. */
export function planUpdate<Feature extends InstallableFeature>(
  feature: Feature,
  { packages }: Pick<Project, 'packages'>,
): FeatureUpdatePlan<Feature> | undefined {
  const { id, installSource } = feature
  if (installSource.kind === 'bundled') return undefined
  const { source } = installSource
  if (packages.get(id)?.source.kind !== source.kind) return undefined
  const target = packages.toArray().find(({ isEditable, dependencies }) => isEditable && dependencies.has(id))
  if (target === undefined) return undefined
  return {
    feature,
    targetPackageId: target.id,
    ...(source.kind === 'github' && { knownDefaultBranchHead: source }),
  }
}
