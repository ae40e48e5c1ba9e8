/*
 * Validates a program that names its action directly, first the name and its category, then the
 * request against the parameters that the catalog resolves for the action. A blank name or an
 * action without a catalog entry ends the check early, because there are no parameters to compare
 * with. A wrong category does not end it, so its error can be returned along with those of the
 * request. Fixed users are added as warnings.
 */
import { isUserIdParameter } from '#core/catalog/actions/action-parameters.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { type ActionNameCategoryIssue, StaticValueIssue } from '#core/catalog/values/static-value-issue.ts'
import { ACTION_PROGRAM_PATH, type ConcreteProgram } from '#core/model/bindings/action-program.ts'
import { isFixedUser } from '#core/model/bindings/user-id-placeholder.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { BindingValidationResult, type ParameterBindingError } from './binding-issues.ts'
import type { ParameterBindingWarning } from './binding-warnings.ts'
import { validateMasterDataSchemaBindings } from './schema/schema-validation.ts'

/**
 * Errors about the action itself belong to no request parameter, so they are filed under the
 * program's own path.
 */
const AT_PROGRAM = { kind: 'perParameter', parameterName: ACTION_PROGRAM_PATH } as const

const resultOf = (errors: readonly ParameterBindingError[]): BindingValidationResult =>
  BindingValidationResult.of({ errors, warnings: [] })

/** Whether an action may stand where the program does, and whether its request fits. */
export function validateConcreteProgram({
  program: { actionName, requestBindings },
  category: expectedCategory,
  catalog,
}: {
  readonly program: ConcreteProgram
  readonly category: ActionCategory
  readonly catalog: Catalog
}): BindingValidationResult {
  // A name that is missing is a fault of the program's structure.
  if (actionName.trim() === '') return resultOf([])
  const entry = catalog.getTransactionActionEntry(actionName)
  // An action without an entry arrives here with an undefined category and comes back as an
  // unknown name. A consume action where 'acquire' is expected comes back as a category mismatch,
  // and the check goes on.
  const issue = StaticValueIssue.findActionNameCategory({
    actionName,
    actualCategory: entry?.action.category,
    expectedCategory,
  })
  const nameErrors: readonly ParameterBindingError[] =
    issue === undefined ? [] : [{ ...AT_PROGRAM, ...categoryErrorOf(issue) }]
  if (entry === undefined) return resultOf(nameErrors)

  const slots = catalog.resolveActionParameters(entry.action, entry.service.serviceName)
  if (slots.kind === 'failure') {
    const cause = toApplicationError(slots.error)
    // Without resolved parameters the request cannot be judged, so this error stands alone and
    // carries the cause.
    return resultOf([{ ...AT_PROGRAM, code: 'schemaUnresolved', subject: 'selectedAction', actionName, cause }])
  }
  const request = validateMasterDataSchemaBindings({ properties: slots.value, bindings: requestBindings })
  return BindingValidationResult.of({
    errors: [...nameErrors, ...request.errors],
    warnings: [...request.warnings, ...fixedUsers(slots.value, requestBindings)],
  })
}

const fixedUsers = (
  slots: readonly CatalogSchemaSlot[],
  bindings: ConcreteProgram['requestBindings'],
): readonly ParameterBindingWarning[] =>
  slots.filter(isUserIdParameter).flatMap(({ name }) => {
    // Only static and placeholder bindings hold a value that can be examined here; for other kinds
    // the user stays undefined.
    const binding = bindings.getPreferredByParameterName(name)
    const user = binding?.kind === 'static' || binding?.kind === 'placeholder' ? binding.value : undefined
    return isFixedUser(user) ? [{ kind: 'fixedUser', parameterName: name, user }] : []
  })

/**
 * The result is only part of an error: the caller spreads it over AT_PROGRAM, which supplies the
 * kind and the parameter name. The const assertions keep each code a literal type, as the error
 * union needs.
 */
function categoryErrorOf(issue: ActionNameCategoryIssue) {
  const { actionName } = issue
  switch (issue.kind) {
    case 'unknownActionName':
      return { code: 'unknownAction', actionName } as const
    case 'categoryMismatch': {
      const { actualCategory, expectedCategory } = issue
      const subject = 'actionLiteral'
      return { code: 'actionCategoryMismatch', subject, actionName, actualCategory, expectedCategory } as const
    }
    default:
      return assertNever(issue)
  }
}
