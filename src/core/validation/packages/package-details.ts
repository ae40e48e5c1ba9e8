import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { Finding } from './findings.ts'
import type { MasterDataRowErrorTable } from './row-error-tables.ts'
import type { PackageValidationCounts } from './validation-counts.ts'

/** All that is wrong in one package. What an edit leaves alone is the same object after it, down to the single list. */
export type PackageValidationDetails = {
  /** The heaviest first. */
  readonly findingsOf: (subject: ProblemSubject) => readonly Finding[]
  /** By the text key of the rows' type; only types whose rows have errors or warnings. */
  readonly tables: ReadonlyMap<string, MasterDataRowErrorTable>
  readonly counts: PackageValidationCounts
}
