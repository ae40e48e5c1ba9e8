import { type MountedSite, mountedSiteRowSourceCoordinate } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** The rows that a mount names; without a coordinate when they are not known. */
export type MountedRows =
  | { readonly kind: 'unresolved' }
  | { readonly kind: 'ownedInline'; readonly coordinate?: RowSourceCoordinate | undefined }
  | {
      readonly kind: 'ordinary'
      /** The declaration under which the package reads them. */
      readonly declaration: PackageTypeKey
      readonly coordinate?: RowSourceCoordinate | undefined
    }

export type MountResolver = (mountPath: MountPath) => MountedRows

export const createMountResolver =
  (bound: ProjectPackage): MountResolver =>
  (mountPath) => {
    const site = bound.resolveMountPathToSite(mountPath)
    if (site === undefined) return { kind: 'unresolved' }
    const coordinate = mountedSiteRowSourceCoordinate(site)
    return site.kind === 'inlineElement'
      ? { kind: 'ownedInline', coordinate }
      : { kind: 'ordinary', declaration: site.resolution.declaration, coordinate }
  }

/** The declaration whose properties a binding to the site names; for the elements of a list, the one with the list. */
export const rowScopePropertyOwner = (site: MountedSite): PackageTypeKey =>
  site.kind === 'domainType' ? site.resolution.declaration : site.declaringHost
