import { defineConfig } from 'vite'

/** The host process and the command line, bundled so that a command reads few files before its first line. */
export default defineConfig({
  publicDir: false,
  build: {
    ssr: true,
    outDir: 'dist/program',
    target: 'node24',
    minify: false,
    sourcemap: true,
    // The host speaks all languages; only the window loads them one by one. The parser's runtime can run code from
    // texts, and never gets any.
    rolldownOptions: {
      input: ['src/main.ts', 'src/cli/frame/trial-worker.ts'],
      checks: { ineffectiveDynamicImport: false, eval: false },
    },
  },
  ssr: { noExternal: true, target: 'node' },
})
