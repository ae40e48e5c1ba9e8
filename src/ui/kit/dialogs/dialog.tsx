/*
 * Wraps the Radix dialog for content that is read rather than filled in. `Dialog` keeps no open
 * state of its own: Escape, a click outside and the close button all end in `onOpenChange`, and
 * the box goes only when the caller then passes `open` as false. `DialogContent` has to stand
 * inside a `Dialog`, from which it takes that state.
 */
import { X } from 'lucide-react'
import { Dialog as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { DialogBody } from './dialog-body.tsx'
import { DIALOG_BACKDROP_CLASSES, DIALOG_BOX_CLASSES, keepOpenForDraft } from './dialog-frame.ts'
import { useFocusReturn } from './use-focus-return.ts'

type DialogProps = { open: boolean; onOpenChange: (open: boolean) => void; children: ReactNode }

export function Dialog({ open, onOpenChange, children }: DialogProps) {
  return (
    <Primitive.Root open={open} onOpenChange={onOpenChange}>
      {children}
    </Primitive.Root>
  )
}

type DialogContentProps = {
  title: string
  description?: ReactNode
  children: ReactNode
  /** For tables. */
  isWide?: boolean
  testId?: string
}

/** A dialog for reading: closes by its button, on Escape and on a click outside, unless that is on a toast. */
export function DialogContent({ title, description, children, isWide = false, testId }: DialogContentProps) {
  const t = useTranslate()
  // This component renders with its parent even while the dialog is closed; only what the portal
  // holds waits for the opening. The opener that `useFocusReturn` notes at first may thus be old,
  // which is why its `onOpenAutoFocus` has to reach the content too.
  return (
    <Primitive.Portal>
      <Primitive.Overlay className={DIALOG_BACKDROP_CLASSES} />
      <Primitive.Content
        {...useFocusReturn()}
        data-testid={testId}
        className={classNames(DIALOG_BOX_CLASSES, isWide && 'max-w-3xl!')}
        onEscapeKeyDown={keepOpenForDraft}
        onInteractOutside={(event) => {
          // Toasts are drawn outside the box, so using one counts as an interaction outside and
          // would close the dialog.
          if (event.target instanceof Element && event.target.closest('[data-sonner-toast]')) event.preventDefault()
        }}
        {...(description === undefined ? { 'aria-describedby': undefined } : {})}
      >
        <DialogHeader title={title} description={description} />
        <DialogBody>{children}</DialogBody>
        <Primitive.Close asChild>
          <Button variant="quiet" size="icon" aria-label={t('common:button.close')} className="absolute top-3 right-3">
            <X aria-hidden="true" />
          </Button>
        </Primitive.Close>
      </Primitive.Content>
    </Primitive.Portal>
  )
}

/**
 * Needs a `Primitive.Content` around it, since title and description register there as its
 * accessible name and description.
 */
export function DialogHeader({ title, description }: { title: string; description?: ReactNode }) {
  return (
    <div className="flex flex-col gap-1 px-5 pt-4 pr-12 pb-3">
      <Primitive.Title className="font-semibold text-lg">{title}</Primitive.Title>
      {description !== undefined && <Primitive.Description className="text-muted">{description}</Primitive.Description>}
    </div>
  )
}
