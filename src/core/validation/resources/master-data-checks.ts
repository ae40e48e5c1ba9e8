import { analyzeMasterDataResourceCandidate, packageMasterDataAnalysis } from '#core/deploy/rows/package-analysis.ts'
import { sendsNoRows } from '#core/deploy/rows/rowless-resources.ts'
import { resourcesWithoutParent } from '#core/model/bound-resources/lost-parents.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { ValidationTier } from '#core/rows/checks/cell-causes.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { isSpread } from '#core/rows/row-scopes/listed-parents.ts'
import type { ResourceAnalysis } from '#core/transforms/binding-checks/analysis/resource-analysis.ts'
import type { BindingValidationError } from '#core/transforms/binding-checks/binding-issues.ts'
import {
  type BindingValidationWarning,
  collectResourceLevelWarnings,
  type SourceStateWarning,
} from '#core/transforms/binding-checks/binding-warnings.ts'
import { ResourceRefJudgementRules } from '#core/transforms/binding-checks/resources/reference-judgement.ts'
import { masterDataResourceDiagnostics } from '#core/transforms/binding-checks/resources/resource-diagnostics.ts'
import {
  type ResourceQuestion,
  resourceMountOccurrence,
  resourceReferenceFact,
} from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { inoperableBindingMounts } from '#core/transforms/binding-checks/resources/stored-binding-mounts.ts'
import { isOfCalledTransform } from '#core/transforms/transform-checks/transform-validation-error.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { assertNever } from '#core/values/invariant.ts'
import { isSameData } from '#core/values/json/static-value.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { type MasterDataProblemSource, masterDataResourceBindingProblems } from './resource-problems.ts'

const faultsOfPackages = new WeakChainCache<readonly Fault[]>()

/** What is wrong with the master data resources of a package as they are written, whatever their rows hold. */
export function masterDataFaults({ bound, catalog }: CheckedPackage): readonly Fault[] {
  const { pkg, project } = bound
  if (pkg.masterDataResources.isEmpty) return NO_FAULTS
  const { analyses } = packageMasterDataAnalysis({ catalog, pkg, project })
  const withRows = pkg.masterDataResources.toArray().filter((resource) => hasRows(resource, bound))
  const unsent = pkg.masterDataResources.toArray().filter((resource) => sendsNoRows(resource, bound))
  const spread = pkg.masterDataResources
    .toArray()
    .filter((resource) =>
      masterDataResourceDiagnostics({ catalog, pkg, project, resource }).some(
        (diagnostic) => diagnostic.code === 'listedParents' && isSpread(diagnostic, project),
      ),
    )
  const variant = JSON.stringify([pkg.id, ...[withRows, unsent, spread].map((group) => group.map(({ id }) => id))])
  return cachedComputeWeakChain(faultsOfPackages, [project.structure, catalog, analyses], variant, () =>
    pkg.masterDataResources.toArray().flatMap((resource) => {
      const analysis = analyses.get(resource.id)
      return analysis === undefined ? [] : faultsOf({ catalog, pkg, project, resource }, analysis, bound)
    }),
  )
}

/** The same for one resource, also for a draft that stands among the stored ones. */
export const masterDataResourceFaults = (question: ResourceQuestion): readonly Fault[] =>
  faultsOf(
    question,
    analyzeMasterDataResourceCandidate(question),
    requirePackageRevision(question.project, question.pkg),
  )

function faultsOf(
  question: ResourceQuestion,
  analysis: ResourceAnalysis,
  bound: CheckedPackage['bound'],
): readonly Fault[] {
  const { pkg, resource } = question
  const subject: ProblemSubject = { kind: 'masterDataResource', packageId: pkg.id, resourceId: resource.id }
  const mount = resourceMountOccurrence(question)
  const bindingMounts = inoperableBindingMounts(resource, bound)
  const told = new Set(
    bindingMounts.flatMap(({ directSources }) => Array.from(directSources.values(), ({ sourceKey }) => sourceKey)),
  )
  const ofAnalysis = masterDataResourceBindingProblems(analysis)
  const sources: readonly (MasterDataProblemSource | undefined)[] = [
    mount,
    ...bindingMounts.map(({ directSources: _, ...fault }) => fault),
    analysis.placementMismatch,
    analysis.zuqMountError && { kind: 'zuqMountInvalid', fault: analysis.zuqMountError },
    ...ofAnalysis,
    ...resourceWarnings(question, told)
      .filter(
        (issue) => !ofAnalysis.some((source) => source.kind === 'bindingWarning' && tellsSame(source.issue, issue)),
      )
      .map((issue) => ({ kind: 'bindingWarning' as const, issue })),
  ]
  const isUnsent = sendsNoRows(resource, bound)
  return sources.flatMap((source): readonly Fault[] => {
    if (source === undefined || missesLostChildren(source, question) || missesUnreadRows(source, question, bound))
      return []
    const judged = tierOf(source, analysis)
    const tier = judged === 'error' && isUnsent && isOfRows(source) ? 'warning' : judged
    const fault = { family: 'masterData', subject, tier, source } as const
    // A mount that is taken over is mended where it is written.
    return [source === mount && mount.diagnostic.mountOwner !== undefined ? { ...fault, isCounted: false } : fault]
  })
}

