/** How many errors are told in a package, by what people open to mend them. */
export type PackageValidationCounts = {
  readonly resourceErrorCount: number
  readonly domainTypeErrorCount: number
  readonly actionTransformErrorCount: number
  /** Rows whose type the package cannot read. */
  readonly instanceErrorCount: number
  readonly uiComponentErrorCount: number
  readonly packageIssueCount: number
  /** Errors in the cells of rows. */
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
}

export const validationVerdictOf = (count: number): ValidationVerdict => (count > 0 ? 'issues' : 'clear')
