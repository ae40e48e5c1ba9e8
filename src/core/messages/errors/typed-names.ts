import type { FindingText } from '#core/messages/findings/wording-table.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import { memberOf } from './refusals.ts'

/** The refusal of a name that somebody typed says which one can be taken; nothing for other errors. */
export function typedNameText(error: TypedValidationError, t: Translate): FindingText | undefined {
  const { typed, suggestion } = error.context ?? {}
  if (typeof typed !== 'string') return undefined
  const key = textKeyOf(error, typeof suggestion === 'string')
  return key && { fact: t(key, { typed, suggestion: String(suggestion) }) }
}

function textKeyOf(error: TypedValidationError, hasSuggestion: boolean): TextKey | undefined {
  switch (error.code) {
    case 'duplicate':
      return 'validation:typedName.type.duplicate'
    case 'duplicatePropertyName':
      return 'validation:typedName.property.duplicate'
    case 'reservedPropertyName':
      return 'validation:typedName.property.reserved'
    default:
  }
  if (memberOf(error, 'subject') === DomainTypeInstanceId.subject) return 'validation:typedName.row.form'
  const subject = memberOf(error, 'subject') === 'PropertyName' ? 'property' : 'type'
  switch (memberOf(error, 'reason')) {
    case 'notCamelCase':
    case 'notPascalCase':
      return `validation:typedName.${subject}.${hasSuggestion ? 'letterCase' : 'noLetters'}`
    case 'invalidFormat':
      return `validation:typedName.${subject}.${hasSuggestion ? 'form' : 'noLetters'}`
    default:
      return undefined
  }
}
