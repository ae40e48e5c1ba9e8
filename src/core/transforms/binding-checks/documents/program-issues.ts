import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { OwnedStructureOccurrence } from '#core/model/resources/master-data/resource-structure.ts'
import type { BindingValidationError, BindingValidationResult } from '#core/transforms/binding-checks/binding-issues.ts'
import type { BindingValidationWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import type { InvocationSaveFact } from '#core/transforms/binding-checks/invocation-validation.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { DocumentProgram } from './binding-document.ts'

type Findings = Pick<BindingValidationResult, 'errors' | 'warnings'>

/** A finding at the program that it is about. */
export type ProgramSiteFinding =
  | { readonly kind: 'bindingError'; readonly issue: BindingValidationError; readonly scope: ProgramScope }
  | { readonly kind: 'bindingWarning'; readonly issue: BindingValidationWarning; readonly scope: ProgramScope }
  | (OwnedStructureOccurrence & { readonly programSite: ProgramScope })

/** Unchecked while nobody knows what the program's action takes. */
export type ProgramTypeCheck = ({ readonly kind: 'checked' } & Findings) | { readonly kind: 'unchecked' }

/** An error of a program, with the part of it that a save looks at to tell whether the edit caused it. */
export type ProgramSaveFact =
  InvocationSaveFact | { readonly role: 'program' | 'request'; readonly error: BindingValidationError }

/** All that a save needs to know of a program. */
export type ProgramSaveCapture = {
  readonly result: BindingValidationResult
  readonly facts: readonly ProgramSaveFact[]
  /** What the called action takes, for a program that names it. */
  readonly requestProperties?: readonly CatalogSchemaSlot[]
}

/** `callFacts` are what the checks of its calls have found. */
export function classifyActionProgramSaveFacts({
  program,
  isList,
  result,
  callFacts,
  requestProperties,
}: {
  readonly program: ActionProgram | undefined
  /** False where the program can give one action only. */
  readonly isList: boolean
  readonly result: BindingValidationResult
  readonly callFacts: readonly InvocationSaveFact[]
  readonly requestProperties?: readonly CatalogSchemaSlot[] | undefined
}): ProgramSaveCapture {
  if (program?.kind === 'transformEntries' && !isList) {
    return { result, facts: result.errors.map((error) => ({ role: 'program', error })) }
  }
  if (program?.kind !== 'concrete') return { result, facts: callFacts }
  return {
    result,
    facts: result.errors.map((error) => ({ role: isAboutAction(error) ? 'program' : 'request', error })),
    ...(requestProperties === undefined ? {} : { requestProperties }),
  }
}

const isAboutAction = ({ kind, code }: BindingValidationError): boolean =>
  kind === 'perParameter' &&
  (code === 'actionCategoryMismatch' || code === 'unknownAction' || code === 'schemaUnresolved')

export type ProgramCheck = Findings & {
  readonly typeCheck?: ProgramTypeCheck
  readonly capture?: ProgramSaveCapture
}

export type ScopedTypeCheck = { readonly scope: ProgramScope; readonly result: ProgramTypeCheck }

/** What checks of all programs of a resource have found. */
export type ProgramIssues = Findings & {
  /** The same findings by program. */
  readonly programSites: readonly ProgramSiteFinding[]
  readonly typeChecks: readonly ScopedTypeCheck[]
  readonly captures: readonly {
    readonly scope: ProgramScope
    readonly capture: ProgramSaveCapture
    /** Those of the program as they are told, with the action property that it fills. */
    readonly fieldErrors: readonly BindingValidationError[]
  }[]
  /** Findings that belong to no program. */
  readonly unplaced: Findings
}

export function collectProgramIssues(
  programs: readonly DocumentProgram[],
  check: (program: DocumentProgram) => ProgramCheck,
): ProgramIssues {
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
    typeChecks: checked.flatMap(({ scope, typeCheck }) =>
      typeCheck === undefined ? [] : [{ scope, result: typeCheck }],
    ),
    captures: checked.flatMap(({ scope, capture, errors }) =>
      capture === undefined ? [] : [{ scope, capture, fieldErrors: errors }],
    ),
    unplaced: { errors: [], warnings: [] },
  }
}

const atActionProperty = <Issue extends BindingValidationError | BindingValidationWarning>(
  issue: Issue,
  actionProperty: KvxPropertyName | undefined,
): Issue => (actionProperty === undefined ? issue : { ...issue, actionProperty })

/** The same with findings that belong to no program. */
export const withUnplaced = (issues: ProgramIssues, unplaced: Findings): ProgramIssues => ({
  ...issues,
  errors: [...unplaced.errors, ...issues.errors],
  warnings: [...unplaced.warnings, ...issues.warnings],
  unplaced: {
    errors: [...issues.unplaced.errors, ...unplaced.errors],
    warnings: [...issues.unplaced.warnings, ...unplaced.warnings],
  },
})
