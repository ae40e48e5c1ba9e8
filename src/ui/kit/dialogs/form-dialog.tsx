import { Dialog as Primitive } from 'radix-ui'
import { type ReactNode, type RefObject, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { FormErrorText } from '#ui/kit/fields/form-error-text.tsx'
import { FormFooter } from '#ui/kit/fields/form-footer.tsx'
import { DialogHeader } from './dialog.tsx'
import { DIALOG_BACKDROP_CLASSES, DIALOG_BODY_CLASSES, DIALOG_BOX_CLASSES } from './dialog-frame.ts'
import { type DialogForm, type DialogFormOptions, type FormValues, useDialogForm } from './use-dialog-form.ts'
import { useFocusReturn } from './use-focus-return.ts'

type FormProps<Values extends FormValues, Output, Value> = DialogFormOptions<Values, Output, Value> & {
  submitLabel?: string
  submittingLabel?: string
  submitTestId?: string
  errorTestId?: string
  /** Closing the dialog ends a submit that runs. Without it the dialog stays, because it is where a refusal appears. */
  canCancelSubmit?: boolean
  /** Called after the dialog has been asked to close. */
  onSuccess?: (value: Value) => void
  fields: (form: DialogForm<Values>) => ReactNode
}

type FormDialogProps<Values extends FormValues, Output, Value> = FormProps<Values, Output, Value> & {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Another key starts the open form afresh. */
  resetKey?: string
  title: string
  description?: ReactNode
  testId: string
}

/** A modal dialog around one form, which starts from its default values at every opening. */
export function FormDialog<Values extends FormValues, Output, Value>({
  open,
  onOpenChange,
  resetKey = '',
  title,
  description,
  testId,
  ...formProps
}: FormDialogProps<Values, Output, Value>) {
  const openings = useOpenings(open)
  const running = useRef<AbortController>(null)
  const focusReturn = useFocusReturn()
  function close() {
    if (running.current !== null && !formProps.canCancelSubmit) return
    running.current?.abort()
    running.current = null
    onOpenChange(false)
  }
  return (
    <Primitive.Root open={open} onOpenChange={close}>
      <Primitive.Portal>
        <Primitive.Overlay
          className={DIALOG_BACKDROP_CLASSES}
          // The second half of a double click lands here, and the field keeps the keyboard.
          onMouseDown={(event) => event.preventDefault()}
        />
        <Primitive.Content
          {...focusReturn}
          data-testid={testId}
          className={DIALOG_BOX_CLASSES}
          onInteractOutside={(event) => event.preventDefault()}
          {...(description === undefined ? { 'aria-describedby': undefined } : {})}
        >
          <DialogHeader title={title} description={description} />
          <Form
            key={`${openings}:${resetKey}`}
            {...formProps}
            onCancel={close}
            onClose={() => onOpenChange(false)}
            running={running}
          />
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}

function Form<Values extends FormValues, Output, Value>({
  submitLabel,
  submittingLabel,
  submitTestId,
  errorTestId,
  canCancelSubmit = false,
  onSuccess,
  fields,
  onCancel,
  onClose,
  running,
  ...options
}: FormProps<Values, Output, Value> & {
  onCancel: () => void
  onClose: () => void
  running: RefObject<AbortController | null>
}) {
  const element = useRef<HTMLFormElement>(null)
  const { form, disabled, submit } = useDialogForm(options, {
    element,
    running,
    onSubmitted: (value) => {
      // The next keys are not for the dialog any more.
      flushSync(() => {
        onClose()
        onSuccess?.(value)
      })
    },
  })
  return (
    <form
      ref={element}
      noValidate
      className="flex min-h-0 flex-col"
      onSubmit={(event) => {
        event.preventDefault()
        // A dialog opened from inside another form must not submit that one as well.
        event.stopPropagation()
        void submit()
      }}
    >
      <div className={DIALOG_BODY_CLASSES}>
        {fields(form)}
        {form.errors.root !== undefined && <FormErrorText error={form.errors.root} testId={errorTestId} />}
      </div>
      <FormFooter
        onCancel={onCancel}
        submitting={form.submitting}
        disabled={disabled}
        cancelDisabled={form.submitting && !canCancelSubmit}
        submitLabel={submitLabel}
        submittingLabel={submittingLabel}
        submitTestId={submitTestId}
      />
    </form>
  )
}

/** How often the dialog has opened: the form of an earlier opening is never taken up again. */
function useOpenings(open: boolean): number {
  const [state, setState] = useState({ open, openings: open ? 1 : 0 })
  if (state.open === open) return state.openings
  const next = { open, openings: state.openings + (open ? 1 : 0) }
  setState(next)
  return next.openings
}
