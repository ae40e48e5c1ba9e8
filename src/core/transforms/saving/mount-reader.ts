import type { Catalog } from '#core/catalog/catalog.ts'
import type { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { ZuqMountLink } from '#core/model/resources/master-data/zuq-mount-link.ts'
import {
  autoFixedZuqKeyPaths,
  collectResolvedZuqFieldMountEntries,
  type ResolvedZuqFieldMountEntry,
} from '#core/rows/binding-analysis/zuq-keys/zuq-field-mounts.ts'
import {
  createPackageMountedResourceAccessor,
  createPackageMountedZuqKeyResolver,
  type MountedZuqKeys,
} from '#core/rows/binding-analysis/zuq-keys/zuq-key-values.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { type MountFault, mountSaveErrors } from './mount-errors.ts'
import type { SaveError } from './save-error.ts'

/** What an editor asks about fields that take their names from other resources. */
export type DomainZuqMountReader = {
  /** The key values that the mounts give to one field. */
  readonly fieldMountValues: (
    fieldName: string,
    mounts: readonly ZuqMountLink[],
  ) => readonly ResolvedZuqFieldMountEntry[]
  /** Keys that need no value of their own, because a mount fixes them. */
  readonly autoFixedKeyPaths: (mounts: readonly ZuqMountLink[]) => ReadonlySet<ZuqKeyPath>
  /** The resource with the keys that it can give; nothing for an id that names none, or several. */
  readonly mountSource: (id: MasterDataResourceId) => MountedZuqKeys | undefined
  /** What is wrong with these mounts on a resource of the package; nothing when it has no such resource. */
  readonly mountSaveRefusals: (
    id: MasterDataResourceId,
    mounts: readonly ZuqMountLink[],
  ) => readonly SaveError<MountFault>[] | undefined
}

export function createDomainZuqMountReader(bound: ProjectPackage, catalog: Catalog): DomainZuqMountReader {
  const scope = { bound, catalog }
  const accessor = createPackageMountedResourceAccessor(scope)
  return {
    fieldMountValues: (fieldName, mounts) => collectResolvedZuqFieldMountEntries(mounts, accessor, fieldName),
    autoFixedKeyPaths: (mounts) => autoFixedZuqKeyPaths(mounts, accessor),
    mountSource: createPackageMountedZuqKeyResolver(scope),
    mountSaveRefusals(id, zuqMounts) {
      const resource = bound.pkg.masterDataResources.get(id)
      return resource && mountSaveErrors({ resource: { ...resource, resourceLinks: { zuqMounts } }, ...scope })
    },
  }
}
