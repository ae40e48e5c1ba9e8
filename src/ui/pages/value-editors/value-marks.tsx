/*
 * Small parts that the value editors share to mark the state of a value: that it can be cleared,
 * is present, is unfolded or does not fit its type. They are controlled by their callers,
 * reporting a click through a callback and showing what the props say. The mismatch block adds the
 * stored value as JSON and, unless it is disabled, a button to reset it.
 */
import { ChevronRight, X } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { Switch } from '#ui/kit/fields/check-box.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { formatSchemaTypeLabel } from './schema-type-label.ts'

type ClearValueButtonProps = {
  readonly disabled?: boolean | undefined
  readonly onClear: () => void
  testId?: string | undefined
}

/**
 * Must stand behind its field within the same parent element. The focus goes to the first input,
 * textarea or button found there in document order, which would be this button itself if it came
 * first.
 */
export function ClearValueButton({ disabled, onClear, testId }: ClearValueButtonProps) {
  const t = useTranslate()
  return (
    <Button
      variant="quiet"
      size="icon"
      aria-label={t('common:button.clear')}
      title={t('common:button.clear')}
      disabled={disabled}
      onClick={({ currentTarget: { parentElement } }) => {
        // The button goes with the value; the field that it stands behind stays.
        parentElement?.querySelector<HTMLElement>('input, textarea, button')?.focus()
        // Called after the focus has moved, since it may take this button off the page, and
        // removing a focused element loses the focus.
        onClear()
      }}
      {...(testId !== undefined && { testId: `${testId}-clear` })}
    >
      <X aria-hidden="true" />
    </Button>
  )
}

type NullableToggleProps = {
  /**
   * Names the switch for screen readers; the visible text beside it says only whether a value is
   * present.
   */
  readonly label: string
  readonly isPresent: boolean
  readonly disabled?: boolean | undefined
  /**
   * Receives the state that is asked for, not the present one.
   */
  readonly onToggle: (isPresent: boolean) => void
  readonly testId?: string
}

/** Whether an optional value is given at all. */
export function NullableToggle({ label, isPresent, disabled, onToggle, testId }: NullableToggleProps) {
  const t = useTranslate()
  return (
    <span className="flex shrink-0 items-center gap-1.5 text-muted">
      {t(isPresent ? 'common:label.valuePresent' : 'common:label.valueAbsent')}
      <Switch
        aria-label={label}
        checked={isPresent}
        disabled={disabled}
        onCheckedChange={onToggle}
        {...(testId !== undefined && { testId })}
      />
    </span>
  )
}

/**
 * The caller owns `isExpanded` and must flip it in `onToggle`, or the click shows no effect.
 */
type ExpandToggleProps = { readonly isExpanded: boolean; readonly onToggle: () => void; readonly children: ReactNode }

/**
 * The whole header is one button, so the children should be plain text or spans, without controls
 * of their own. The chevron is hidden from screen readers, which learn the state from
 * aria-expanded.
 */
export const ExpandToggle = ({ isExpanded, onToggle, children }: ExpandToggleProps) => (
  <button
    type="button"
    aria-expanded={isExpanded}
    onClick={onToggle}
    className="flex min-h-7 w-full items-center gap-1 rounded-md px-1 text-left hover:bg-hover"
  >
    <ChevronRight
      aria-hidden="true"
      className={classNames('size-4 shrink-0 text-muted transition-transform', isExpanded && 'rotate-90')}
    />
    {children}
  </button>
)

type TypeMismatchBlockProps = {
  readonly type: CatalogSchemaType
  readonly value: StaticValue | undefined
  readonly disabled?: boolean | undefined
  /**
   * The caller chooses what is written: PropertyValueEditor passes null for a clearable field and
   * the empty value of the type otherwise.
   */
  readonly onReset: () => void
  readonly testId?: string | undefined
}

/** A value that has another shape than its type stays until a person takes it away. */
export function TypeMismatchBlock({ type, value, disabled = false, onReset, testId }: TypeMismatchBlockProps) {
  const t = useTranslate()
  // Unique for each instance, so with several mismatches on a page each reset button is described
  // by its own message.
  const descriptionId = useId()
  const fact = t('common:valueEditor.typeMismatch', { type: formatSchemaTypeLabel(type) })
  // Used both in the message and as the label of the button, so that the two name the action
  // alike. A disabled block shows the bare fact and no button.
  const reset = t('common:valueEditor.resetToEmpty')
  return (
    <div className="flex min-w-0 flex-1 flex-col items-start gap-1">
      <StoredJson value={value} {...(testId !== undefined && { testId: `${testId}-mismatch` })} />
      <DiagnosticText severity="error" id={descriptionId} announce={false}>
        {disabled ? fact : t('common:valueEditor.typeMismatchReset', { fact, reset })}
      </DiagnosticText>
      {!disabled && (
        <Button size="small" aria-describedby={descriptionId} onClick={onReset}>
          {reset}
        </Button>
      )}
    </div>
  )
}

/** A stored value as it is written in the files, to be read and copied. */
export const StoredJson = ({ value, testId }: { readonly value: StaticValue | undefined; testId?: string }) => (
  <pre
    data-testid={testId}
    className="max-h-60 w-full select-text overflow-auto rounded-md border border-border bg-hover/50 px-2 py-1 font-mono text-sm whitespace-pre-wrap break-words"
  >
    {formattedJson(value)}
  </pre>
)

/**
 * JSON.stringify gives undefined, not a string, for undefined, hence the separate case. Null is
 * written as `null`.
 */
export const formattedJson = (value: StaticValue | undefined): string =>
  value === undefined ? '' : JSON.stringify(value, null, 2)
