import { resolveEzPropertyPath } from '#core/catalog/bind/ez-property-path.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { resolveUserDataBinderMount } from '#core/model/bound-resources/user-data-mounts.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { userDataLoaderVerdict } from '#core/rows/binding-access/loaders/loader-verdict.ts'
import { refusedUserDataBinders, userDataBinderKey } from '#core/rows/binding-access/loaders/refused-binders.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { ResourceBindingWriteChecks, ResourceBindingWriteOutcome } from './access-records.ts'

/** By what the bindings of a resource are judged. */
export type BindingAccessContext = {
  /** The package of the resource. */
  readonly bound: ProjectPackage
  readonly catalog?: Catalog | undefined
  readonly checks: ResourceBindingWriteChecks
  /** Stands for the user data of the package while it is edited. */
  readonly userDataResources?: UserDataResourceCollection | undefined
  /** Judges a mount on a type of another package as if it were the resource's own. */
  readonly judgeDependencyTypeMount?: boolean
  /** Judges user data as if the game client loaded it. */
  readonly assumesLoaded?: boolean
}

/** The records from which generated code reads the values of a resource. */
export type LoaderModel =
  | { readonly kind: 'unchecked' }
  /** The one namespace of a service is not loaded. */
  | { readonly kind: 'serviceRoot' }
  | {
      readonly kind: 'described'
      readonly model: ModelCatalog
      readonly catalog: Catalog
      readonly loaded: boolean
    }

export function loaderModel(
  context: BindingAccessContext,
  resource: MasterDataResource | UserDataResource,
): LoaderModel {
  const catalog = context.checks === 'withoutCatalog' ? undefined : context.catalog
  const isUserData = isUserDataResource(resource)
  if (!isUserData && catalog?.isRootModel(resource.location)) return { kind: 'serviceRoot' }
  const model = catalog?.getModelFor(resource.location)
  if (catalog === undefined || model === undefined) return { kind: 'unchecked' }
  const loaded = !isUserData || context.assumesLoaded || isUserDataLoaded({ ...context, catalog }, resource, model)
  return { kind: 'described', model, catalog, loaded }
}

const loadedUserData = new WeakChainCache<boolean>()

/** `model` is that of the resource. */
function isUserDataLoaded(
  { bound, catalog, userDataResources: resources = bound.pkg.userDataResources }: UserDataLoadContext,
  resource: UserDataResource,
  model: ModelCatalog,
): boolean {
  return cachedComputeWeakChain(
    loadedUserData,
    [bound.project.structure, catalog, resources, resource],
    bound.pkg.id,
    () => {
      const verdict = userDataLoaderVerdict({ bound, resource, model, catalog, lookupUserDataParent: resources })
      if (verdict.kind !== 'loaded') return false
      const mount = resolveUserDataBinderMount(bound.pkg.structure, resource, resources)
      const binderKey = userDataBinderKey(mount, bound)
      return binderKey === undefined || !refusedUserDataBinders({ bound, catalog, resources }).has(binderKey)
    },
  )
}

type UserDataLoadContext = Pick<BindingAccessContext, 'bound' | 'userDataResources'> & { readonly catalog: Catalog }

export type DescribedModel = Extract<LoaderModel, { readonly kind: 'described' }>

/** `refuses` tells whether the loaded records lack what would be written. */
export function judgeWithLoader(
  isAdmitted: boolean,
  loader: LoaderModel,
  refuses: (described: DescribedModel) => boolean,
): ResourceBindingWriteOutcome {
  if (!isAdmitted) return 'refused'
  if (loader.kind === 'unchecked') return 'unchecked'
  return loader.kind === 'described' && loader.loaded && !refuses(loader) ? 'written' : 'refused'
}

export const ezRefuses = ({ model, catalog }: DescribedModel, parameterName: BindingParameterPath): boolean =>
  resolveEzPropertyPath(model, parameterName, catalog).kind === 'failure'
