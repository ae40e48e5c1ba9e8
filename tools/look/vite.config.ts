/*
 * Serves and builds this folder with React and Tailwind, whatever the working directory, and
 * raises the chunk size warning to 2000 kB.
 */
import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export default defineConfig({
  root: fileURLToPath(new URL('.', import.meta.url)),
  plugins: [react(), tailwindcss()],
  build: { chunkSizeWarningLimit: 2000 },
})
