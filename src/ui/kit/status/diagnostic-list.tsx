import { type ReactNode, startTransition, useEffect, useState } from 'react'
import { Link } from 'react-router'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { type Severity, severityTextClass, statusIcon } from './status-tokens.ts'
import { useHeldWhileAimed } from './use-held-while-aimed.ts'

export type DiagnosticLine = {
  /** Unique within the list. */
  readonly key: string
  readonly severity: Severity
  readonly message: string
  /** Address of the place that the message is about. */
  readonly to?: string | undefined
  /** Leads to a place on the page that is shown, or does something along with the way to the address. */
  readonly onSelect?: (() => void) | undefined
  /** What can be done about it right there. */
  readonly action?: { readonly label: string; readonly onSelect: () => void } | undefined
  /** Stands under the message. */
  readonly below?: ReactNode
  readonly testId?: string
}

export type DiagnosticListProps<Finding> = {
  findings: readonly Finding[]
  /** Words one finding. Called only for those that are drawn. */
  lineOf: (finding: Finding, position: number) => DiagnosticLine
  /** Accessible name of the list. */
  label: string
  testId?: string
}

const DRAWN_LINES = 200
/** About what a screen shows. */
const FIRST_LINES = 30

/** Messages in the plain text colour, each behind the mark of its severity: for reading many of them. */
export function DiagnosticList<Finding>({ label, testId, ...present }: DiagnosticListProps<Finding>) {
  const t = useTranslate()
  const {
    shown: { findings, lineOf },
    aiming,
  } = useHeldWhileAimed(present)
  const drawnCount = useDrawnCount()
  const more = findings.length - DRAWN_LINES
  return (
    <ul aria-label={label} data-testid={testId} {...aiming} className="flex flex-col">
      {distinctLines(findings.slice(0, drawnCount).map(lineOf)).map(({ key, action, below, ...line }) => (
        <li key={key} data-severity={line.severity}>
          <Line {...line} />
          {below !== undefined && <div className="pb-1 pl-7.5">{below}</div>}
          {action !== undefined && (
            <Button size="small" onClick={action.onSelect} className="mb-1 ml-7.5">
              {action.label}
            </Button>
          )}
        </li>
      ))}
      {more > 0 && <li className="py-1 pl-8 text-muted">{t('common:label.nameListMore', { count: more })}</li>}
    </ul>
  )
}

/** What is out of sight comes after the first frame, which would wait for a deferred value. */
function useDrawnCount(): number {
  const [drawnCount, setDrawnCount] = useState(FIRST_LINES)
  useEffect(() => {
    const frame = requestAnimationFrame(() => startTransition(() => setDrawnCount(DRAWN_LINES)))
    return () => cancelAnimationFrame(frame)
  }, [])
  return drawnCount
}

/** Two checks may find one fault: what reads alike and leads to the same place is told once. */
function distinctLines(lines: readonly DiagnosticLine[]): readonly DiagnosticLine[] {
  const told = new Set<string>()
  return lines.filter(({ message, to }) => {
    const text = `${to} ${message}`
    if (to !== undefined && told.has(text)) return false
    told.add(text)
    return true
  })
}

function Line({ severity, message, to, onSelect, testId }: Omit<DiagnosticLine, 'key' | 'action' | 'below'>) {
  const t = useTranslate()
  const Icon = statusIcon(severity)
  const content = (
    <>
      <Icon
        role="img"
        aria-label={t(`common:severity.${severity}`)}
        className={classNames('mt-0.5 size-4 shrink-0', severityTextClass(severity))}
      />
      <span className="min-w-0 break-words">{message}</span>
    </>
  )
  if (to !== undefined) {
    return (
      <Link to={to} onClick={onSelect} data-testid={testId} className={LEADING_LINE_CLASSES}>
        {content}
      </Link>
    )
  }
  if (onSelect !== undefined) {
    return (
      <button type="button" onClick={onSelect} data-testid={testId} className={LEADING_LINE_CLASSES}>
        {content}
      </button>
    )
  }
  return (
    <div data-testid={testId} className={LINE_CLASSES}>
      {content}
    </div>
  )
}

const LINE_CLASSES = 'flex w-full items-start gap-2 px-1.5 py-1 text-left'
const LEADING_LINE_CLASSES = `${LINE_CLASSES} rounded-sm -outline-offset-2 transition-colors hover:bg-hover`
