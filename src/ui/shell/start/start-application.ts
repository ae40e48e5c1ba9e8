import { requireHostBridge } from '#ui/shell/bridge.ts'
import { i18nReady } from '#ui/shell/i18n/i18n-ready.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { type CSharpGeneration, initializeCSharpGeneration } from './csharp-generation.ts'
import { showStartupFailure } from './startup-failure.ts'

/**
 * Draws the application into the page, or shows why there is none. `beforeStart` runs first of all, `beforeRouting`
 * with the catalog in its store.
 */
export async function startApplication(
  beforeRouting: () => Promise<void>,
  beforeStart: () => Promise<void>,
  loadDrawing: () => Promise<{ drawApplication(root: HTMLElement, generation: CSharpGeneration): void }>,
): Promise<void> {
  try {
    await beforeStart()
    requireHostBridge()
    const [generation, catalog, { drawApplication }] = await Promise.all([
      initializeCSharpGeneration(),
      loadCatalog(),
      loadDrawing(),
      i18nReady(),
    ])
    if (generation.kind === 'failure') return showStartupFailure(generation.error)
    if (catalog.kind === 'failure') return showStartupFailure(catalog.error)
    initializeCatalogStore(catalog.value)
    await beforeRouting()
    const root = document.getElementById('root')
    if (root === null) throw new Error('The page has no root element')
    drawApplication(root, generation.value)
  } catch (error) {
    showStartupFailure(error)
  }
}

/** The script of the page stays small: what reads the catalog comes beside it, together with the catalog. */
async function loadCatalog() {
  const { loadCatalogEntity } = await import('#ui/shell/catalog/load-shipped-catalog.ts')
  return loadCatalogEntity()
}
