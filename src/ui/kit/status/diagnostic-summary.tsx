/*
 * Lists messages that lead nowhere, one row each, with the severity told by an icon. Only the icon
 * takes the severity's colour, and its translated label names the severity to screen readers,
 * since the message itself doesn't carry it.
 */
import { classNames } from '#ui/kit/class-names.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { type Severity, severityTextClass, statusIcon } from './status-tokens.ts'

/**
 * `key` has to be unique among the items, as React tells the rows apart by it.
 */
type DiagnosticSummaryItem = { readonly key: string; readonly severity: Severity; readonly message: string }

/** Messages in the plain text colour, each behind the mark of its severity: for reading many of them. */
export function DiagnosticSummary({ items, testId }: { items: readonly DiagnosticSummaryItem[]; testId?: string }) {
  const t = useTranslate()
  return (
    <ul data-testid={testId} className="flex flex-col gap-1.5">
      {items.map(({ key, severity, message }) => {
        const Icon = statusIcon(severity)
        return (
          <li key={key} data-severity={severity} className="flex items-start gap-2">
            <Icon
              role="img"
              aria-label={t(`common:severity.${severity}`)}
              className={classNames('mt-0.5 size-4 shrink-0', severityTextClass(severity))}
            />
            <span className="min-w-0 break-words">{message}</span>
          </li>
        )
      })}
    </ul>
  )
}
