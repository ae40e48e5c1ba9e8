/*
 * Turns the failure to restore a domain type into one message made of a place and a reason. For a
 * refused name the reason is a rule about such names where there is one, and otherwise it is the
 * general text of restoreReason.
 */
import type { BuildError } from '#cli/dsl/records/build-error.ts'
import type { BuiltDomainType } from '#cli/dsl/records/built-package.ts'
import { ActionKey } from '#core/catalog/actions/action-key.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { typedNameText } from '#core/messages/errors/typed-names.ts'
import { DelegatedActionMethodName } from '#core/model/domain-types/actions/delegated-action.ts'
import { typedValidationError } from '#core/values/errors/application-error.ts'
import type { RestoreError } from '#core/values/errors/restore-error.ts'
import { PropertyName } from '#core/values/names/names.ts'
import { suggestedPropertyName, suggestedTypeName } from '#core/values/names/suggested-names.ts'
import { restoreReason } from '#host/packages/package-folder/restored-parts.ts'

/** Why a type that a script declares cannot be one: whatever builds on it has no error of its own. */
export const unreadableTypeError = (
  { name }: Pick<BuiltDomainType, 'name'>,
  error: RestoreError,
): BuildError<'restoreFailure'> => {
  // The typed text joins the place only when the path of the fault has more than one step. With
  // two steps and the value "a-b", the place is "a-b in Shop"; with one step it is "Shop".
  const place = error.path.length > 1 && typeof typedIn(error) === 'string' ? `${typedIn(error)} in ${name}` : name
  return { kind: 'restoreFailure', message: `${place}: ${nameRule(error) ?? restoreReason(error)}` }
}

/**
 * Not every kind of problem carries a value, hence the test. The value can be of any type, so
 * callers still check for a string.
 */
const typedIn = ({ problem }: RestoreError): unknown => ('value' in problem ? problem.value : undefined)

/** What people name in a script besides types and properties. */
const OTHER_NAMES: ReadonlyMap<unknown, string> = new Map([
  [
    ActionKey.subject,
    'A targetActionKey names the service, the model and what is done with it, as in "KvxExchange:RateModel:Exchange".',
  ],
  [
    DelegatedActionMethodName.subject,
    'Names of methods consist of letters from A to Z, digits and "_", and begin with no digit.',
  ],
])

/** Of a refused name, what names are made of and which one comes nearest. */
function nameRule(error: RestoreError): string | undefined {
  const { cause } = error
  const typed = typedIn(error)
  if (cause?.kind !== 'identifierFormat' || typeof typed !== 'string') return undefined
  const subject = 'subject' in cause ? cause.subject : ''
  // Names with a fixed text get no suggestion, so they are settled before one is worked out.
  const rule = OTHER_NAMES.get(subject)
  if (rule !== undefined) return rule
  const isProperty = subject === PropertyName.subject
  // What is not a property name gets its suggestion as a type name.
  const suggestion = (isProperty ? suggestedPropertyName : suggestedTypeName)(typed)
  const refusal = typedValidationError({ code: 'invalidName', cause, context: { typed, suggestion } })
  // Can be undefined, and then the caller falls back to restoreReason, as it does for failures
  // that are not about the format of a name.
  return typedNameText(refusal, translateEnglish)?.fact
}
