import type { Catalog } from '#core/catalog/catalog.ts'
import {
  type DeployProjectEntry,
  type DeployProjectPreparation,
  prepareDeployProject,
} from '#core/deploy/template/preparation/project-preparation.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type Forecast, forecastOf } from '#core/project-report/forecast.ts'
import type { PackageReport } from '#core/project-report/package-report.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { textHash } from '#core/values/names/text-hash.ts'
import { type PublishObstacles, publishObstacles } from './publish-refusals.ts'
import { type SimpleTableGroup, visibleSimpleTableGroups } from './simple-tables.ts'
import { type TableMistakes, tableMistakesOf } from './table-mistakes.ts'

/** What simple mode reads of one revision of a project. */
export type JudgedGame = TableMistakes & {
  readonly groups: readonly SimpleTableGroup[]
  readonly features: ReadonlySet<PackageId>
  readonly outcome: Forecast['outcome']
  readonly obstacles: PublishObstacles
  readonly preflight: DeployProjectPreparation['preflight']
  /** Of all packages that send something, or would if nothing kept them back. */
  readonly revisions: ReadonlyMap<PackageId, string>
}

type Question = {
  readonly project: Project
  readonly catalog: Catalog
  readonly load: readonly Diagnostic[]
  readonly reportOf: (pkg: Package) => Pick<PackageReport, 'subjects' | 'findingsOf'>
}

/** Takes a moment, unless all of this was judged before. */
export function judgeGame({ project, catalog, load, reportOf }: Question): JudgedGame {
  const packages = Array.from(project)
  const forecast = forecastOf({ project, catalog, load, operation: 'deploy' })
  const { preflight, entries } = prepareDeployProject(project, catalog)
  const groups = visibleSimpleTableGroups(project, catalog)
  return {
    ...tableMistakesOf(project, packages.map(reportOf), groups),
    groups,
    features: new Set(packages.filter(({ isEditable }) => !isEditable).map(({ id }) => id)),
    outcome: forecast.outcome,
    obstacles: publishObstacles(project, forecast),
    preflight,
    revisions: deployedRevisions(entries),
  }
}

/** Of all packages that send something, or would if nothing kept them back. */
export const deployedRevisions = (entries: readonly DeployProjectEntry[]): ReadonlyMap<PackageId, string> =>
  new Map(entries.flatMap(revisionOf))

/** No text has this one: what is kept back differs from all that was sent. */
const KEPT_BACK = ''

function revisionOf({ packageId, preparation }: DeployProjectEntry): readonly (readonly [PackageId, string])[] {
  if (preparation.kind === 'noResources') return []
  return [[packageId, preparation.kind === 'ready' ? templateRevision(packageId, preparation.template) : KEPT_BACK]]
}

type SentText = { readonly yaml: string }

/**
 * Texts stay the same over most edits, and comparing them takes far less than their hash. They are large, and go with
 * their project.
 */
const lastTexts = new Map<PackageId, { readonly sent: WeakRef<SentText>; readonly revision: string }>()

/** The same for the same text, whenever and wherever it was made. */
export function templateRevision(packageId: PackageId, sent: SentText): string {
  const last = lastTexts.get(packageId)
  const revision = last?.sent.deref()?.yaml === sent.yaml ? last.revision : textHash(sent.yaml)
  lastTexts.set(packageId, { sent: new WeakRef(sent), revision })
  return revision
}
