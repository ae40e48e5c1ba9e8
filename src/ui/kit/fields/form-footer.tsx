import { Button } from '#ui/kit/button.tsx'
import { DIALOG_FOOTER_CLASSES } from '#ui/kit/dialogs/dialog-frame.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

type FormFooterProps = {
  onCancel: () => void
  submitting: boolean
  disabled?: boolean
  cancelDisabled?: boolean
  submitLabel?: string
  submittingLabel?: string
  submitTestId?: string
}

export function FormFooter({
  onCancel,
  submitting,
  disabled = false,
  cancelDisabled = false,
  submitLabel,
  submittingLabel,
  submitTestId,
}: FormFooterProps) {
  const t = useTranslate()
  return (
    <div className={DIALOG_FOOTER_CLASSES}>
      <Button onClick={onCancel} held={cancelDisabled}>
        {t('common:button.cancel')}
      </Button>
      <Button
        variant="primary"
        type="submit"
        disabled={disabled}
        held={submitting}
        aria-busy={submitting}
        testId={submitTestId}
      >
        {submitting ? (submittingLabel ?? t('common:button.creating')) : (submitLabel ?? t('common:button.create'))}
      </Button>
    </div>
  )
}
