/*
 * Decides whether the game client loads a user data resource and, if not, why. The mount of the
 * resource is resolved first, then the loaders that the generated class on that mount would hold
 * are selected, and the availability of each is merged into one verdict. Mounts for which this
 * package generates no class are judged by the model alone. A missing or unusable master is
 * reported only when no standalone loader is selected.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { resolveUserDataBinderMount, type UserDataLookup } from '#core/model/bound-resources/user-data-mounts.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { type LoaderAvailability, type LoaderSkip, userDataLoaderAvailability } from './loader-availability.ts'
import { selectOwnBinderUserDataLoaders, type UncollectedMaster } from './loader-selection.ts'

/** Whether the game client loads a user data resource. */
export type UserDataLoaderVerdict =
  | { readonly kind: 'loaded' }
  | {
      readonly kind: 'loaderAbsent'
      /**
       * With several skips this is the reason of the first one. `sdkLoaderUnresolved` stands apart
       * because it comes from a missing class name and not from a skip.
       */
      readonly absence: LoaderSkip['absence'] | 'sdkLoaderUnresolved'
      /** What each role lacks. */
      readonly skips: readonly LoaderSkip[]
    }
  | { readonly kind: 'masterMissing'; readonly masterResourceId: MasterDataResourceId }
  | { readonly kind: 'notCollected'; readonly master: UncollectedMaster }

type UserDataLoaderQuestion = {
  /** The package of the resource. */
  readonly bound: ProjectPackage
  readonly resource: UserDataResource
  /** Of the resource. */
  readonly model: ModelCatalog
  readonly catalog: Catalog
  /** An editor passes its own resources to see those that are not saved yet. */
  readonly lookupUserDataParent?: UserDataLookup
}

export function userDataLoaderVerdict({
  bound,
  resource,
  model,
  catalog,
  lookupUserDataParent,
}: UserDataLoaderQuestion): UserDataLoaderVerdict {
  // The lookup has to be the one that holds the edited resources, or an inherited mount is
  // resolved through the saved parent.
  const binderMount = resolveUserDataBinderMount(bound.pkg.structure, resource, lookupUserDataParent)
  const selection = selectOwnBinderUserDataLoaders({ bound, resource, binderMount, catalog })
  if (selection === undefined) {
    // No generated class of this package holds the resource, as with a mount on a type of another
    // package or none at all. Only a skip counts as absent here; an unresolved class still gives
    // `loaded`, and `skips` stays empty because no role was selected.
    const role = binderMount.masterResourceId === undefined ? 'standalone' : 'linked'
    const availability = userDataLoaderAvailability(model, catalog, role)
    return availability.kind === 'skip'
      ? { kind: 'loaderAbsent', absence: availability.skip.absence, skips: [] }
      : { kind: 'loaded' }
  }
  const { master } = selection
  // Holds one entry or none, so its length tells below whether a standalone loader was selected.
  const standalone = selection.standalone ? [userDataLoaderAvailability(model, catalog, 'standalone')] : []
  switch (master.kind) {
    case 'linked':
    case 'crossMounted':
      // The role comes first in the list, so its reason wins when both are skipped.
      return verdictOfAvailability([userDataLoaderAvailability(model, catalog, master.kind), ...standalone])
    case 'masterMissing':
      return standalone.length > 0 ? verdictOfAvailability(standalone) : master
    case 'none':
    case 'inheritedOnType':
    case 'serviceRoot':
      return standalone.length > 0 ? verdictOfAvailability(standalone) : { kind: 'notCollected', master }
    default:
      return assertNever(master)
  }
}

/** A class that cannot be named outweighs one that is there, since the generated code would not compile. */
export function verdictOfAvailability(availabilities: readonly LoaderAvailability[]): UserDataLoaderVerdict {
  // Collected before the checks, so that an unresolved verdict still carries the skips of the
  // other roles.
  const skips = availabilities.flatMap((availability) => (availability.kind === 'skip' ? [availability.skip] : []))
  if (availabilities.some(({ kind }) => kind === 'unresolved')) {
    return { kind: 'loaderAbsent', absence: 'sdkLoaderUnresolved', skips }
  }
  if (availabilities.some(({ kind }) => kind === 'ready')) return { kind: 'loaded' }
  const [first] = skips
  // With neither an unresolved nor a ready entry, only skips remain, so `first` is absent just for
  // an empty list. Callers must pass at least one availability.
  if (first === undefined) return invariantViolation('no loader was judged')
  return { kind: 'loaderAbsent', absence: first.absence, skips }
}
