/*
 * Looks up which parameters an action accepts, provided that its category is the one expected. The
 * name is verified and looked up in the catalog, the category is judged, and only then are the
 * parameters resolved. Failures leave out where the action stands, so that the same answer can
 * serve several places.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { type ActionNameCategoryIssue, StaticValueIssue } from '#core/catalog/values/static-value-issue.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import { KvxActionName, type KvxPropertyName, type UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import type { ParameterBindingError } from './binding-issues.ts'

export type ActionRequestSchema = {
  /** In the order of the catalog. */
  readonly parameters: readonly CatalogSchemaSlot[]
  readonly parameterNames: ReadonlySet<KvxPropertyName>
}

/**
 * The condition `extends unknown` is met by every type; it is there to apply `Omit` to each member
 * of the union separately. A plain `Omit` on the union would keep only the fields that all members
 * share and lose, for example, `expectedCategory`.
 */
type WithoutPlace<Failure> = Failure extends unknown
  ? Omit<Failure, 'kind' | 'parameterName' | 'actionProperty' | 'entryIndex'>
  : never

/** Why an action has no request that could be bound; the binding error of a program adds its place. */
export type ActionSchemaFailure = WithoutPlace<
  Extract<ParameterBindingError, { readonly code: 'unknownAction' | 'actionCategoryMismatch' | 'schemaUnresolved' }>
>

/** What an action takes, if it may stand where the category is asked for. */
export function resolveActionRequestSchemaUncached(
  actionName: UnverifiedKvxActionName,
  expectedCategory: ActionCategory,
  catalog: Catalog,
): Result<ActionRequestSchema, ActionSchemaFailure> {
  // The reason for a failed verification is dropped here. Such a name gets no entry and thus no
  // `actualCategory`, just like a valid name that the catalog lacks, and the category check below
  // judges both alike.
  const verified = Result.valueOrUndefined(KvxActionName.verify(actionName))
  const entry = verified && catalog.getTransactionActionEntry(verified)
  const actualCategory = entry?.action.category
  const issue = StaticValueIssue.findActionNameCategory({ actionName, actualCategory, expectedCategory })
  if (issue !== undefined) return Result.failure(describeActionCategoryIssue(issue))
  // This relies on `findActionNameCategory` reporting an issue whenever `actualCategory` is
  // undefined; if it let such a name through, the code would stop here instead of returning a
  // failure.
  if (entry === undefined) return invariantViolation('Invariant violation: a known action has a catalog entry')
  const slots = catalog.resolveActionParameters(entry.action, entry.service.serviceName)
  if (slots.kind === 'failure') {
    const cause = toApplicationError(slots.error)
    return Result.failure({ code: 'schemaUnresolved', subject: 'actionLiteral', actionName, cause })
  }
  const parameterNames = new Set(slots.value.map(({ name }) => name))
  return Result.success({ parameters: slots.value, parameterNames })
}

export function describeActionCategoryIssue(issue: ActionNameCategoryIssue): ActionSchemaFailure {
  const { actionName } = issue
  switch (issue.kind) {
    case 'unknownActionName':
      return { code: 'unknownAction', actionName }
    case 'categoryMismatch': {
      const { actualCategory, expectedCategory } = issue
      return { code: 'actionCategoryMismatch', subject: 'actionLiteral', actionName, actualCategory, expectedCategory }
    }
    default:
      return assertNever(issue)
  }
}
