import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'
import { root } from './setup.mjs'

const DIGEST_ENTRY = '<meta name="varn2-catalog-sha256" content="'

/** Asked for by the page itself, while the script that needs them is still being read. The largest comes last. */
const EARLY_FILES = [
  { name: /^assets\/load-shipped-catalog-.*\.js$/, link: 'rel="modulepreload"' },
  { name: /^assets\/shipped-sources-.*\.js$/, link: 'rel="modulepreload"' },
  { name: /^assets\/syntax-reader-.*\.js$/, link: 'rel="modulepreload"' },
  { name: /^assets\/web-tree-sitter-.*\.wasm$/, link: 'rel="preload" as="fetch"' },
  { name: /^assets\/tree-sitter-c_sharp-.*\.wasm$/, link: 'rel="preload" as="fetch"' },
]

/** Completes the window's page: the digest of the catalog that ships with it, and an order of loading that paints the
 * splash first. */
export const windowPage = (): Plugin => ({
  name: 'varn-window-page',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle }) {
      const { catalogSha256 } = JSON.parse(readFileSync(join(root, 'catalog/catalog-manifest.json'), 'utf8'))
      const page = html.replace(DIGEST_ENTRY, DIGEST_ENTRY + catalogSha256)
      return bundle === undefined ? page : orderLoading(page, Object.keys(bundle))
    },
  },
})

/** A style sheet in the head would hold back the splash. */
function orderLoading(html: string, files: readonly string[]): string {
  const early = EARLY_FILES.map(({ name, link }) => {
    const file = files.find((path) => name.test(path))
    if (file === undefined) throw new Error(`The window has no file ${name}`)
    return `<link ${link} crossorigin href="/${file}">`
  })
  const moved: string[] = []
  const head = html.replace(
    /\s*(<script type="module"[^>]*><\/script>|<link rel="(?:stylesheet|modulepreload)"[^>]*>)/g,
    (tag) => {
      moved.push(tag.trim())
      return ''
    },
  )
  return head.replace('</body>', () => `${[...moved, ...early].map((tag) => `  ${tag}\n`).join('  ')}</body>`)
}
