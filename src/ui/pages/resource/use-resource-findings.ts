import { useCallback, useEffect, useMemo, useState } from 'react'
import type { EditedResource } from '#core/editing/resources/edited-fields.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { REF_SEVERITY } from '#core/rows/checks/validation-tiers.ts'
import { type Fault, Finding } from '#core/validation/packages/findings.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { usePackageValidation } from '#ui/shell/hooks/use-package-validation.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import type { JudgedEdit } from './draft-store.ts'
import type { ResourceDraft } from './use-resource-draft.ts'

/** What is wrong with the resource of a page, by when it matters. */
export type ResourceFindings = {
  /** For these the draft is refused. */
  readonly refusals: readonly Finding[]
  /** Set when nobody can judge the draft. */
  readonly failure?: ApplicationError | undefined
  /** All else that the resource itself can mend. */
  readonly toCorrect: readonly Finding[]
  /** What only a deployment finds, in the resource as it was last applied. */
  readonly whenDeploying: readonly Finding[]
}

type Judged<Resource extends EditedResource> = Pick<JudgedEdit<Resource>, 'project' | 'pkg' | 'catalog'> & {
  readonly resource: Resource
}

/** What pages of master data and of player data ask differently. The same object as long as the subject is the same. */
export type FindingRules<Resource extends EditedResource, Problem extends object> = {
  readonly subject: ProblemSubject
  /** All that is wrong with a draft. */
  readonly faultsOf: (judged: Judged<Resource>) => readonly Fault[]
  /** Something for which a draft is refused. */
  readonly refusalOf: (problem: Problem) => Fault
}

const NONE: readonly Finding[] = []

export function useResourceFindings<Resource extends EditedResource, Problem extends object>(
  { resource, isDirty, outcome }: ResourceDraft<Resource, Problem>,
  { subject, faultsOf, refusalOf }: FindingRules<Resource, Problem>,
): ResourceFindings {
  const { pkg } = usePackagePage()
  const validation = usePackageValidation(pkg.id, { priority: true })
  const stored = validation?.details.findingsOf(subject) ?? NONE
  const ofDraft = useDraftFindings(resource, isDirty, faultsOf)
  const judged = outcome?.status === 'done' ? outcome.value : undefined
  return useMemo(() => {
    const refusals = judged?.kind === 'bindingFailure' ? judged.errors.map(refusalOf).map(Finding.of) : NONE
    const told = new Set(refusals.map(({ key }) => key))
    const present = isDirty ? ofDraft : stored.filter((finding) => !isOfDeployment(finding))
    return {
      refusals,
      failure: judged?.kind === 'schemaFailure' ? judged.cause : undefined,
      toCorrect: (present ?? NONE).filter(({ key }) => !told.has(key)),
      whenDeploying: stored.filter(isOfDeployment),
    }
  }, [judged, isDirty, ofDraft, stored, refusalOf])
}

const isOfDeployment = ({ source }: Finding): boolean => 'kind' in source && source.kind === 'deployProblem'

/** Those of the last revision that was judged, so that none blinks while somebody types. */
function useDraftFindings<Resource extends EditedResource>(
  resource: Resource,
  isDirty: boolean,
  faultsOf: (judged: Judged<Resource>) => readonly Fault[],
): readonly Finding[] | undefined {
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const question = useMemo(
    () => (isDirty ? { project, pkg, catalog, resource } : undefined),
    [isDirty, project, pkg, catalog, resource],
  )
  const [found] = useState(() => new WeakMap<Judged<Resource>, readonly Finding[]>())
  const judge = useCallback(
    (judged: Judged<Resource>) =>
      cachedCompute(found, judged, () =>
        faultsOf(judged)
          .map(Finding.of)
          .toSorted((a, b) => REF_SEVERITY[b.tier] - REF_SEVERITY[a.tier]),
      ),
    [found, faultsOf],
  )
  const computation = useScheduledComputation(question, judge, {
    peek: useCallback((judged: Judged<Resource>) => found.get(judged), [found]),
    priority: true,
  })
  const present = computation?.status === 'done' ? computation.value : undefined
  const [last, setLast] = useState<readonly Finding[]>()
  useEffect(() => {
    if (present !== undefined) setLast(present)
  }, [present])
  return present ?? last
}
