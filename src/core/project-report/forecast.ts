import { projectGapsOf } from '#core/deploy/template/preparation/project-gaps.ts'
import { DeployPreflight, prepareDeployProject } from '#core/deploy/template/preparation/project-preparation.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { DeployFault } from '#core/validation/deployment/deploy-fault.ts'
import { deployFaults } from '#core/validation/deployment/deploy-faults.ts'
import { findingKey } from '#core/validation/identities/finding-key.ts'
import { cachedComputeWeakChain, peekWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { ProjectFault, ReportedProject } from './project-faults.ts'

export type Operation = 'deploy' | 'generation'

/** What the button of an operation would say now. */
export type Forecast = {
  readonly outcome: 'passes' | 'refused' | 'nothingToRun'
  readonly refusals: readonly ProjectFault[]
  readonly warnings: readonly ProjectFault[]
}

type Question = Omit<ReportedProject, 'run'> & { readonly operation: Operation }

const forecasts = new WeakChainCache<Forecast>()

/** The same object for the same question. Nothing for the generation, which only its own run can judge. */
export const forecastOf = (question: Question): Forecast | undefined =>
  question.operation === 'deploy'
    ? cachedComputeWeakChain(forecasts, inputsOf(question), '', () => deployForecast(question))
    : undefined

/** The same as far as it was made before. */
export const peekForecast = (question: Question): Forecast | undefined =>
  question.operation === 'deploy' ? peekWeakChain(forecasts, inputsOf(question), '') : undefined

const inputsOf = ({ project, catalog, load }: Question) => [project, catalog, load]

/** Judged as "Deploy all…" and the commands do. */
function deployForecast({ project, catalog, load }: Question): Forecast {
  if (project.packages.isEmpty) return { outcome: 'refused', refusals: [{ kind: 'noPackages' }], warnings: [] }
  const { entries, preflight } = prepareDeployProject(project, catalog)
  const found = entries.map(({ packageId, preparation }) =>
    deployFaults(preparation, { ...requirePackage(project, packageId), catalog }),
  )
  const refusals: readonly ProjectFault[] = [
    ...projectGapsOf(load).map((gap): ProjectFault => ({ kind: 'gap', gap })),
    ...preflight.stackNameRefusals.map((refusal): ProjectFault => ({ kind: 'stackName', refusal })),
    ...distinctFaults(found.flatMap(({ blocking }) => blocking)),
  ]
  const warnings = distinctFaults(found.flatMap(({ others }) => others.filter(({ tier }) => tier === 'warning')))
  if (refusals.length > 0) return { outcome: 'refused', refusals, warnings }
  return { outcome: DeployPreflight.sendsNothing(preflight) ? 'nothingToRun' : 'passes', refusals, warnings }
}

/** What keeps several packages back is told once. */
const distinctFaults = (faults: readonly DeployFault[]): readonly ProjectFault[] =>
  Array.from(new Map(faults.map((fault) => [identityOf(fault), fault])).values(), (fault) => ({ kind: 'fault', fault }))

/** The same whichever package is judged. */
function identityOf({ source, ...fault }: DeployFault): unknown {
  switch (source.kind) {
    case 'finding':
      return findingKey(source.finding.subject, source.finding.source)
    case 'warning':
      return source.warning
    case 'rowId':
      return source.finding
    default:
      return fault
  }
}
