import { Trash2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button } from '#ui/kit/button.tsx'
import { Tooltip } from '#ui/kit/popups/tooltip.tsx'

type NameCellDeleteButtonProps = { onDelete: () => void; disabled?: boolean; testId?: string }

export function NameCellDeleteButton({ onDelete, disabled, testId }: NameCellDeleteButtonProps) {
  const { t } = useTranslation('common')
  return (
    <Tooltip content={t('button.delete')}>
      <Button
        variant="quietDestructive"
        size="icon"
        aria-label={t('button.delete')}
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
