import { ChevronRight } from 'lucide-react'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import { NameList } from '#core/messages/name-list.ts'
import { classNames } from '#ui/kit/class-names.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'

type MoreSettingsProps = {
  settings: readonly Parameters<typeof fieldText>[0][]
  isOpen: boolean
  onToggle: (isOpen: boolean) => void
}

/** Stands for the fields that are neither needed nor set, and names them: some decide what people come for. */
export function MoreSettings({ settings, isOpen, onToggle }: MoreSettingsProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const names = settings.map((slot) => fieldText(slot, language).label)
  return (
    <button
      type="button"
      aria-expanded={isOpen}
      onClick={() => onToggle(!isOpen)}
      data-testid="more-settings"
      className="-ml-5 flex min-h-8 max-w-full select-none items-center gap-1 rounded-sm pr-2 text-muted transition-colors hover:text-foreground"
    >
      <ChevronRight
        aria-hidden="true"
        className={classNames('size-4 shrink-0 transition-transform', isOpen && 'rotate-90')}
      />
      <span className="shrink-0">{t('pages:masterDataResourceEditor.moreSettings', { count: settings.length })}</span>
      {!isOpen && <span className="ml-1 truncate text-sm">{NameList.format(t, names)}</span>}
    </button>
  )
}
