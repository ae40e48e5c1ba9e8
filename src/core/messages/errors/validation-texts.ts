import { TYPE_FAULTS, wordTypeFault } from '#core/messages/domain-type/type-faults.ts'
import { KEY_MEMBERS, wordKeyMember } from '#core/messages/domain-type/type-issues.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { type FindingText, isWordedIn, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import { GENERATION_REFUSALS } from '#core/messages/generation/refusals.ts'
import type { ContentCode } from '#core/messages/packages/content-refusal.ts'
import type { InstallCode } from '#core/messages/packages/install-refusal.ts'
import type { DomainTypeStructuralError } from '#core/model/domain-types/domain-type-error.ts'
import type { CompositeKeyIssue } from '#core/validation/types/composite-key-issues.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import type { ValidationCode } from '#core/values/errors/validation-code.ts'
import { DEPLOY_REFUSALS } from './deploy-refusals.ts'
import { EDIT_REFUSALS } from './edit-refusals.ts'
import type { LocalDependencyCode } from './local-dependency.ts'
import type { Refused } from './refusals.ts'
import { ROW_REFUSALS } from './row-refusals.ts'
import type { SaveCode } from './save-reason.ts'
import { TYPE_REFUSALS } from './type-refusals.ts'
import { typedNameText } from './typed-names.ts'
import { USER_DATA_REFUSALS } from './user-data-refusals.ts'

type TypeFaultCode = DomainTypeStructuralError['code']

/** Their texts hold the remedy too. */
type WordedWhole = 'catalogModelMissing' | ContentCode | InstallCode | LocalDependencyCode | SaveCode

type RefusalCode = Exclude<ValidationCode, CompositeKeyIssue['code'] | TypeFaultCode | WordedWhole>

/** One row for each code; a new one does not compile without its words. */
const VALIDATION_TEXTS: WordingTable<'validation:refusal', Refused<RefusalCode>, 'code'> = {
  ...DEPLOY_REFUSALS,
  ...EDIT_REFUSALS,
  ...GENERATION_REFUSALS,
  ...ROW_REFUSALS,
  ...TYPE_REFUSALS,
  ...USER_DATA_REFUSALS,
}

const isRefusalCode = (code: string): code is RefusalCode => Object.hasOwn(VALIDATION_TEXTS, code)

export const REFUSAL_CODES: readonly RefusalCode[] = Object.keys(VALIDATION_TEXTS).filter(isRefusalCode)

const wordRefusal = wordedBy('validation:refusal', VALIDATION_TEXTS, ({ code }: Refused<RefusalCode>) => code)

const isRefusal = (error: TypedValidationError): error is Refused<RefusalCode> => isRefusalCode(error.code)

/** What was refused and what to do now; nothing for errors whose texts stand elsewhere. */
export function validationRefusalText(error: TypedValidationError, names: FindingNames): FindingText | undefined {
  const typed = typedNameText(error, names.t)
  if (typed !== undefined) return typed
  if (isRefusal(error)) return wordRefusal(error, names)
  const { cause } = error
  if (isWordedIn<CompositeKeyIssue>(KEY_MEMBERS, 'code', cause)) return wordKeyMember(cause, names)
  return isWordedIn<DomainTypeStructuralError>(TYPE_FAULTS, 'code', cause) ? wordTypeFault(cause, names) : undefined
}
