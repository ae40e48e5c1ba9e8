import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { OwnedStructureOccurrence } from '#core/model/resources/master-data/resource-structure.ts'
import type { BindingValidationError, BindingValidationResult } from '#core/transforms/binding-checks/binding-issues.ts'
import type { BindingValidationWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import type { CallError } from '#core/transforms/binding-checks/invocation-validation.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { DocumentProgram } from './binding-document.ts'

type Findings = Pick<BindingValidationResult, 'errors' | 'warnings'>

/** A finding at the program that it is about. */
export type ProgramSiteFinding =
  | { readonly kind: 'bindingError'; readonly issue: BindingValidationError; readonly scope: ProgramScope }
  | { readonly kind: 'bindingWarning'; readonly issue: BindingValidationWarning; readonly scope: ProgramScope }
  | (OwnedStructureOccurrence & { readonly programSite: ProgramScope })

export type ProgramCheck = Findings & {
  readonly callErrors?: readonly CallError[]
}

export type ScopedCallError = CallError & { readonly scope: ProgramScope }

/** What checks of all programs of a resource have found. */
export type ProgramIssues = Findings & {
  /** The same findings by program. */
  readonly programSites: readonly ProgramSiteFinding[]
  /** Errors of the calls that programs make, each as often as it is there. */
  readonly callErrors: readonly ScopedCallError[]
  /** Findings that belong to no program. */
  readonly unplaced: Findings
}

export function collectProgramIssues(
  programs: readonly DocumentProgram[],
  check: (program: DocumentProgram) => ProgramCheck,
): ProgramIssues {
  if (programs.length === 0) return NO_PROGRAMS
  const checked = programs.map((program) => {
    const { errors, warnings, ...rest } = check(program)
    const { scope, actionProperty } = program
    return {
      ...rest,
      scope,
      errors: errors.map((error) => atActionProperty(error, actionProperty)),
      warnings: warnings.map((warning) => atActionProperty(warning, actionProperty)),
    }
  })
  return {
    errors: checked.flatMap(({ errors }) => errors),
    warnings: checked.flatMap(({ warnings }) => warnings),
    programSites: checked.flatMap(({ scope, errors, warnings }) => [
      ...errors.map((issue) => ({ kind: 'bindingError' as const, issue, scope })),
      ...warnings.map((issue) => ({ kind: 'bindingWarning' as const, issue, scope })),
    ]),
    callErrors: checked.flatMap(({ scope, callErrors = [] }) => callErrors.map((found) => ({ scope, ...found }))),
    unplaced: NOTHING,
  }
}

const NOTHING: Findings = { errors: [], warnings: [] }

const NO_PROGRAMS: ProgramIssues = { ...NOTHING, programSites: [], callErrors: [], unplaced: NOTHING }

const atActionProperty = <Issue extends BindingValidationError | BindingValidationWarning>(
  issue: Issue,
  actionProperty: KvxPropertyName | undefined,
): Issue => (actionProperty === undefined ? issue : { ...issue, actionProperty })

/** The same with findings that belong to no program. */
export const withUnplaced = (issues: ProgramIssues, unplaced: Findings): ProgramIssues =>
  unplaced.errors.length + unplaced.warnings.length === 0
    ? issues
    : {
        ...issues,
        errors: [...unplaced.errors, ...issues.errors],
        warnings: [...unplaced.warnings, ...issues.warnings],
        unplaced: {
          errors: [...issues.unplaced.errors, ...unplaced.errors],
          warnings: [...issues.unplaced.warnings, ...unplaced.warnings],
        },
      }
