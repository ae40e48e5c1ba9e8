import type { Catalog } from '#core/catalog/catalog.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { StaticValueIssue } from '#core/catalog/values/static-value-issue.ts'
import { ACTION_PROGRAM_PATH, type ActionProgram, type ConcreteProgram } from '#core/model/bindings/action-program.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { describeActionCategoryIssue } from './action-request-schema.ts'
import { BindingValidationResult, type ParameterBindingError } from './binding-issues.ts'
import { validateMasterDataSchemaBindings } from './schema/schema-validation.ts'

export type ConcreteProgramValidation = {
  readonly result: BindingValidationResult
  /** What the action takes; absent when that is not known. */
  readonly requestProperties?: readonly CatalogSchemaSlot[]
}

const AT_PROGRAM = { kind: 'perParameter', parameterName: ACTION_PROGRAM_PATH } as const

const resultOf = (errors: readonly ParameterBindingError[]): ConcreteProgramValidation => ({
  result: BindingValidationResult.of({ errors, warnings: [] }),
})

/** Whether an action may stand where the program does, and whether its request fits. */
export function validateConcreteProgram({
  program: { actionName, requestBindings },
  category: expectedCategory,
  catalog,
  previous,
}: {
  readonly program: ConcreteProgram
  readonly category: ActionCategory
  readonly catalog: Catalog
  /** The stored program, when an edit of it is judged: then only the errors of what it touched are told. */
  readonly previous?: ActionProgram | undefined
}): ConcreteProgramValidation {
  // A name that is missing is a fault of the program's structure.
  if (actionName.trim() === '') return resultOf([])
  const stored = previous?.kind === 'concrete' && previous.actionName === actionName ? previous : undefined
  const entry = catalog.getTransactionActionEntry(actionName)
  const issue = StaticValueIssue.findActionNameCategory({
    actionName,
    actualCategory: entry?.action.category,
    expectedCategory,
  })
  const nameErrors: readonly ParameterBindingError[] =
    issue === undefined || stored !== undefined ? [] : [{ ...AT_PROGRAM, ...describeActionCategoryIssue(issue) }]
  if (entry === undefined) return resultOf(nameErrors)

  const slots = catalog.resolveActionParameters(entry.action, entry.service.serviceName)
  if (slots.kind === 'failure') {
    const cause = toApplicationError(slots.error)
    return resultOf([{ ...AT_PROGRAM, code: 'schemaUnresolved', subject: 'selectedAction', actionName, cause }])
  }
  const request = validateMasterDataSchemaBindings({
    properties: slots.value,
    bindings: requestBindings,
    ...(stored === undefined ? {} : { previousBindings: stored.requestBindings }),
  })
  return {
    result: BindingValidationResult.of({
      errors: [...nameErrors, ...request.errors],
      warnings: request.warnings,
    }),
    requestProperties: slots.value,
  }
}
