/*
 * Has the economy model computed in the background and tells the page whether it is loading, ready
 * or failed. `compute` puts its outcome into a cache that hangs on the project and the catalog,
 * and `peek` looks it up there, so both must use the same keys in the same order.
 */
import { useMemo } from 'react'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedComputeWeakChain, peekWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { inSlices } from '#ui/shell/in-slices.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { EconomyFlowModel } from './model/economy-flow-model.ts'

type Subject = { readonly project: Project; readonly catalog: Catalog }

type ComputedModel =
  { readonly status: 'ready'; readonly model: EconomyFlowModel } | { readonly status: 'error'; readonly error: unknown }

const models = new WeakChainCache<ComputedModel>()

/** The economy of the open project, computed while the window draws on. A failure is reported and told on the page. */
export function useEconomyModel(): ComputedModel | { readonly status: 'loading' } {
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  // Keeps the subject the same object between renders until the project or the catalog is another
  // one.
  const subject = useMemo(() => ({ project, catalog }), [project, catalog])
  const computation = useScheduledComputation(subject, compute, { peek, priority: true })
  return computation?.status === 'done' ? computation.value : LOADING
}

const LOADING = { status: 'loading' } as const

const peek = ({ project, catalog }: Subject) => peekWeakChain(models, [project, catalog], '')

async function compute({ project, catalog }: Subject): Promise<void> {
  let computed: ComputedModel
  try {
    computed = { status: 'ready', model: await inSlices(EconomyFlowModel.fromProject(project, catalog)) }
  } catch (error) {
    reportError(error)
    // The failure is stored like a result, so that the page can be told of it.
    computed = { status: 'error', error }
  }
  // Stored only after the last slice, so that no half-built model can be read.
  cachedComputeWeakChain(models, [project, catalog], '', () => computed)
}
