import { AlertDialog as Primitive } from 'radix-ui'
import { type ReactNode, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { Result } from '#core/values/result.ts'
import { Button } from '#ui/kit/button.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useWordError } from '#ui/kit/status/error-wording-context.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { DialogBody } from './dialog-body.tsx'
import { DIALOG_BACKDROP_CLASSES, DIALOG_BOX_CLASSES, DIALOG_FOOTER_CLASSES } from './dialog-frame.ts'
import { useFocusReturn } from './use-focus-return.ts'

/** What is known of the consequences of the confirmed action. */
export type ImpactCheck<Impact = unknown> =
  | { readonly kind: 'idle' }
  | { readonly kind: 'loading' }
  | { readonly kind: 'failed'; readonly error: DisplayError }
  | { readonly kind: 'ready'; readonly impact: Impact }

/** Nothing, or a result whose failure is a line that the dialog shows. */
type ConfirmOutcome = undefined | Result<unknown, string>

type ConfirmationDialogProps = {
  open: boolean
  onOpenChange: (open: boolean) => void
  title: string
  description: ReactNode
  testId: string
  confirmTestId?: string
  /** Names what the action is done to: another target starts without the refusal of the last one. */
  targetKey: string
  confirmLabel?: string
  confirmDisabled?: boolean
  // biome-ignore lint/suspicious/noConfusingVoidType: a caller that cannot be refused returns nothing
  onConfirm: () => void | ConfirmOutcome | Promise<void | ConfirmOutcome>
  onConfirmed?: () => void
  impact?: { readonly check: ImpactCheck; readonly loadingMessage: string; readonly failedTitle: string }
  children?: ReactNode
}

export function ConfirmationDialog(props: ConfirmationDialogProps) {
  const { open, onOpenChange, testId, targetKey } = props
  // While the action runs the dialog stays, because it is where a refusal appears.
  const running = useRef(false)
  const focusReturn = useFocusReturn()
  return (
    <Primitive.Root open={open} onOpenChange={(next) => running.current || onOpenChange(next)}>
      <Primitive.Portal>
        <Primitive.Overlay className={DIALOG_BACKDROP_CLASSES} />
        <Primitive.Content {...focusReturn} data-testid={testId} className={DIALOG_BOX_CLASSES}>
          <ConfirmationContent key={targetKey} {...props} running={running} />
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}

function ConfirmationContent({
  onOpenChange,
  title,
  description,
  confirmTestId,
  confirmLabel,
  confirmDisabled = false,
  onConfirm,
  onConfirmed,
  impact,
  children,
  running,
}: ConfirmationDialogProps & { running: { current: boolean } }) {
  const t = useTranslate()
  const [busy, setBusy] = useState(false)
  const [refusal, setRefusal] = useState<string | null>(null)

  async function confirm() {
    if (running.current) return
    running.current = true
    setBusy(true)
    setRefusal(null)
    try {
      const outcome = await onConfirm()
      if (outcome?.kind === 'failure') {
        setRefusal(outcome.error)
        return
      }
    } finally {
      running.current = false
      setBusy(false)
    }
    // The next keys are not for the dialog any more.
    flushSync(() => {
      onOpenChange(false)
      onConfirmed?.()
    })
  }

  const checking = impact?.check.kind === 'loading'
  const hasBody = children !== undefined || refusal !== null || checking || impact?.check.kind === 'failed'
  return (
    <>
      <div className="flex flex-col gap-1 px-5 pt-4 pb-4">
        <Primitive.Title className="break-words font-semibold text-lg">{title}</Primitive.Title>
        <Primitive.Description className="break-words">{description}</Primitive.Description>
      </div>
      {hasBody && (
        <DialogBody>
          {checking && <LoadingSpinner variant="inline" label={impact?.loadingMessage} />}
          {impact?.check.kind === 'failed' && <ImpactFailure title={impact.failedTitle} error={impact.check.error} />}
          {children}
          {refusal !== null && <DiagnosticText severity="error">{refusal}</DiagnosticText>}
        </DialogBody>
      )}
      <div className={DIALOG_FOOTER_CLASSES}>
        <Primitive.Cancel asChild>
          <Button held={busy}>{t('common:button.cancel')}</Button>
        </Primitive.Cancel>
        <Button
          variant="destructive"
          // Nobody should agree to consequences that are about to appear.
          disabled={confirmDisabled || checking}
          held={busy}
          aria-busy={busy}
          testId={confirmTestId}
          // The second half of the double click that opened the dialog is no answer.
          onClick={({ detail }) => detail < 2 && confirm()}
        >
          {confirmLabel ?? t('common:button.delete')}
        </Button>
      </div>
    </>
  )
}

function ImpactFailure({ title, error }: { title: string; error: DisplayError }) {
  const { description, items } = useWordError()(error)
  return <StatusAlert severity="error" title={title} description={description} items={items} />
}
