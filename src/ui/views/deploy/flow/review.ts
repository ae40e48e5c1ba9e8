import type { Catalog } from '#core/catalog/catalog.ts'
import type { DeployTemplatePreparation } from '#core/deploy/template/preparation/template-preparation.ts'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import { sendersOfRows } from '#core/editing/domain-type/views/type-usages.ts'
import type { StackCandidate } from '#core/model/package-sources/stack-name.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { refusalsOf, remarksOf } from '#core/project-report/refusals.ts'
import type { DeployAllEntry } from './deploy-entries.ts'
import type { DeployScope } from './deploy-phase.ts'

type ReviewRequest = {
  readonly project: Project
  readonly catalog: Catalog
  readonly scope: DeployScope
  schedule(compute: () => void): Promise<void>
  /** False ends the preparation. */
  onProgress(done: number, total: number): boolean
}

/**
 * The entries of a review, dependencies first. Each template is built by itself, so that the window answers in between.
 * Nothing when the project has no such package, or nobody waits any more.
 */
export async function prepareDeployReview(request: ReviewRequest): Promise<readonly DeployAllEntry[] | undefined> {
  const { project, catalog, scope, schedule, onProgress } = request
  const packages = project.dependencyGraph.sortDependenciesFirstStable()
  const isSent = ({ id }: Package): boolean => scope.kind === 'all' || id === scope.packageId
  const sent = packages.filter(isSent)
  if (scope.kind === 'package' && sent.length === 0) return undefined
  const unlistedPackages = packages.filter((pkg) => !isSent(pkg)).map(candidateOf)
  const entries: DeployAllEntry[] = []
  for (const pkg of sent) {
    if (!onProgress(entries.length, sent.length)) return undefined
    await schedule(() => {
      entries.push({
        ...entryOfPackage({ project, catalog, pkg }),
        previewOptional: scope.kind === 'package',
        unlistedPackages,
      })
    })
  }
  return onProgress(sent.length, sent.length) ? entries : undefined
}

/** A package is sent into the stack of its name. */
const candidateOf = ({ id, name }: Package): StackCandidate => ({ packageId: id, packageName: name, stackName: name })

function entryOfPackage(built: DeployedPackage): Omit<DeployAllEntry, 'previewOptional' | 'unlistedPackages'> {
  const { id: packageId, name: packageName } = built.pkg
  const preparation = withoutComparedLosses(prepareDeployTemplatePreview(built).sendPreparation)
  const isSent = preparation.kind === 'ready'
  return {
    packageId,
    packageName,
    stackName: packageName,
    stackNameFrom: 'package',
    preparation,
    isPreviewWaived: false,
    toCorrect: [...new Set(refusalsOf(built).map(({ place }) => place.subject.packageId))],
    hasWarnings: isSent && remarksOf(preparation, built).some(({ tier }) => tier !== 'notice'),
    warningsAcknowledged: false,
    rowSenders: preparation.kind === 'noResources' ? [...sendersOfRows(built.project, built.pkg)] : [],
    keepsStack: false,
    changeSetState: { status: isSent ? 'idle' : 'skipped' },
    deployState: { status: isSent ? 'pending' : 'skipped' },
  }
}

/**
 * What a namespace loses because its tables are empty is seen in the comparison, row by row. Where it never had any, nobody
 * is asked to tick it.
 */
function withoutComparedLosses(preparation: DeployTemplatePreparation): DeployTemplatePreparation {
  if (preparation.kind !== 'ready') return preparation
  const { template } = preparation
  const warnings = template.warnings.filter(({ kind }) => kind !== 'namespaceWithoutMasterData')
  return warnings.length === template.warnings.length
    ? preparation
    : { ...preparation, template: { ...template, warnings } }
}
