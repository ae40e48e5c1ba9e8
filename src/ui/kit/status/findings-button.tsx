/*
 * Shows a count of errors or warnings as a button that opens the list of findings in a popover.
 * The counts alone decide whether and how the button is drawn; the findings are needed only for
 * the list. The open state is held here, so that a chosen line and the footer can close the
 * popover.
 */
import { type ReactNode, useState } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { Popover } from '#ui/kit/popups/popover.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { diagnosticBadgeClass, SeverityCount } from './diagnostic-badge.tsx'
import { DiagnosticList, type DiagnosticListProps } from './diagnostic-list.tsx'

type FindingsButtonProps<Finding> = Pick<DiagnosticListProps<Finding>, 'lineOf'> & {
  /** A function is called when the list opens. */
  findings: readonly Finding[] | (() => readonly Finding[])
  /**
   * Taken as given and not checked against `findings`.
   */
  errorCount: number
  warningCount: number
  /** Below the list, such as the way to what is wrong elsewhere. */
  footer?: ((close: () => void) => ReactNode) | undefined
}

/** How many findings a page has, which opens their list. Shows the graver count alone, and nothing without any. */
export function FindingsButton<Finding>({
  errorCount,
  warningCount,
  findings,
  lineOf,
  footer,
}: FindingsButtonProps<Finding>) {
  const t = useTranslate()
  const [isOpen, setIsOpen] = useState(false)
  // Stands after the hooks, which have to run in the same order on every render.
  if (errorCount === 0 && warningCount === 0) return null
  // With 2 errors and 5 warnings the button shows the error mark and 2; the 5 appear only once
  // there are no errors.
  const [severity, count] = errorCount > 0 ? (['error', errorCount] as const) : (['warning', warningCount] as const)
  // A function is called anew on each render while the list is open, so it should be cheap and
  // free of side effects.
  const listed = findings instanceof Function ? (isOpen ? findings() : []) : findings
  return (
    <Popover
      open={isOpen}
      onOpenChange={setIsOpen}
      label={t('common:severity.findings')}
      className="w-96 max-w-[calc(100vw-2rem)]"
      trigger={
        <button
          type="button"
          data-testid={errorCount > 0 ? 'header-severity-blocked' : 'header-severity-warning'}
          className={classNames(diagnosticBadgeClass(severity), 'transition-colors hover:border-current')}
        >
          <SeverityCount severity={severity} count={count} />
        </button>
      }
    >
      <DiagnosticList
        label={t('common:severity.findings')}
        findings={listed}
        lineOf={(finding, position) => {
          const line = lineOf(finding, position)
          // A line that leads nowhere stays as it is: given an `onSelect`, it would be drawn as a
          // button.
          if (line.to === undefined && line.onSelect === undefined) return line
          return {
            ...line,
            // Comes after the spread to replace the line's own handler, which it still calls. A
            // line with only an address gets one too, so that following the link closes the
            // popover.
            onSelect() {
              setIsOpen(false)
              line.onSelect?.()
            },
          }
        }}
      />
      {footer !== undefined && (
        <div className="line-while-stuck sticky -bottom-3 -mx-3 -mb-3 bg-raised px-4.5 py-3 empty:hidden">
          {footer(() => setIsOpen(false))}
        </div>
      )}
    </Popover>
  )
}
