/*
 * Loads the window's files into memory in one pass, as a map from path to bytes and content type.
 * The index page must be there, the icon is taken when present, and the assets folder is walked
 * recursively; nothing else in the folder gets in. The root is resolved to its real path first,
 * and the real path of each file and folder read afterwards must lie below it. One unfit entry
 * makes the whole indexing throw, so that a caller has a full map or none.
 */
import { closeSync, constants, fstatSync, lstatSync, openSync, readdirSync, readFileSync, realpathSync } from 'node:fs'
import { extname, join, sep } from 'node:path'

export type RendererAsset = { readonly bytes: Uint8Array; readonly contentType: string }

/** The window's files by their path below its folder, with "/" between the segments. */
export type AssetIndex = ReadonlyMap<string, RendererAsset>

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

/** Should a link have taken the file's place just now. Windows has no such flag. */
const READ_NO_LINK = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0)

/** Reads everything that the window may load. Throws on links and on files that change meanwhile. */
export function indexRendererAssets(windowFolder: string): AssetIndex {
  if (!statusOf(windowFolder)?.isDirectory()) {
    throw new Error(`Renderer root must be a non-symlink directory: ${windowFolder}`)
  }
  // A folder above the root may itself be a link. Without this step the real paths compared with
  // the root later would not start with it.
  const root = realpathSync.native(windowFolder)
  const assets = new Map<string, RendererAsset>()
  assets.set('index.html', readRendererAsset(root, join(root, 'index.html')))
  const icon = join(root, ROOT_ICON)
  // A link counts as present here, because the status is that of the link itself: it makes the
  // read throw instead of leaving the icon out.
  if (statusOf(icon)) assets.set(ROOT_ICON, readRendererAsset(root, icon))
  indexAssetDirectory(assets, { root, path: join(root, 'assets'), key: 'assets' })
  return assets
}

type Place = { readonly root: string; readonly path: string; readonly key: string }

function indexAssetDirectory(assets: Map<string, RendererAsset>, { root, path, key }: Place): void {
  if (!statusOf(path)?.isDirectory()) {
    throw new Error(`Renderer asset directory must be a non-symlink directory: ${path}`)
  }
  if (!isWithin(root, realpathSync.native(path))) {
    throw new Error(`Renderer asset directory escapes its root: ${path}`)
  }
  // Sorted, so that the order of the map does not depend on the file system.
  for (const name of readdirSync(path).sort()) {
    const entry = { root, path: join(path, name), key: `${key}/${name}` }
    const status = lstatSync(entry.path)
    if (status.isSymbolicLink()) throw new Error(`Renderer asset may not be a symlink: ${entry.path}`)
    if (status.isDirectory()) indexAssetDirectory(assets, entry)
    else if (status.isFile()) assets.set(entry.key, readRendererAsset(root, entry.path))
    else throw new Error(`Unsupported renderer asset entry: ${entry.path}`)
  }
}

function readRendererAsset(root: string, path: string): RendererAsset {
  if (!statusOf(path)?.isFile()) throw new Error(`Renderer asset must be a regular non-symlink file: ${path}`)
  const canonicalPath = realpathSync.native(path)
  if (!isWithin(root, canonicalPath)) throw new Error(`Renderer asset escapes its root: ${path}`)
  const file = openSync(canonicalPath, READ_NO_LINK)
  try {
    const status = fstatSync(file)
    // Looks once more after the opening: a folder on the way may have been swapped for a link
    // since the first look.
    if (!status.isFile() || realpathSync.native(path) !== canonicalPath) {
      throw new Error(`Renderer asset identity changed while indexing: ${path}`)
    }
    const bytes = readFileSync(file)
    if (bytes.length !== status.size) throw new Error(`Renderer asset size changed while indexing: ${path}`)
    return { bytes, contentType: contentTypeOf(path) }
  } finally {
    closeSync(file)
  }
}

/** Of the entry itself, where it is a link; undefined where nothing is. */
const statusOf = (path: string) => lstatSync(path, { throwIfNoEntry: false })

/**
 * The separator at the end keeps siblings out: with the root "/app/window", the path
 * "/app/window-old/a.js" does not start with "/app/window/". The root itself is not within either.
 */
const isWithin = (root: string, path: string): boolean => path.startsWith(root.endsWith(sep) ? root : root + sep)

const contentTypeOf = (path: string): string =>
  CONTENT_TYPES.get(extname(path).toLowerCase()) ?? 'application/octet-stream'
