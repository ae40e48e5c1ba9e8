import { createContext, type ReactNode, useContext } from 'react'
import { invariantViolation } from '#core/values/invariant.ts'
import type { CSharpGeneration } from './csharp-generation.ts'

const CSharpGenerationContext = createContext<CSharpGeneration | null>(null)

type ProviderProps = { readonly generation: CSharpGeneration; readonly children: ReactNode }

export function CSharpGenerationProvider({ generation, children }: ProviderProps) {
  return <CSharpGenerationContext value={generation}>{children}</CSharpGenerationContext>
}

export const useCSharpGeneration = (): CSharpGeneration =>
  useContext(CSharpGenerationContext) ??
  invariantViolation('Invariant violation: no CSharpGenerationProvider stands around the application')
