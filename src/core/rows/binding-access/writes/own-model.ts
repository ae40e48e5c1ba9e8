import { resolveUserDataBinderMount } from '#core/model/bound-resources/user-data-mounts.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { ResourceBindingWrite, type WriteLocation } from '#core/rows/binding-access/access-records.ts'
import {
  type BindingAccessContext,
  type DescribedModel,
  judgeWithLoader,
  type LoaderModel,
  loaderModel,
} from '#core/rows/binding-access/loader-model.ts'

/** The rows into which the data of a player is read back. */
export type OwnModel =
  | { readonly kind: 'unresolved'; readonly location: WriteLocation }
  | {
      readonly kind: 'collected'
      readonly location: WriteLocation
      readonly site: MountedSite
      readonly loader: LoaderModel
    }
  /** Of a type for which the package generates no class. */
  | { readonly kind: 'uncollected'; readonly location: WriteLocation; readonly site: MountedSite }

export function resolveOwnModel(context: BindingAccessContext, resource: UserDataResource): OwnModel {
  const { bound, userDataResources, judgeDependencyTypeMount = false } = context
  const binderMount = resolveUserDataBinderMount(bound.pkg.structure, resource, userDataResources)
  if (binderMount.kind === 'unmounted') return { kind: 'unresolved', location: { kind: 'noMount' } }
  const { kind, mountPath } = binderMount
  const location = { kind: 'mount', mountPath } as const
  const site = bound.resolveMountPathToSite(mountPath)
  if (site === undefined) return { kind: 'unresolved', location }
  const isOwn = kind === 'ownType' || kind === 'ownTypeElement'
  return isOwn || (judgeDependencyTypeMount && kind === 'dependencyType')
    ? { kind: 'collected', location, site, loader: loaderModel(context, resource) }
    : { kind: 'uncollected', location, site }
}

type OwnModelTarget = Omit<Parameters<typeof ResourceBindingWrite.refusedWrite>[0], 'location'>

export function ownModelWrite(
  ownModel: OwnModel,
  target: OwnModelTarget,
  isAdmitted: (site: MountedSite) => boolean,
  refuses: (described: DescribedModel) => boolean = () => false,
): ResourceBindingWrite {
  const { location } = ownModel
  if (ownModel.kind !== 'collected') return ResourceBindingWrite.refusedWrite({ ...target, location })
  const { site, loader } = ownModel
  return ResourceBindingWrite.writeOf({ ...target, location }, judgeWithLoader(isAdmitted(site), loader, refuses), site)
}
