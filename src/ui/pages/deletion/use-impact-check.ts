/*
 * Works out the impact of a deletion through the computation queue and reports it to the dialog as
 * loading, failed or ready. `impactCheckOf` adapts an analysis to the form that `useImpactCheck`
 * expects, adding the catalog and turning refusals into displayable errors.
 */
import { useMemo } from 'react'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { ImpactCheck } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { type ShownRefusal, StoreMutationError } from '#ui/shell/workspace/store-mutation-error.ts'

type Subject<Target> = { readonly project: Project; readonly pkg: Package; readonly target: Target }

/**
 * What the deletion of something in a package would do, worked out while its dialog is open. A result counts only for the
 * project, target and check that it was made for; `target` and `checkImpact` stay the same objects.
 */
export function useImpactCheck<Target, Impact>(
  packageId: PackageId,
  target: Target,
  checkImpact: (project: Project, pkg: Package, target: Target) => Result<Impact, DisplayError>,
): ImpactCheck<Impact> {
  const { project } = useProjectPage()
  const pkg = project.getPackage(packageId)
  // This object is the cache key. It stays the same until the project, package or target changes;
  // then a new one is made, for which no result is stored yet. It is undefined if the project
  // lacks the package.
  const subject = useMemo(() => pkg && { project, pkg, target }, [project, pkg, target])
  const check = useMemo(() => {
    // Weak keys let results of earlier subjects be collected, so nothing has to be cleared by
    // hand.
    const results = new WeakMap<Subject<Target>, Result<Impact, DisplayError>>()
    const compute = (asked: Subject<Target>) =>
      cachedCompute(results, asked, () => {
        // A throwing analysis becomes an ordinary failure, so the dialog shows an error in place
        // of the impact.
        try {
          return checkImpact(asked.project, asked.pkg, asked.target)
        } catch (thrown) {
          return Result.failure(DisplayError.fromUnknown(thrown))
        }
      })
    return { compute, peek: (asked: Subject<Target>) => results.get(asked) }
  }, [checkImpact])
  const computation = useScheduledComputation(subject, check.compute, { peek: check.peek, priority: true })
  // No computation means that there was no subject to ask about, which is reported as a missing
  // package.
  if (computation === undefined)
    return {
      kind: 'failed',
      error: StoreMutationError.mapCommandFailure(StoreMutationError.packageNotFound(packageId)),
    }
  if (computation.status === 'pending') return { kind: 'loading' }
  const { value } = computation
  return value.kind === 'failure' ? { kind: 'failed', error: value.error } : { kind: 'ready', impact: value.value }
}

/** Where the impact of a deletion is looked for. */
type ImpactQuestion = { readonly project: Project; readonly packageId: PackageId; readonly catalog: Catalog }

/** A check for `useImpactCheck`, with the errors that dialogs show. */
export const impactCheckOf =
  <Target, Impact>(analyze: (question: ImpactQuestion, target: Target) => Result<Impact, ShownRefusal>) =>
  (project: Project, { id: packageId }: Package, target: Target): Result<Impact, DisplayError> => {
    // Read straight from the store when the check runs, because this is a plain function and not a
    // hook.
    const { catalog } = useCatalogStore.getState()
    return Result.mapError(analyze({ project, packageId, catalog }, target), StoreMutationError.mapCommandFailure)
  }
