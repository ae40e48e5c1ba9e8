import { useTranslation } from 'react-i18next'

/** A text that follows the language while it stands, for notices that outlast a change of it. */
export function TranslatedText({ textKey, ...params }: { textKey: string } & Readonly<Record<string, string>>) {
  const { t } = useTranslation()
  return t(textKey, params)
}
