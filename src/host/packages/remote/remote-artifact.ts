import { type GitHubLockEntry, type NpmLockEntry, ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { GitHubPackageSource, NpmPackageSource } from '#core/model/package-sources/package-source.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

type Release<Entry extends ProjectLockEntry> = Omit<Entry, 'packageId' | 'integrity'>

/** One release of a remote package, with all that it takes to fetch it. */
export type RemoteArtifact =
  | (Release<NpmLockEntry> & { readonly integrity: string })
  /** The digest of an archive from GitHub is known once somebody has fetched it. */
  | (Release<GitHubLockEntry> & { readonly integrity?: string })

export const RemoteArtifact = {
  /** Where the package comes from, whatever the release. */
  sourceOf(artifact: RemoteArtifact): NpmPackageSource | GitHubPackageSource {
    switch (artifact.sourceKind) {
      case 'npm':
        return { kind: 'npm', packageName: artifact.packageName }
      case 'github':
        return { kind: 'github', owner: artifact.owner, repo: artifact.repo }
      default:
        return assertNever(artifact)
    }
  },

  /** The entry that pins the package which was found in the fetched artifact. */
  pin: (artifact: RemoteArtifact, packageId: PackageId, integrity: string): ProjectLockEntry =>
    ProjectLockEntry.toSnapshotDto({ ...artifact, packageId, integrity }),
}
