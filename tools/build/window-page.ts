import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Plugin, Rolldown } from 'vite'
import { root } from './setup.mjs'

const DIGEST_ENTRY = '<meta name="varn2-catalog-sha256" content="'

/**
 * Asked for by the page itself, while the script that needs them is still being read; in the order of their use. The
 * data belongs to the C# reader.
 */
const EARLY_FILES = [
  /^assets\/load-shipped-catalog-.*\.js$/,
  /^assets\/catalog\.json\.gz$/,
  /^assets\/syntax-reader-.*\.js$/,
  /^assets\/.*\.wasm\.gz$/,
  /^assets\/draw-application-.*\.js$/,
]

/** Completes the window's page: the digest of the catalog that ships with it, and an order of loading that paints the
 * splash first. */
export const windowPage = (): Plugin => ({
  name: 'varn-window-page',
  generateBundle: {
    order: 'pre',
    /** The host reads the modules of the C# reader as they are, the window packed. */
    handler(_, bundle) {
      for (const file of Object.values(bundle)) {
        if (file.type !== 'asset' || !file.fileName.endsWith('.wasm')) continue
        this.emitFile({ type: 'asset', fileName: `${file.fileName}.gz`, source: gzipSync(file.source, { level: 9 }) })
      }
      this.emitFile({ type: 'asset', fileName: 'assets/catalog.json.gz', source: packCatalog(bundle) })
    },
  },
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle }) {
      const { catalogSha256 } = JSON.parse(readFileSync(join(root, 'catalog/catalog-manifest.json'), 'utf8'))
      const page = html.replace(DIGEST_ENTRY, DIGEST_ENTRY + catalogSha256)
      return bundle === undefined ? page : orderLoading(page, bundle)
    },
  },
})

/** Takes the files of the catalog out of the bundle, and gives their texts by address. */
function packCatalog(bundle: Rolldown.OutputBundle): Uint8Array {
  const texts: Record<string, string> = {}
  for (const file of Object.values(bundle)) {
    if (file.type !== 'asset' || !file.originalFileNames.some((name) => name.startsWith('catalog/'))) continue
    texts[`/${file.fileName}`] = Buffer.from(file.source).toString()
    delete bundle[file.fileName]
  }
  return gzipSync(JSON.stringify(texts), { level: 9 })
}

/** A style sheet in the head would hold back the splash. */
function orderLoading(html: string, bundle: Rolldown.OutputBundle): string {
  const moved: string[] = []
  const head = html.replace(
    /\s*(<script type="module"[^>]*><\/script>|<link rel="(?:stylesheet|modulepreload)"[^>]*>)/g,
    (tag) => {
      moved.push(tag.trim())
      return ''
    },
  )
  const early = earlyFiles(bundle).map((file) => {
    const link = file.endsWith('.js') ? 'rel="modulepreload"' : 'rel="preload" as="fetch"'
    return `<link ${link} crossorigin href="/${file}">`
  })
  return head.replace('</body>', () => `${[...moved, ...early].map((tag) => `  ${tag}\n`).join('  ')}</body>`)
}

/** With what their scripts import, which the browser would find out about only later. */
function earlyFiles(bundle: Rolldown.OutputBundle): readonly string[] {
  const early = new Set<string>()
  const add = (path: string): void => {
    const file = bundle[path]
    if (file?.type === 'chunk') {
      if (file.isEntry) return
      file.imports.forEach(add)
    }
    early.add(path)
  }
  for (const name of EARLY_FILES) {
    const found = Object.keys(bundle).filter((path) => name.test(path))
    if (found.length === 0) throw new Error(`The window has no file ${name}`)
    found.forEach(add)
  }
  return [...early]
}
