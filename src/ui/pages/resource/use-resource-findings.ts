import { useCallback, useEffect, useMemo, useState } from 'react'
import type { EditedResource } from '#core/editing/resources/edited-fields.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { REF_SEVERITY } from '#core/rows/checks/validation-tiers.ts'
import { type Fault, Finding } from '#core/validation/packages/findings.ts'
import { isDeployProblem } from '#core/validation/resources/deploy-problems.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { QUIET_DEPLOYMENT_MS, usePackageValidation } from '#ui/shell/hooks/use-package-validation.ts'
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
  /** What only a deployment finds. */
  readonly whenDeploying: readonly Finding[]
  /** Which revision of the resource these are about: building all master data waits until nobody types. */
  readonly deployedAs: DeployedRevision
  /** What only the generator of the game's code finds, in the resource as it was last applied. */
  readonly inCode: readonly Finding[]
  readonly isCodeCurrent: boolean
}

type DeployedRevision = 'shown' | 'lastChecked' | 'lastApplied'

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
  /** What is wrong with a draft when a deployment judges it as well; absent for what is not sent. */
  readonly deployFindingsOf?: (edit: JudgedEdit<Resource>) => readonly Finding[]
}

const NONE: readonly Finding[] = []

export function useResourceFindings<Resource extends EditedResource, Problem extends object>(
  draft: ResourceDraft<Resource, Problem>,
  { subject, faultsOf, refusalOf, deployFindingsOf = noFindings }: FindingRules<Resource, Problem>,
): ResourceFindings {
  const { resource, isDirty, outcome } = draft
  const { pkg } = usePackagePage()
  const validation = usePackageValidation(pkg.id, { priority: true })
  const all = validation?.details.findingsOf(subject) ?? NONE
  const { stored, inCode } = useMemo(
    () => ({ stored: all.filter((finding) => !isOfCode(finding)), inCode: all.filter(isOfCode) }),
    [all],
  )
  const isCodeCurrent = validation?.isGenerationCurrent === true && !isDirty
  const ofDraft = useDraftFindings(resource, isDirty, faultsOf)
  const judged = outcome?.status === 'done' ? outcome.value : undefined
  const isStoredCurrent = validation?.isDeploymentCurrent === true
  const deployed = useDraftDeployment(draft, deployFindingsOf, isStoredCurrent)
  return useMemo(() => {
    const refusals = judged?.kind === 'bindingFailure' ? judged.errors.map(refusalOf).map(Finding.of) : NONE
    const told = new Set(refusals.map(({ key }) => key))
    const { found = stored, deployedAs = isDirty ? 'lastApplied' : isStoredCurrent ? 'shown' : 'lastChecked' } =
      deployed ?? {}
    const present = isDirty ? asDeployed(ofDraft ?? NONE, found) : stored.filter((finding) => !isOfDeployment(finding))
    return {
      refusals,
      failure: judged?.kind === 'schemaFailure' ? judged.cause : undefined,
      toCorrect: present.filter(({ key }) => !told.has(key)),
      whenDeploying: found.filter(isOfDeployment),
      deployedAs,
      inCode,
      isCodeCurrent,
    }
  }, [judged, isDirty, ofDraft, stored, refusalOf, deployed, isStoredCurrent, inCode, isCodeCurrent])
}

const isOfDeployment = ({ family, source }: Finding): boolean => family === 'deployment' || isDeployProblem(source)

const isOfCode = ({ family }: Finding): boolean => family === 'generation'

const noFindings = () => NONE

/** What a deployment refuses is an error in a draft, too. */
function asDeployed(ofDraft: readonly Finding[], deployed: readonly Finding[]): readonly Finding[] {
  const refused = new Set(deployed.flatMap(({ tier, key }) => (tier === 'error' ? [key] : [])))
  return ofDraft
    .map((finding) => (refused.has(finding.key) ? Finding.of({ ...finding, tier: 'error' }) : finding))
    .toSorted(worstFirst)
}

const worstFirst = (a: Fault, b: Fault): number => REF_SEVERITY[b.tier] - REF_SEVERITY[a.tier]

/**
 * What a deployment finds in the draft, once nobody types. It stays until the draft, or the resource to which it was
 * applied, is judged anew; nothing before and after that.
 */
function useDraftDeployment<Resource extends EditedResource, Problem extends object>(
  { pending, outcome }: ResourceDraft<Resource, Problem>,
  deployFindingsOf: (edit: JudgedEdit<Resource>) => readonly Finding[],
  isStoredCurrent: boolean,
): { readonly found: readonly Finding[]; readonly deployedAs: DeployedRevision } | undefined {
  const [found] = useState(() => new WeakMap<JudgedEdit<Resource>, readonly Finding[]>())
  const isAdmitted = outcome?.status === 'done' && outcome.value.kind === 'admitted'
  const computation = useScheduledComputation(
    isAdmitted ? pending : undefined,
    useCallback(
      (edit: JudgedEdit<Resource>) => cachedCompute(found, edit, () => attempted(edit, deployFindingsOf)),
      [found, deployFindingsOf],
    ),
    {
      peek: useCallback((edit: JudgedEdit<Resource>) => found.get(edit), [found]),
      quietPeriodMs: QUIET_DEPLOYMENT_MS,
    },
  )
  const present = computation?.status === 'done' ? computation.value : undefined
  const isOver = pending === undefined && isStoredCurrent
  const [last, setLast] = useState<readonly Finding[]>()
  useEffect(() => {
    if (present !== undefined || isOver) setLast(present)
  }, [present, isOver])
  return useMemo(() => {
    if (present !== undefined) return { found: present, deployedAs: 'shown' }
    return last === undefined || isOver ? undefined : { found: last, deployedAs: 'lastChecked' }
  }, [present, last, isOver])
}

/** A fault of the check keeps nobody from the draft. */
function attempted<Edit>(edit: Edit, findingsOf: (edit: Edit) => readonly Finding[]): readonly Finding[] {
  try {
    return findingsOf(edit)
  } catch (error) {
    console.error('The deployment of a draft could not be tried:', error)
    return NONE
  }
}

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
    (judged: Judged<Resource>) => cachedCompute(found, judged, () => faultsOf(judged).map(Finding.of)),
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
