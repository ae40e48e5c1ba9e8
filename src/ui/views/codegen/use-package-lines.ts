import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import type { ShownGeneration } from '#ui/shell/generation/use-code-generator.ts'
import { useGenerationFindings } from '#ui/shell/hooks/project-judgement.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { errorLinesOfPackage, warningLinesOf } from './generation-lines.ts'

type ToldLines = { readonly errors: readonly DiagnosticLine[]; readonly warnings: readonly DiagnosticLine[] }

const NONE: readonly never[] = []

/** What keeps the package from being generated, and what differs in the game. */
export function usePackageLines({ last }: ShownGeneration, packageId: PackageId): ToldLines {
  const { project } = useProjectPage()
  const names = useFindingNames(project)
  const { findings } = useGenerationFindings()
  if (last === undefined || names === undefined) return { errors: NONE, warnings: NONE }
  return {
    errors: errorLinesOfPackage(last.outcome, packageId, names),
    warnings: warningLinesOf(findings, names).get(packageId) ?? NONE,
  }
}
