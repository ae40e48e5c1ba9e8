import type { ComponentProps } from 'react'
import { classNames } from '#ui/kit/class-names.ts'

type InputProps = ComponentProps<'input'> & { testId?: string }

/** Frame shared by everything that a value is typed or chosen in. */
export const FIELD_CLASSES =
  'h-8 w-full min-w-0 rounded-md border border-control/60 bg-surface px-2 text-foreground transition-colors ' +
  'placeholder:text-muted enabled:hover:border-control disabled:opacity-50 aria-invalid:border-destructive ' +
  // Forms with many rows have lower fields; what surrounds several fields with one frame takes theirs away.
  'in-data-dense:h-7 in-data-joined:h-6.5! in-data-joined:border-transparent! in-data-joined:bg-transparent'

export function Input({ className, testId, type = 'text', ...props }: InputProps) {
  return <input {...props} type={type} data-testid={testId} className={classNames(FIELD_CLASSES, className)} />
}
