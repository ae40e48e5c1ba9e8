import { classNames } from '#ui/kit/class-names.ts'
import { DiagnosticText } from './diagnostic-text.tsx'
import { type Severity, STATUS_TOKENS } from './status-tokens.ts'

type DiagnosticListItem = {
  readonly key: string
  readonly severity: Severity
  readonly message: string
  /** Leads to the place that the message is about. */
  readonly onSelect?: () => void
  readonly testId?: string
}

type DiagnosticListProps = {
  items: readonly DiagnosticListItem[]
  /** Accessible name of the list. */
  label: string
  testId?: string
}

export function DiagnosticList({ items, label, testId }: DiagnosticListProps) {
  return (
    <ul aria-label={label} data-testid={testId} className="flex flex-col gap-0.5">
      {items.map(({ key, severity, message, onSelect, testId: itemTestId }) => (
        <li key={key}>
          {onSelect === undefined ? (
            <DiagnosticText severity={severity} announce={false} testId={itemTestId} className="px-1.5 py-0.5">
              {message}
            </DiagnosticText>
          ) : (
            <button
              type="button"
              onClick={onSelect}
              data-testid={itemTestId}
              className={classNames(
                'w-full rounded-sm px-1.5 py-0.5 text-left transition-colors hover:underline',
                STATUS_TOKENS[severity].hoverBg,
              )}
            >
              <DiagnosticText severity={severity} announce={false}>
                {message}
              </DiagnosticText>
            </button>
          )}
        </li>
      ))}
    </ul>
  )
}
