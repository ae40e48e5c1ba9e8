/*
 * Hands one C# generator to the component tree through a React context. The provider joins the
 * syntax reader and trial reading it is given with a project generation built on them, and the
 * hook returns that joined object to whatever is drawn below. A run imports the generator's
 * modules on demand and takes the catalog from its store at that moment.
 */
import { createContext, type ReactNode, useContext, useState } from 'react'
import type { RenderedTexts } from '#codegen/emit/run/package-files.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { type ProjectGeneration, projectGeneration } from '#ui/shell/generation/project-generation.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import type { CSharpGeneration } from './csharp-generation.ts'

type Generator = CSharpGeneration & { readonly project: ProjectGeneration }

const CSharpGenerationContext = createContext<Generator | null>(null)

type ProviderProps = { readonly generation: CSharpGeneration; readonly children: ReactNode }

export function CSharpGenerationProvider({ generation, children }: ProviderProps) {
  // Made in the state's initializer, so redraws keep one generator and its texts; a later change
  // of the `generation` prop has no effect.
  const [generator] = useState(() => ({ ...generation, project: generationWith(generation) }))
  return <CSharpGenerationContext value={generator}>{children}</CSharpGenerationContext>
}

/** The generator itself is fetched with its first run. */
function generationWith({ syntax, readOnTrial }: CSharpGeneration): ProjectGeneration {
  let shown: { readonly tabId: string | null; readonly texts: RenderedTexts } | undefined
  return projectGeneration(async (project, tabId) => {
    const [{ generationRun, prepareGeneration }, { RenderedTexts }] = await Promise.all([
      import('#codegen/emit/run/generation-run.ts'),
      import('#codegen/emit/run/package-files.ts'),
    ])
    // Rendered texts are kept for the latest tab only: runs for tabs a, a, b, a make new ones at
    // the first, third and fourth run.
    if (shown?.tabId !== tabId) shown = { tabId, texts: new RenderedTexts() }
    const { catalog } = useCatalogStore.getState()
    return generationRun(await prepareGeneration({ project, catalog, syntax, readOnTrial, texts: shown.texts }))
  })
}

export const useCSharpGeneration = (): Generator =>
  useContext(CSharpGenerationContext) ??
  invariantViolation('Invariant violation: no CSharpGenerationProvider stands around the application')
