/*
 * Judges from the catalog alone whether the client SDK has a class that loads a user data model in
 * a given role. The answer is worked out once for each catalog, model and role and then taken from
 * a weak cache, so it must depend on nothing else. A skip means that no loader is to be expected,
 * while `unresolved` means that the model qualifies but no class name was found.
 */
import type { BindLoaderClassName } from '#core/catalog/bind/bind-surface.ts'
import { getLoaderEntry } from '#core/catalog/bind/loader-entry.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { classifyModel } from '#core/catalog/models/model-classification.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'

/** By itself, with the master that the data names, or beside a master of other rows. */
export type UserDataLoaderRole = 'standalone' | 'linked' | 'crossMounted'

export type LoaderSkip = {
  readonly role: UserDataLoaderRole
  readonly absence: 'sdkLoaderMissing' | 'notRootModel'
}

/** Whether the client SDK can load the records of a model. */
export type LoaderAvailability =
  | { readonly kind: 'ready'; readonly className: BindLoaderClassName }
  /** There should be a class, and the catalog names none. */
  | { readonly kind: 'unresolved' }
  | { readonly kind: 'skip'; readonly skip: LoaderSkip }

const availabilities = new WeakChainCache<LoaderAvailability>()

export const userDataLoaderAvailability = (
  model: ModelCatalog,
  catalog: Catalog,
  role: UserDataLoaderRole,
): LoaderAvailability =>
  cachedComputeWeakChain(availabilities, [catalog, model], role, () => availabilityOf(model, catalog, role))

function availabilityOf(model: ModelCatalog, catalog: Catalog, role: UserDataLoaderRole): LoaderAvailability {
  const entry = getLoaderEntry(model, catalog)
  // This comes before the root model check, so a standalone model with a `noLoader` entry reports
  // `sdkLoaderMissing` whatever its classification. The other two roles ignore such an entry.
  if (role === 'standalone' && entry.kind === 'noLoader') {
    return { kind: 'skip', skip: { role, absence: 'sdkLoaderMissing' } }
  }
  if (classifyModel(model, catalog) !== 'rootModel') return { kind: 'skip', skip: { role, absence: 'notRootModel' } }
  const standaloneClassName = entry.kind === 'loader' ? entry.standaloneClassName : undefined
  // Linked and cross-mounted data share one class name, taken from the delegated action loader
  // rather than from the loader entry.
  const className = role === 'standalone' ? standaloneClassName : catalog.bind.getDelegatedActionLoaderClassName(model)
  return className === undefined ? { kind: 'unresolved' } : { kind: 'ready', className }
}
