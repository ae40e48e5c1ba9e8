import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { windowPage } from './tools/build/window-page.ts'

/** The window. `npm run dev` serves it at the one local address that the host accepts. */
export default defineConfig({
  plugins: [react(), tailwindcss(), windowPage()],
  publicDir: false,
  // The host answers for the first file of a worker alone.
  worker: { rolldownOptions: { checks: { eval: false }, output: { codeSplitting: false } } },
  server: { port: 54321, strictPort: true, host: 'localhost' },
  build: {
    outDir: 'dist/window',
    target: 'es2024',
    // The schemes rest on `light-dark()`, which every browser that runs the window knows.
    cssTarget: 'chrome123',
    chunkSizeWarningLimit: 2000,
    // The parser's runtime can run code from texts, and never gets any. A library forbids its own compiler to touch it.
    rolldownOptions: {
      checks: { eval: false, moduleLevelDirective: false },
      // Start-up runs most functions: the browser compiles them beside the page's work, not one by one within it.
      output: { postBanner: '//# allFunctionsCalledOnLoad' },
    },
  },
})