/** The analysis also knows which other property has taken the name of the one that a field reads. */
function tellsSame(found: BindingValidationWarning, issue: BindingValidationWarning): boolean {
  if (!('nameTaken' in found)) return isSameData(found, issue)
  const { nameTaken: _, ...rest } = found
  return isSameData(rest, issue)
}

/** The list is empty because the resources that fill it have lost their parent, and these tell it. */
function missesLostChildren(source: MasterDataProblemSource, { catalog, pkg, resource }: ResourceQuestion): boolean {
  if (source.kind !== 'bindingWarning' || source.issue.kind !== 'requiredPropertyMissing') return false
  const field = catalog.getModelFor(resource.location)?.getProperty(source.issue.parameterName)
  return resourcesWithoutParent(pkg, field?.parsedType).length > 0
}

/** There are rows, but what is wrong with them or with their type keeps them from being read. */
const missesUnreadRows = (
  source: MasterDataProblemSource,
  { resource }: ResourceQuestion,
  bound: CheckedPackage['bound'],
): boolean =>
  source.kind === 'bindingWarning' && source.issue.kind === 'domainInstanceUnavailable' && hasRows(resource, bound)

/** Whether its type has any, sound or not. */
function hasRows({ ownMountPath }: MasterDataResource, bound: CheckedPackage['bound']): boolean {
  if (ownMountPath === undefined) return false
  const type = bound.resolveMountPathToTypeResolution(ownMountPath)?.resolution.canonicalType
  if (type === undefined) return true
  const rows = composeProjectRows(bound.project, type)
  return rows.kind === 'unresolved' || rows.composition.conflicts.length + rows.composition.rows.length > 0
}

/** Whether a deployment refuses it only for a row that it sends. */
function isOfRows(source: MasterDataProblemSource): boolean {
  if (source.kind === 'bindingError') return ERRORS_OF_ROWS.has(source.issue.code)
  return (
    source.kind === 'bindingMountUnresolved' ||
    (source.kind === 'bindingWarning' && source.issue.kind === 'sourceStateWarning')
  )
}

const ERRORS_OF_ROWS: ReadonlySet<BindingValidationError['code']> = new Set([
  'bindingTypeIncompatible',
  'keyBindingMissing',
  'valueTypeMismatch',
])

function resourceWarnings(
  question: ResourceQuestion,
  toldMounts: ReadonlySet<string>,
): readonly BindingValidationWarning[] {
  const { catalog, resource, project } = question
  const diagnostics = masterDataResourceDiagnostics(question).filter(
    (diagnostic) => diagnostic.code !== 'listedParents' || isSpread(diagnostic, project),
  )
  return [
    ...collectResourceLevelWarnings(diagnostics, toldMounts),
    ...ResourceRefJudgementRules.judge(resource, resourceReferenceFact(question).lookup?.resource, catalog),
  ]
}

function tierOf(source: MasterDataProblemSource, { hiddenModelFields }: ResourceAnalysis): ValidationTier {
  switch (source.kind) {
    case 'bindingError': {
      const { issue } = source
      // The backend may know more actions than the catalog: a deployment warns of them, and sends them.
      if (issue.code === 'unknownAction') return 'warning'
      // The called transform tells it as an error.
      return issue.code === 'transformInvalid' && isOfCalledTransform(issue.transformError) ? 'notice' : 'error'
    }
    case 'programPlacement':
    case 'bindingMountUnresolved':
    case 'mountPathUnresolved':
    case 'zuqMountInvalid':
    case 'mountRefused':
    case 'deployProblem':
      return 'error'
    case 'resourceStructure': {
      const site = source.programSite
      return site?.kind === 'actionProperty' && hiddenModelFields.has(site.propertyName) ? 'warning' : 'error'
    }
    case 'bindingWarning': {
      const { issue } = source
      // The deployment refuses fields that read a property or call a transform which is gone.
      const isRefused = issue.kind === 'sourceStateWarning' && REFUSED_STATES.includes(issue.code)
      if (!isRefused) {
        return WARNING_TIERS[issue.kind] ?? 'warning'
      }
      return hiddenModelFields.has(BindingParameterPath.topLevelName(BindingParameterPath.trusted(issue.parameterName)))
        ? 'warning'
        : 'error'
    }
    default:
      return assertNever(source)
  }
}

const REFUSED_STATES: readonly SourceStateWarning['code'][] = ['bindingSourceUnresolvable', 'transformNotFound']

/** Other kinds are warnings. */
const WARNING_TIERS: Partial<Record<BindingValidationWarning['kind'], ValidationTier>> = {
  // The deployment refuses a program for a field that the model lacks.
  orphanActionProperty: 'error',
  // Without rows there is nothing to try the bindings on.
  domainInstanceUnavailable: 'notice',
}
