/** A text of the catalog; those of the transaction service have no Korean form. */
export type CatalogText = { readonly ja: string; readonly en: string; readonly ko?: string }
