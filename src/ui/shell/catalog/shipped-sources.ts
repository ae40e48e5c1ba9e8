import catalogManifestJson from '#catalog/catalog-manifest.json' with { type: 'json' }

/** By module path. Files with the same text have one address. */
const addresses = import.meta.glob<string>(['#catalog/**/*.json', '!#catalog/catalog-manifest.json'], {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
})

const texts = new Map<string, Promise<string>>()

function loadText(address: string): Promise<string> {
  const text = texts.get(address) ?? fetchText(address)
  texts.set(address, text)
  return text
}

async function fetchText(address: string): Promise<string> {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`${address} could not be loaded (${response.status})`)
  return response.text()
}

/** Each loads the exact text of one file of the catalog; by module path. */
const catalogSources: Readonly<Record<string, () => Promise<string>>> = Object.fromEntries(
  Object.entries(addresses).map(([path, address]) => [path, () => loadText(address)]),
)

export const shippedCatalog = { catalogManifestJson, catalogSources }
