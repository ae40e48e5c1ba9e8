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
