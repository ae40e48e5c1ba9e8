import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { DeployTemplateWarning } from '#core/deploy/template/deploy-warnings.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { isOfCalledTransform } from '#core/transforms/transform-checks/transform-validation-error.ts'
import { resourcesBehindReport } from '#core/validation/deployment/named-resources.ts'
import { type Fault, isCounted } from './findings.ts'
import { placeOf } from './place-of.ts'

/**
 * The faults of a package's checks without those that a deployment tells more exactly: bindings are tried with one row,
 * and what it lacks may be missing in others too.
 */
export function withoutSampled(faults: readonly Fault[], ofDeployment: readonly Fault[]): readonly Fault[] {
  const told = new Set(ofDeployment.flatMap((fault) => (isOfEmptyCells(fault) ? placeKey(fault) : [])))
  return told.size === 0 ? faults : faults.filter((fault) => !(isOfSampleRow(fault) && told.has(placeKey(fault))))
}

/** Without references to rows that share an id, where the package is told of these rows: whoever mends them has mended all. */
export function withoutAmbiguousRefs(faults: readonly Fault[]): readonly Fault[] {
  const shared = new Set(
    faults.flatMap(({ family, tier, source }) =>
      family === 'cell' && tier === 'error' && source.cause.kind === 'duplicateId'
        ? sharedIdKey(source.rowType, source.cause.count, source.instanceId)
        : [],
    ),
  )
  if (shared.size === 0) return faults
  return faults.filter(({ family, source }) => {
    const cause = family === 'cell' ? source.cause : undefined
    if (cause?.kind !== 'ambiguousRef' || cause.targetRowType === undefined) return true
    return !shared.has(sharedIdKey(cause.targetRowType, cause.matchCount, cause.refId))
  })
}

const sharedIdKey = (type: PackageTypeKey, count: number, id: string): string =>
  `${PackageTypeKey.toKeyString(type)} ${count} ${id}`

const isOfEmptyCells = ({ source }: Fault): boolean => 'code' in source && source.code === 'emptyCells'

const isOfSampleRow = ({ family, source }: Fault): boolean =>
  family === 'masterData' &&
  source.kind === 'bindingWarning' &&
  source.issue.kind === 'sourceStateWarning' &&
  'row' in source.issue

const placeKey = (fault: Fault): string =>
  JSON.stringify([ProblemSubject.toKeyString(fault.subject), placeOf(fault).inside])

/** The faults that the checks of a package find without a deployment. */
type ToldIn = (bound: ProjectPackage) => readonly Fault[]

/**
 * Of what a deployment finds in a package, that which is not merely a consequence of errors that are told already. One
 * of several that have the same cause always stays.
 */
export function untoldFaults(ofDeployment: readonly Fault[], bound: ProjectPackage, toldIn: ToldIn): readonly Fault[] {
  if (ofDeployment.length === 0) return ofDeployment
  const untold: Fault[] = []
  const inOrder = [
    ...ofDeployment.filter((fault) => !mayFollow(fault)),
    ...ofDeployment.filter((fault) => mayFollow(fault) && !lacksOtherResources(fault)),
    ...ofDeployment.filter(lacksOtherResources),
  ]
  for (const fault of inOrder) {
    if (isToldAtFields(fault, bound, toldIn)) continue
    if (!mayFollow(fault) || !isConsequence(fault, untold, bound, toldIn)) {
      untold.push(missingFieldBehind(fault, bound, toldIn) ?? placedIn(fault, bound))
    }
  }
  const isUnchanged = untold.length === ofDeployment.length && untold.every((fault) => ofDeployment.includes(fault))
  return isUnchanged ? ofDeployment : untold
}

/** Whether each of the fields that nothing fills has an error of its own. */
function isToldAtFields({ subject, source }: Fault, { project }: ProjectPackage, toldIn: ToldIn): boolean {
  if (!('code' in source) || source.code !== 'requiredFieldsUnsent') return false
  const resource = ProblemSubject.toKeyString(subject)
  const told = toldIn(requirePackage(project, subject.packageId))
    .filter((fault) => isCounted(fault) && ProblemSubject.toKeyString(fault.subject) === resource)
    .map((fault) => placeOf(fault).inside)
  return source.fields.every(({ fieldName }) =>
    told.some((place) => place?.kind === 'field' && place.program === undefined && place.parameterName === fieldName),
  )
}

/** The warning that a template has; other faults of a deployment stand for themselves. */
const warningOf = ({ source }: Fault): DeployTemplateWarning | undefined =>
  'warning' in source ? source.warning : undefined

/** Rows cannot be read while their types contradict each other. */
const readsNoRows = ({ source }: Fault): boolean =>
  ('code' in source && source.code === 'deployRowsUnreadable') ||
  ('kind' in source && source.kind === 'packageDeployFailure')

/** A resource outside of namespaces stands in the wrong place, whatever else is wrong in it. */
const mayFollow = (fault: Fault): boolean => {
  const warning = warningOf(fault)
  return (warning !== undefined && warning.kind !== 'unsupportedRootResource') || readsNoRows(fault)
}

