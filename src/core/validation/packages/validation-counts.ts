import {
  type DiagnosticTypeLabel,
  diagnosticTypeLabel,
  projectCanonicalTypeLabel,
} from '#core/model/canonical-types/type-labels.ts'
import type { Project } from '#core/model/project/project.ts'
import type { UnresolvedRowsReason } from '#core/rows/composition/row-composition.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'

/** How many errors a package has, by what people open to mend them. */
export type PackageValidationCounts = {
  readonly resourceErrorCount: number
  readonly domainTypeErrorCount: number
  readonly actionTransformErrorCount: number
  /** Rows whose type the package cannot read. */
  readonly instanceErrorCount: number
  readonly uiComponentErrorCount: number
  readonly packageIssueCount: number
  /** Rows with an error in one of their cells. */
  readonly masterDataRowErrorCount: number
}

export type ValidationVerdict = 'issues' | 'clear'

const ZERO: PackageValidationCounts = {
  resourceErrorCount: 0,
  domainTypeErrorCount: 0,
  actionTransformErrorCount: 0,
  instanceErrorCount: 0,
  uiComponentErrorCount: 0,
  packageIssueCount: 0,
  masterDataRowErrorCount: 0,
}

export const PackageValidationCounts = {
  zero: ZERO,

  add: (a: PackageValidationCounts, b: PackageValidationCounts): PackageValidationCounts => ({
    resourceErrorCount: a.resourceErrorCount + b.resourceErrorCount,
    domainTypeErrorCount: a.domainTypeErrorCount + b.domainTypeErrorCount,
    actionTransformErrorCount: a.actionTransformErrorCount + b.actionTransformErrorCount,
    instanceErrorCount: a.instanceErrorCount + b.instanceErrorCount,
    uiComponentErrorCount: a.uiComponentErrorCount + b.uiComponentErrorCount,
    packageIssueCount: a.packageIssueCount + b.packageIssueCount,
    masterDataRowErrorCount: a.masterDataRowErrorCount + b.masterDataRowErrorCount,
  }),

  total: (counts: PackageValidationCounts): number => Object.values(counts).reduce((sum, count) => sum + count, 0),

  verdict: (counts: PackageValidationCounts): ValidationVerdict =>
    validationVerdictOf(PackageValidationCounts.total(counts)),
}

export const validationVerdictOf = (count: number): ValidationVerdict => (count > 0 ? 'issues' : 'clear')

/** How messages name a type whose rows cannot be put together. */
export function unresolvedRowsTypeLabel(
  project: Project,
  typeId: DomainTypeId,
  reason: UnresolvedRowsReason,
): DiagnosticTypeLabel {
  const labelIn = (packageId: PackageId): DiagnosticTypeLabel => {
    const definer = project.getPackage(packageId)
    return definer === undefined ? { kind: 'unresolved', typeId } : diagnosticTypeLabel(definer, typeId, project)
  }
  switch (reason.kind) {
    case 'definerMissing':
      return labelIn(reason.definerPackageId)
    case 'definerDoesNotDefine':
      return labelIn(reason.definer.packageId)
    case 'noDefinerInScope':
    case 'multipleDefinersInScope':
      return projectCanonicalTypeLabel(project, typeId)
    default:
      return assertNever(reason)
  }
}
