import type { TextKey } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { PrimitiveTextRefusal } from '#core/values/types/primitive-text.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'

export const PRIMITIVE_REFUSALS: Readonly<Record<Exclude<PrimitiveTextRefusal, 'textUnreadable'>, TextKey>> = {
  decimalComma: 'pages:masterDataEditor.refusal.decimalComma',
  wholeNumberInexact: 'pages:masterDataEditor.refusal.wholeNumberInexact',
  wholeNumberTooLarge: 'pages:masterDataEditor.refusal.wholeNumberTooLarge',
  dateOrderUnclear: 'pages:masterDataEditor.refusal.dateOrderUnclear',
}

/** What can be read as a value of the type. A text is always one. */
const READABLE: Readonly<Record<Exclude<PrimitiveType, 'string'>, TextKey>> = {
  int32: 'pages:masterDataEditor.refusal.enterWholeNumber',
  int64: 'pages:masterDataEditor.refusal.enterWholeNumber',
  float32: 'pages:masterDataEditor.refusal.enterNumber',
  float64: 'pages:masterDataEditor.refusal.enterNumber',
  bool: 'pages:masterDataEditor.refusal.enterBool',
  timestamp: 'pages:masterDataEditor.refusal.enterDate',
}

/** Why a text is no value of the type. */
export const primitiveRefusalText = (
  kind: PrimitiveTextRefusal,
  type: Exclude<PrimitiveType, 'string'>,
  t: Translate,
): string => t(kind === 'textUnreadable' ? READABLE[type] : PRIMITIVE_REFUSALS[kind])
