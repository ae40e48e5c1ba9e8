import { type MouseEvent, type ReactElement, useId } from 'react'
import { toast } from 'sonner'
import type { ErrorWording } from '#core/messages/errors/error-wording.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { ErrorDetailList } from '#ui/kit/status/error-detail-list.tsx'
import { type LateText, useLateText, useWords } from '#ui/kit/status/error-wording-context.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

const LONG_DURATION_MS = 12_000

type ToastAction = { readonly label: Message; readonly onClick: () => void }

type ToastOptions = {
  /** A second one with the same id takes the place of the first. */
  readonly id?: string
  /** One thing to do next, such as "Undo". Such a toast stays long enough to be read and reached. */
  readonly action?: ToastAction
}

/** Never a finished text, which would keep its language while the toast stands. */
type Message = ReactElement | LateText

const shown = (message: Message): ReactElement => (message instanceof Function ? <SaidNow text={message} /> : message)

/** Toasts give the focus back to what had it before; after that an action can lead it elsewhere. */
const shownAction = ({ label, onClick }: ToastAction) => ({
  label: shown(label),
  onClick({ currentTarget }: MouseEvent<HTMLButtonElement>) {
    currentTarget.blur()
    onClick()
  },
})

const SaidNow = ({ text }: { text: LateText }) => useLateText()(text)

export function showSuccess(message: Message, { id, action }: ToastOptions = {}): void {
  const lasting = action && { action: shownAction(action), duration: LONG_DURATION_MS }
  toast.success(shown(message), { id, testId: 'toast-success', ...lasting })
}

export function showWarning(message: Message, { id, action }: ToastOptions = {}): void {
  const button = action && { action: shownAction(action) }
  toast.warning(shown(message), { id, testId: 'toast-warning', duration: LONG_DURATION_MS, ...button })
}

/** Gives back a typed text that could not be written, with the reason; of an emptied field there is nothing to give. */
export const droppedText =
  (text: string, reason: LateText): LateText =>
  (t, words) =>
    text.trim() === '' ? reason(t, words) : t('common:grid.droppedText', { text, reason: reason(t, words) })

/** Worded when it is shown, so that it can be raised from anywhere. */
export function showError(error: ShownError, { id }: Pick<ToastOptions, 'id'> = {}): void {
  toast.error(<ErrorToast error={error} />, { id, testId: 'toast-error', duration: LONG_DURATION_MS })
}

/** For errors that tell what to do: stays until the user closes it, or another one with its id takes its place. */
export function showLastingError(id: string, error: DisplayError, action?: ToastAction): void {
  const button = action && { action: shownAction(action) }
  toast.error(<ErrorToast error={error} />, {
    id,
    testId: 'toast-error',
    duration: Number.POSITIVE_INFINITY,
    ...button,
  })
}

/** Stays until the user closes it. Its action leaves it there too, so that it can lead from one place to the next. */
export function showLastingWarning(id: string, message: Message, action: ToastAction): void {
  toast.warning(shown(message), { id, testId: 'toast-warning', ...leading(action) })
}

/** The same for an error. */
export function showErrorWithPlaces(id: string, error: ShownError, action: ToastAction): void {
  toast.error(<ErrorToast error={error} />, { id, testId: 'toast-error', ...leading(action) })
}

const leading = ({ label, onClick }: ToastAction) => ({
  duration: Number.POSITIVE_INFINITY,
  action: {
    label: shown(label),
    onClick(event: MouseEvent<HTMLButtonElement>) {
      event.preventDefault()
      onClick()
    },
  },
})

/** Takes away what stands under the id, if anything does. */
export function dismissToast(id: string): void {
  toast.dismiss(id)
}

/** A function gives an error whose reasons are texts. */
export type ShownError = DisplayError | ((t: Translate, words: ErrorWording) => DisplayError)

/** A pasted table can have thousands of faults. */
const MOST_DETAILS = 50

function ErrorToast({ error }: { error: ShownError }) {
  const t = useTranslate()
  const words = useWords()
  const { description, items } = words.errorAlert(error instanceof Function ? error(t, words) : error)
  const id = useId()
  const count = items.length - MOST_DETAILS
  const details = count > 0 ? [...items.slice(0, MOST_DETAILS), t('common:label.nameListMore', { count })] : items
  return (
    <div role="alert" aria-labelledby={id} className="flex min-w-0 flex-col gap-1">
      <span id={id}>{description}</span>
      {details.length > 0 && (
        <ErrorDetailList details={details} className="max-h-[40dvh] overflow-y-auto font-normal text-muted" />
      )}
    </div>
  )
}

type Notice = {
  /** A second notice with the same id takes the place of the first. */
  readonly id: string
  /** Elements that translate themselves follow a change of the language while the notice stands. */
  readonly message: ReactElement
  readonly description?: ReactElement
  readonly actionLabel: ReactElement
  readonly onAction: () => void
  /** The user closed it without the action. */
  readonly onDismiss?: () => void
}

/** Stays until the user closes it or takes its action. */
export function showNotice({ id, message, description, actionLabel, onAction, onDismiss }: Notice): void {
  toast.info(message, {
    id,
    testId: id,
    description,
    duration: Number.POSITIVE_INFINITY,
    action: shownAction({ label: actionLabel, onClick: onAction }),
    onDismiss,
  })
}
