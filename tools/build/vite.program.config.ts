import { defineConfig } from 'vite'

/** The host process and the command line, bundled so that a command reads few files before its first line. */
export default defineConfig({
  publicDir: false,
  build: {
    ssr: 'src/main.ts',
    outDir: 'dist/program',
    target: 'node24',
    minify: false,
    sourcemap: true,
  },
  ssr: { noExternal: true, target: 'node' },
})
