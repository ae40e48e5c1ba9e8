import { ChevronRight } from 'lucide-react'
import { classNames } from '#ui/kit/class-names.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

type MoreSettingsProps = { count: number; isOpen: boolean; onToggle: (isOpen: boolean) => void }

/** Stands for the fields that are neither needed nor set. */
export function MoreSettings({ count, isOpen, onToggle }: MoreSettingsProps) {
  const t = useTranslate()
  return (
    <button
      type="button"
      aria-expanded={isOpen}
      onClick={() => onToggle(!isOpen)}
      data-testid="more-settings"
      className="-ml-5 flex min-h-8 select-none items-center gap-1 rounded-sm pr-2 text-muted transition-colors hover:text-foreground"
    >
      <ChevronRight aria-hidden="true" className={classNames('size-4 transition-transform', isOpen && 'rotate-90')} />
      {t('pages:masterDataResourceEditor.moreSettings', { count })}
    </button>
  )
}
