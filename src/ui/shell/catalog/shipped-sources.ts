import catalogManifestJson from '#catalog/catalog-manifest.json' with { type: 'json' }

/** Exact texts of the catalog's files by module path. They ship as one piece: each further request costs start-up time. */
const catalogSources: Readonly<Record<string, string>> = import.meta.glob<string>(
  ['#catalog/**/*.json', '!#catalog/catalog-manifest.json'],
  { query: '?raw', import: 'default', eager: true },
)

export const shippedCatalog = { catalogManifestJson, catalogSources }
