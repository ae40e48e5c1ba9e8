import { useEffect } from 'react'
import { useStore } from 'zustand'
import type {
  GeneratedProjectArtifacts,
  GenerationOutcome,
  PackageOutput,
} from '#codegen/emit/run/generation-outcome.ts'
import type { GenerationProgress } from '#codegen/emit/run/generation-run.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useCSharpGeneration } from '#ui/shell/start/csharp-generation-context.tsx'
import type { FinishedRun } from './project-generation.ts'

export type ShownGeneration = {
  /** May be a run over an earlier revision, until a new one has ended. */
  readonly last: FinishedRun | undefined
  readonly isCurrent: boolean
  /** Of a run that is under way. */
  readonly progress: GenerationProgress | undefined
}

/** So long nobody may have typed. */
const QUIET_PERIOD_MS = 300

/** What the generator makes of the shown project. Begins a run whenever the project has changed. */
export function useCodeGenerator(): ShownGeneration {
  const { project: generation } = useCSharpGeneration()
  const { tabId, project } = useProjectPage()
  const last = useStore(generation.last(tabId), ({ value }) => value)
  const running = useStore(generation.running, ({ value }) => value)
  const isCurrent = last?.project === project
  const isFirst = last === undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: each edit ends the run and needs another one
  useEffect(() => {
    if (isCurrent) return
    const start = () => void generation.start({ priority: true }).catch(tellFailure)
    const timer = setTimeout(start, isFirst ? 0 : QUIET_PERIOD_MS)
    return () => clearTimeout(timer)
  }, [generation, project, isCurrent, isFirst])
  return { last, isCurrent, progress: running?.project === project ? running.progress : undefined }
}

const tellFailure = (thrown: unknown): void => showError(DisplayError.fromUnknown(thrown))

/** What one package generates. */
type PackageCode =
  | { readonly status: 'loading' | 'packageNotFound' }
  | { readonly status: 'error'; readonly refused: Extract<GenerationOutcome, { readonly kind: 'failure' }> }
  | { readonly status: 'ready'; readonly output: PackageOutput; readonly artifacts: GeneratedProjectArtifacts }

export function packageCodeOf({ last }: ShownGeneration, packageId: PackageId): PackageCode {
  if (last === undefined) return { status: 'loading' }
  const { outcome, project } = last
  if (outcome.kind === 'failure') return { status: 'error', refused: outcome }
  const output = outcome.artifacts.packages.find((one) => one.packageId === packageId)
  if (output !== undefined) return { status: 'ready', output, artifacts: outcome.artifacts }
  return { status: project.getPackage(packageId) === undefined ? 'packageNotFound' : 'loading' }
}
