import type { PropertyUsageSite } from '#core/transforms/resource-facts/usage-sites.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'

export type RecordedUsages = {
  readonly determined: readonly PropertyUsageSite[]
  /** They may use the property: something on the way to it leads nowhere. */
  readonly undetermined: readonly PropertyUsageSite[]
}

export const BindingUsageRecorder = {
  /** In the order in which they were found; of what leads nowhere one for each resource and mount. */
  record(sites: readonly PropertyUsageSite[]): RecordedUsages {
    const undetermined = new Map<string, PropertyUsageSite>()
    for (const site of sites) {
      if (site.determination === 'determined') continue
      const mount = 'unresolvedMountPath' in site ? site.unresolvedMountPath : undefined
      const key = [site.ownerPackageId, site.resourceId, mount && MountPath.toResolutionKey(mount)].join('/')
      if (!undetermined.has(key)) undetermined.set(key, site)
    }
    return {
      determined: sites.filter(({ determination }) => determination === 'determined'),
      undetermined: [...undetermined.values()],
    }
  },
}
