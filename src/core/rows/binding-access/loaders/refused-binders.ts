import type { Catalog } from '#core/catalog/catalog.ts'
import { resolveUserDataBinderMount, type UserDataBinderMount } from '#core/model/bound-resources/user-data-mounts.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { UserDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { UserDataResourceId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { type BinderSourceDeclaration, closureBinderSourceDeclarations } from './binder-source-declarations.ts'
import { userDataLoaderVerdict } from './loader-verdict.ts'

/** A mount seen from the declaration that brings it to the generated class. */
type CollectedMount = {
  readonly mount: UserDataBinderMount
  readonly source: BinderSourceDeclaration
  readonly sourceBound: ProjectPackage
}

/** The generated class that loads a user data resource. */
type OwnBinder = {
  /** Two mounts of a package share a key when they share the class. */
  readonly key: string
  readonly collects: (mounted: CollectedMount) => boolean
}

/** User data for which the catalog names no class, so that what should load it cannot be generated. */
export type BinderRefuser = { readonly pkg: PackageStructure; readonly resource: UserDataResource }

/** By the key of the class; no list is empty. */
type RefusedBinders = ReadonlyMap<string, readonly [BinderRefuser, ...BinderRefuser[]]>

/** Nothing for a mount outside the package's own types, and for one that does not resolve. */
function ownBinderOf(mount: UserDataBinderMount, bound: ProjectPackage): OwnBinder | undefined {
  if (mount.kind === 'ownType') {
    const { typeId } = mount.mountPath
    if (bound.resolveMountPathToSite(mount.mountPath) === undefined) return undefined
    return {
      key: `type/${typeId}`,
      collects: ({ mount: other, source }) =>
        other.kind === 'ownType' && other.mountPath.typeId === source.typeIdInOwner,
    }
  }
  if (mount.kind !== 'ownTypeElement') return undefined
  const key = bound.mountRootKey(mount.mountPath)
  if (key === undefined) return undefined
  return {
    key,
    collects: ({ mount: other, sourceBound }) =>
      other.kind === 'ownTypeElement' && sourceBound.mountRootKey(other.mountPath) === key,
  }
}

export const userDataBinderKey = (mount: UserDataBinderMount, bound: ProjectPackage): string | undefined =>
  ownBinderOf(mount, bound)?.key

type PackageUserData = {
  readonly bound: ProjectPackage
  readonly catalog: Catalog
  /** Those of the package, or others in their place while they are edited. */
  readonly resources: UserDataResourceCollection
}

/** The user data of all packages that feed the class and keep it from being generated. */
function binderRefusers(
  { bound, catalog, resources }: PackageUserData,
  binderMount: Exclude<UserDataBinderMount, { readonly kind: 'unmounted' }>,
  { collects }: OwnBinder,
): readonly BinderRefuser[] {
  const seen = new Set<BinderSourceDeclaration['pkg']>()
  return closureBinderSourceDeclarations(bound, MountPath.typeId(binderMount.mountPath)).flatMap((source) => {
    const { pkg } = source
    // The coordinate of a list is the same for all declarations of its host.
    if (binderMount.kind === 'ownTypeElement' && seen.has(pkg)) return []
    seen.add(pkg)
    const sourceBound = bound.withPackage(pkg)
    const lookupUserDataParent = pkg === bound.pkg ? resources : pkg.userDataResources
    return lookupUserDataParent.toArray().flatMap((resource): readonly BinderRefuser[] => {
      const model = catalog.getModelFor(resource.location)
      const mount = resolveUserDataBinderMount(pkg.structure, resource, lookupUserDataParent)
      if (model === undefined || mount.kind === 'unmounted') return []
      if (!collects({ mount, source, sourceBound })) return []
      if (sourceBound.resolveMountPathToSite(mount.mountPath) === undefined) return []
      const verdict = userDataLoaderVerdict({ bound: sourceBound, resource, model, catalog, lookupUserDataParent })
      const isRefuser = verdict.kind === 'loaderAbsent' && verdict.absence === 'sdkLoaderUnresolved'
      return isRefuser ? [{ pkg: pkg.structure, resource }] : []
    })
  })
}

const refusedBinders = new WeakChainCache<RefusedBinders>()

/** The classes for user data of a package that cannot be generated. */
export const refusedUserDataBinders = (question: PackageUserData): RefusedBinders => {
  const { bound, catalog, resources } = question
  return cachedComputeWeakChain(refusedBinders, [bound.project.structure, catalog, resources], bound.pkg.id, () =>
    findRefusedBinders(question),
  )
}

function findRefusedBinders(question: PackageUserData): RefusedBinders {
  const { bound, resources } = question
  const refused = new Map<string, readonly [BinderRefuser, ...BinderRefuser[]]>()
  const judged = new Set<string>()
  for (const resource of resources) {
    const mount = resolveUserDataBinderMount(bound.pkg.structure, resource, resources)
    const binder = ownBinderOf(mount, bound)
    if (mount.kind === 'unmounted' || binder === undefined || judged.has(binder.key)) continue
    judged.add(binder.key)
    const [first, ...others] = binderRefusers(question, mount, binder)
    if (first !== undefined) refused.set(binder.key, [first, ...others])
  }
  return refused
}

const readResourceIds = new WeakChainCache<ReadonlySet<UserDataResourceId>>()

/** The user data of a package that generated code reads. */
export const readUserDataResourceIds = (bound: ProjectPackage, catalog: Catalog): ReadonlySet<UserDataResourceId> =>
  cachedComputeWeakChain(readResourceIds, [bound.project.structure, catalog], bound.pkg.id, () => {
    const { userDataResources } = bound.pkg
    const refused = refusedUserDataBinders({ bound, catalog, resources: userDataResources })
    const isRead = (resource: UserDataResource): boolean => {
      const model = catalog.getModelFor(resource.location)
      if (model === undefined) return false
      if (userDataLoaderVerdict({ bound, resource, model, catalog }).kind !== 'loaded') return false
      const mount = resolveUserDataBinderMount(bound.pkg.structure, resource)
      if (mount.kind === 'dependencyTypeElement') return bound.resolveMountPathToSite(mount.mountPath) !== undefined
      const key = userDataBinderKey(mount, bound)
      return key !== undefined && !refused.has(key)
    }
    return new Set(
      userDataResources
        .toArray()
        .filter(isRead)
        .map(({ id }) => id),
    )
  })
