import type { TextKey } from '#core/messages/text-key.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

/** A text that follows the language while it stands, for notices that outlast a change of it. */
export function TranslatedText({
  textKey,
  ...params
}: { textKey: TextKey } & Readonly<Record<string, string | number>>) {
  return useTranslate()(textKey, params)
}
