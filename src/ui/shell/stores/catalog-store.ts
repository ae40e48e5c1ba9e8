import { create } from 'zustand'
import type { Catalog } from '#core/catalog/catalog.ts'
import { invariantViolation } from '#core/values/invariant.ts'

type CatalogState = { readonly catalog: Catalog }

/** Filled once at start-up, before anything is drawn; read-only from then on. */
export const useCatalogStore = create<CatalogState>()(() => ({
  get catalog(): Catalog {
    return invariantViolation('Invariant violation: the catalog is read before start-up has loaded it')
  },
}))

export function initializeCatalogStore(catalog: Catalog): void {
  useCatalogStore.setState({ catalog }, true)
}
