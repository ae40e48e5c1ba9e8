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

type StatusAlertProps = {
  severity: Status
  title: string
  description?: string
  items?: readonly string[]
  action?: { readonly label: string; readonly onSelect: () => void; readonly testId?: string }
  testId?: string
}

export function StatusAlert({ severity, title, description, items = [], action, testId }: StatusAlertProps) {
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
      </div>
      {action !== undefined && (
        <Button size="small" onClick={action.onSelect} testId={action.testId} className="-my-1">
          {action.label}
        </Button>
      )}
    </section>
  )
}