function isConsequence(fault: Fault, untold: readonly Fault[], bound: ProjectPackage, toldIn: ToldIn): boolean {
  const { project } = bound
  if (readsNoRows(fault)) {
    return Array.from(project, ({ id }) => toldIn(requirePackage(project, id))).some((faults) =>
      faults.some((told) => isCounted(told) && (told.family === 'typeIssue' || told.family === 'typeDefinition')),
    )
  }
  const warning = warningOf(fault)
  if (warning?.kind === 'transformCallInvalid' && isOfCalledTransform(warning.error)) return true
  if (warning?.kind === 'instanceTypeUnresolved') {
    return toldIn(requirePackage(project, warning.packageId)).some((told) => isOfUnreadableRow(told, warning))
  }
  const key = ProblemSubject.toKeyString(fault.subject)
  const counted = [...toldIn(requirePackage(project, fault.subject.packageId)), ...untold].filter(isCounted)
  const faulty = new Set(counted.map(({ subject }) => ProblemSubject.toKeyString(subject)))
  const missing = missingElements(warning)
  if (missing !== undefined) {
    // Those that should fill the list may be faulty. What else is wrong around it has nothing to do with it.
    return counted.some(({ subject }) => {
      const resource =
        subject.kind === 'masterDataResource' &&
        project.getPackage(subject.packageId)?.masterDataResources.get(subject.resourceId)
      return resource && missing.has(resource.location.modelName)
    })
  }
  return (
    faulty.has(key) ||
    (lacksOtherResources(fault) && counted.some(({ subject }) => subject.kind === 'masterDataResource')) ||
    lacksNamesOf(faulty, warning, bound)
  )
}

const isOfUnreadableRow = (
  { family, source }: Fault,
  warning: DeployTemplateWarning<'instanceTypeUnresolved'>,
): boolean =>
  family === 'package' &&
  source.kind === 'unhostedRow' &&
  source.row.type.packageId === warning.instanceTypePackageId &&
  source.row.type.domainTypeId === warning.instanceTypeId

/**
 * What the resource itself tells of the field that lacks its value, or of the list that lacks its entries. It counts,
 * since nothing is sent without them.
 */
function missingFieldBehind(fault: Fault, { project }: ProjectPackage, toldIn: ToldIn): Fault | undefined {
  const warning = warningOf(fault)
  if (missingElements(warning) === undefined && !lacksValues(warning)) return undefined
  const place = placeKey(fault)
  const told = toldIn(requirePackage(project, fault.subject.packageId)).find(
    (other) => isMissingField(other) && placeKey(other) === place,
  )
  return told && { ...told, tier: 'error' }
}

const isMissingField = ({ family, source }: Fault): boolean =>
  family === 'masterData' && source.kind === 'bindingWarning' && source.issue.kind === 'requiredPropertyMissing'

const lacksValues = (warning: DeployTemplateWarning | undefined): boolean =>
  warning !== undefined && 'reports' in warning && warning.reports.every(({ kind }) => kind === 'requiredFieldMissing')

/** The models of entries that a list must have, when the warning is about nothing else. */
function missingElements(warning: DeployTemplateWarning | undefined): ReadonlySet<string> | undefined {
  if (warning === undefined || !('reports' in warning)) return undefined
  const models = warning.reports.flatMap((report) => {
    const type = report.kind === 'noResourceForElement' ? CatalogTypeParser.parse(report.elementType) : undefined
    return type?.terminal.kind === 'model' ? [type.terminal.model] : []
  })
  return models.length === warning.reports.length ? new Set(models) : undefined
}

/** Requests lack the names of resources that are faulty themselves. */
const lacksNamesOf = (
  faulty: ReadonlySet<string>,
  warning: DeployTemplateWarning | undefined,
  bound: ProjectPackage,
): boolean =>
  warning !== undefined &&
  'reports' in warning &&
  warning.reports.every((report) =>
    Array.from(resourcesBehindReport(report, bound)).some((subject) => faulty.has(subject)),
  )

const KEY_REPORTS: ReadonlySet<MasterDataBuildWarning['kind']> = new Set([
  'transformResourceKeyMissing',
  'transformResourceRefUnresolved',
  'resourceKeyResolutionSkipped',
  'zuqKeyParentKeyResolutionSkipped',
  'noResourceForElement',
])

/** Names and rows are missing that other resources should give. */
function lacksOtherResources(fault: Fault): boolean {
  const warning = warningOf(fault)
  return warning !== undefined && 'reports' in warning && warning.reports.every(({ kind }) => KEY_REPORTS.has(kind))
}

/** What is no fault in the package that holds it concerns the package that cannot be sent. */
function placedIn(fault: Fault, { pkg }: ProjectPackage): Fault {
  const warning = warningOf(fault)
  if (warning === undefined || fault.subject.packageId === pkg.id) return fault
  const subject = { kind: 'package', packageId: pkg.id } as const
  return { family: 'package', subject, tier: 'error', source: { kind: 'deployWarning', counted: true, warning } }
}
