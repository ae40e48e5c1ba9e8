import { Trash2 } from 'lucide-react'
import { Button } from '#ui/kit/button.tsx'
import { Tooltip } from '#ui/kit/popups/tooltip.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

type NameCellDeleteButtonProps = { onDelete: () => void; disabled?: boolean; testId?: string }

export function NameCellDeleteButton({ onDelete, disabled, testId }: NameCellDeleteButtonProps) {
  const t = useTranslate()
  return (
    <Tooltip content={t('common:button.delete')}>
      <Button
        variant="quietDestructive"
        size="icon"
        aria-label={t('common:button.delete')}
        disabled={disabled}
        testId={testId}
        onClick={(event) => {
          event.stopPropagation()
          onDelete()
        }}
      >
        <Trash2 aria-hidden="true" />
      </Button>
    </Tooltip>
  )
}
