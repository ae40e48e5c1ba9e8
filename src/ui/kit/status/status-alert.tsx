import { useId } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { ErrorDetailList } from './error-detail-list.tsx'
import { type AlertVariant, STATUS_TOKENS, type Status } from './status-tokens.ts'

const VARIANT_CLASSES: Readonly<Record<AlertVariant, string>> = {
  destructive: 'border-destructive/35 bg-destructive/6',
  warning: 'border-warning/35 bg-warning/6',
  info: 'border-info/35 bg-info/6',
  success: 'border-success/35 bg-success/6',
}

type AlertAction = {
  readonly label: string
  /** Accessible name, where several actions share a label. */
  readonly name?: string
  readonly onSelect: () => void
  readonly testId?: string
}

type AlertLine = { readonly text: string; readonly action?: AlertAction | undefined }

type StatusAlertProps = {
  severity: Status
  title: string
  description?: string
  items?: readonly string[]
  /** In place of `items`: several things, each of which something can be done about. */
  lines?: readonly AlertLine[]
  action?: AlertAction
  testId?: string
}

export function StatusAlert({
  severity,
  title,
  description,
  items = [],
  lines = [],
  action,
  testId,
}: StatusAlertProps) {
  const titleId = useId()
  const { icon: Icon, text, alertVariant } = STATUS_TOKENS[severity]
  return (
    <section
      role={severity === 'error' ? 'alert' : 'status'}
      aria-labelledby={titleId}
      data-severity={severity}
      data-testid={testId}
      className={classNames('flex items-start gap-2 rounded-md border px-3 py-2', VARIANT_CLASSES[alertVariant])}
    >
      <Icon aria-hidden="true" className={classNames('mt-0.5 size-4 shrink-0', text)} />
      <div className="flex min-w-0 flex-1 flex-col gap-1 break-words">
        <p id={titleId} className={classNames('font-medium', text)}>
          {title}
        </p>
        {description !== undefined && <p>{description}</p>}
        {items.length > 0 && <ErrorDetailList details={items} />}
        {lines.length > 0 && (
          <ul className="flex flex-col gap-1">
            {lines.map((line, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: plain lines, which may repeat
              <li key={index} className="flex items-start justify-between gap-4">
                <span className="min-w-0">{line.text}</span>
                {line.action !== undefined && (
                  <button
                    type="button"
                    aria-label={line.action.name}
                    onClick={line.action.onSelect}
                    data-testid={line.action.testId}
                    className="shrink-0 rounded-sm text-accent-hover hover:underline"
                  >
                    {line.action.label}
                  </button>
                )}
              </li>
            ))}
          </ul>
        )}
      </div>
      {action !== undefined && (
        <Button size="small" onClick={action.onSelect} testId={action.testId} className="-my-1">
          {action.label}
        </Button>
      )}
    </section>
  )
}
