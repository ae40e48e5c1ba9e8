import { createRoot } from 'react-dom/client'
import { App } from '#ui/shell/app.tsx'
import type { CSharpGeneration } from '#ui/shell/start/csharp-generation.ts'
import { createAppRouter } from './router.tsx'

/** All that only drawing needs comes with this file, while the catalog is being read. */
export function drawApplication(root: HTMLElement, generation: CSharpGeneration): void {
  createRoot(root).render(<App router={createAppRouter()} generation={generation} />)
}
