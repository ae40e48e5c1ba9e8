import { lstatSync, readdirSync, realpathSync } from 'node:fs'
import { extname, join } from 'node:path'
import { readGuardedFile, requireInnerDirectory, statusOf } from '#host/files/guarded-file.ts'

type RendererAsset = { readonly bytes: Uint8Array; readonly contentType: string }

/** The window's files by their path below its folder, with "/" between the segments. */
type AssetIndex = ReadonlyMap<string, RendererAsset>

const CONTENT_TYPES: ReadonlyMap<string, string> = new Map([
  ['.css', 'text/css; charset=utf-8'],
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.mjs', 'text/javascript; charset=utf-8'],
  ['.json', 'application/json; charset=utf-8'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.woff', 'font/woff'],
  ['.woff2', 'font/woff2'],
])

const ROOT_ICON = 'icon.svg'

/** Reads everything that the window may load. Throws on links and on files that change meanwhile. */
export function indexRendererAssets(windowFolder: string): AssetIndex {
  if (!statusOf(windowFolder)?.isDirectory()) {
    throw new Error(`Renderer root must be a non-symlink directory: ${windowFolder}`)
  }
  const root = realpathSync.native(windowFolder)
  const assets = new Map<string, RendererAsset>()
  assets.set('index.html', readRendererAsset(root, join(root, 'index.html')))
  const icon = join(root, ROOT_ICON)
  if (statusOf(icon)) assets.set(ROOT_ICON, readRendererAsset(root, icon))
  indexAssetDirectory(assets, { root, path: join(root, 'assets'), key: 'assets' })
  return assets
}

type Place = { readonly root: string; readonly path: string; readonly key: string }

function indexAssetDirectory(assets: Map<string, RendererAsset>, { root, path, key }: Place): void {
  requireInnerDirectory(root, 'Renderer asset directory', path)
  for (const name of readdirSync(path).sort()) {
    const entry = { root, path: join(path, name), key: `${key}/${name}` }
    const status = lstatSync(entry.path)
    if (status.isSymbolicLink()) throw new Error(`Renderer asset may not be a symlink: ${entry.path}`)
    if (status.isDirectory()) indexAssetDirectory(assets, entry)
    else if (status.isFile()) assets.set(entry.key, readRendererAsset(root, entry.path))
    else throw new Error(`Unsupported renderer asset entry: ${entry.path}`)
  }
}

const readRendererAsset = (realRoot: string, path: string): RendererAsset => ({
  bytes: readGuardedFile({ realRoot, subject: 'Renderer asset', activity: 'indexing' }, path),
  contentType: contentTypeOf(path),
})

const contentTypeOf = (path: string): string =>
  CONTENT_TYPES.get(extname(path).toLowerCase()) ?? 'application/octet-stream'
