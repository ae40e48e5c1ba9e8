import { Check } from 'lucide-react'
import type { ComponentProps } from 'react'
import { classNames } from '#ui/kit/class-names.ts'

type ToggleProps = Omit<ComponentProps<'input'>, 'type' | 'checked' | 'onChange' | 'className'> & {
  checked: boolean
  onCheckedChange: (checked: boolean) => void
  testId?: string
}

type CheckBoxProps = ToggleProps & {
  /** A bare tick, for tables: the box is faint until it is touched. */
  quiet?: boolean
}

export function CheckBox({ checked, onCheckedChange, quiet = false, testId, ...props }: CheckBoxProps) {
  return (
    <span className="relative inline-flex size-4 shrink-0 align-middle">
      <input
        {...props}
        type="checkbox"
        checked={checked}
        onChange={(event) => onCheckedChange(event.target.checked)}
        data-testid={testId}
        className={classNames(
          'absolute inset-0 appearance-none rounded-sm border transition-colors disabled:opacity-50',
          quiet
            ? 'border-control/40 checked:border-transparent enabled:hover:border-control'
            : 'border-control checked:border-accent checked:bg-accent enabled:hover:border-foreground',
        )}
      />
      {checked && (
        <Check
          aria-hidden="true"
          strokeWidth={2.5}
          className={classNames(
            'pointer-events-none absolute inset-0 m-auto size-3.5',
            quiet ? 'text-foreground' : 'text-on-accent',
          )}
        />
      )}
    </span>
  )
}

/** For what is in force at once; a form that is submitted has check boxes. */
export function Switch({ checked, onCheckedChange, testId, ...props }: ToggleProps) {
  return (
    <input
      {...props}
      type="checkbox"
      role="switch"
      aria-checked={checked}
      checked={checked}
      onChange={(event) => onCheckedChange(event.target.checked)}
      data-testid={testId}
      className="inline-block h-4 w-7 shrink-0 align-middle appearance-none rounded-full bg-control p-0.5 transition-colors before:block before:size-3 before:rounded-full before:bg-surface before:transition-transform checked:bg-accent checked:before:translate-x-3 disabled:opacity-50"
    />
  )
}
