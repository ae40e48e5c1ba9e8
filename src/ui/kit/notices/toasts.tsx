import { type MouseEvent, type ReactNode, useId } from 'react'
import { toast } from 'sonner'
import type { Translate } from '#core/messages/translator.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { ErrorDetailList } from '#ui/kit/status/error-detail-list.tsx'
import { useWordError, type WordError } from '#ui/kit/status/error-wording-context.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

const LONG_DURATION_MS = 12_000

type ToastAction = { readonly label: ReactNode; readonly onClick: () => void }

/** Toasts give the focus back to what had it before; after that an action can lead it elsewhere. */
const leading = (action: ToastAction | undefined) =>
  action && {
    ...action,
    onClick({ currentTarget }: MouseEvent<HTMLButtonElement>) {
      currentTarget.blur()
      action.onClick()
    },
  }

type ToastOptions = {
  /** A second one with the same id takes the place of the first. */
  readonly id?: string
  /** One thing to do next, such as "Undo". Such a toast stays long enough to be read and reached. */
  readonly action?: ToastAction
}

/** A function words the message anew when the language changes while it stands. */
type Message = ReactNode | ((t: Translate) => string)

const shown = (message: Message): ReactNode => (message instanceof Function ? <Worded word={message} /> : message)

const Worded = ({ word }: { word: (t: Translate) => string }) => word(useTranslate())

export function showSuccess(message: Message, { id, action }: ToastOptions = {}): void {
  toast.success(shown(message), {
    id,
    action: leading(action),
    testId: 'toast-success',
    ...(action && { duration: LONG_DURATION_MS }),
  })
}

export function showWarning(message: Message, { id, action }: ToastOptions = {}): void {
  toast.warning(shown(message), { id, action: leading(action), testId: 'toast-warning', duration: LONG_DURATION_MS })
}

/** What gives the reasons of a refused edit in words. */
type Words = { readonly t: Translate; readonly wordError: WordError }

/** Worded when it is shown, so that it can be raised from anywhere. */
export function showError(error: ShownError): void {
  toast.error(<ErrorToast error={error} />, { testId: 'toast-error', duration: LONG_DURATION_MS })
}

/** For errors that tell what to do: stays until the user closes it, or another one with its id takes its place. */
export function showLastingError(id: string, error: DisplayError, action?: ToastAction): void {
  toast.error(<ErrorToast error={error} />, {
    id,
    testId: 'toast-error',
    duration: Number.POSITIVE_INFINITY,
    action: leading(action),
  })
}

/** Takes away what stands under the id, if anything does. */
export function dismissToast(id: string): void {
  toast.dismiss(id)
}

type ShownError = DisplayError | ((words: Words) => DisplayError)

function ErrorToast({ error }: { error: ShownError }) {
  const t = useTranslate()
  const wordError = useWordError()
  const { description, items } = wordError(error instanceof Function ? error({ t, wordError }) : error)
  const id = useId()
  return (
    <div role="alert" aria-labelledby={id} className="flex min-w-0 flex-col gap-1">
      <span id={id}>{description}</span>
      {items.length > 0 && <ErrorDetailList details={items} className="font-normal text-muted" />}
    </div>
  )
}

type Notice = {
  /** A second notice with the same id takes the place of the first. */
  readonly id: string
  /** Elements that translate themselves follow a change of the language while the notice stands. */
  readonly message: ReactNode
  readonly description?: ReactNode
  readonly actionLabel: ReactNode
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
    action: leading({ label: actionLabel, onClick: onAction }),
    onDismiss,
  })
}
