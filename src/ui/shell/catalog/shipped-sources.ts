import catalogManifestJson from '#catalog/catalog-manifest.json' with { type: 'json' }
import { unpack } from '#ui/shell/unpack.ts'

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
  if (import.meta.env.DEV) return (await fetchWhole(address)).text()
  packed ??= fetchPacked()
  const text = (await packed)[address]
  if (text === undefined) throw new Error(`${address} is not in the packed catalog`)
  return text
}

/** By address. The build packs all files into one, because each request costs the start half a millisecond. */
let packed: Promise<Readonly<Record<string, string>>> | undefined

async function fetchPacked(): Promise<Readonly<Record<string, string>>> {
  const bytes = await (await fetchWhole('/assets/catalog.json.gz')).bytes()
  return JSON.parse(new TextDecoder().decode(await unpack(bytes)))
}

async function fetchWhole(address: string): Promise<Response> {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`${address} could not be loaded (${response.status})`)
  return response
}

/** Each loads the exact text of one file of the catalog; by module path. */
const catalogSources: Readonly<Record<string, () => Promise<string>>> = Object.fromEntries(
  Object.entries(addresses).map(([path, address]) => [path, () => loadText(address)]),
)

export const shippedCatalog = { catalogManifestJson, catalogSources }
