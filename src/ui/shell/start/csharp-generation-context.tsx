import { createContext, type ReactNode, useContext, useState } from 'react'
import { invariantViolation } from '#core/values/invariant.ts'
import { type ProjectGeneration, projectGeneration } from '#ui/shell/generation/project-generation.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import type { CSharpGeneration } from './csharp-generation.ts'

type Generator = CSharpGeneration & { readonly project: ProjectGeneration }

const CSharpGenerationContext = createContext<Generator | null>(null)

type ProviderProps = { readonly generation: CSharpGeneration; readonly children: ReactNode }

export function CSharpGenerationProvider({ generation, children }: ProviderProps) {
  const [generator] = useState(() => ({ ...generation, project: generationWith(generation) }))
  return <CSharpGenerationContext value={generator}>{children}</CSharpGenerationContext>
}

/** The generator itself is fetched with its first run. */
const generationWith = ({ syntax }: CSharpGeneration): ProjectGeneration =>
  projectGeneration(async (project) => {
    const { generationRun, prepareGeneration } = await import('#codegen/emit/run/generation-run.ts')
    return generationRun(await prepareGeneration({ project, catalog: useCatalogStore.getState().catalog, syntax }))
  })

export const useCSharpGeneration = (): Generator =>
  useContext(CSharpGenerationContext) ??
  invariantViolation('Invariant violation: no CSharpGenerationProvider stands around the application')
