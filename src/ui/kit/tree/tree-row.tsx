import { ChevronRight } from 'lucide-react'
import { createContext, type ReactNode, useContext, useId } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { ExplainedMark } from '#ui/kit/status/explained-mark.tsx'
import { type Severity, statusIcon, statusTextClass } from '#ui/kit/status/status-tokens.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useIsShown } from './shown-path.ts'

const INDENT_PX = 10

/** How deep a line stands, which its indentation does not tell. */
const Depth = createContext(1)

type TreeRowProps = {
  /** Of the indentation. */
  level: number
  /** What the line is called, and shown. */
  content: ReactNode
  ariaLabel?: string | undefined
  to?: string | undefined
  /** Only for a line that can be opened and closed. */
  disclosure?: { readonly isExpanded: boolean; readonly toggle: () => void } | undefined
  highlighted?: boolean | undefined
  /** Marks, then buttons. Those that take the focus have `TREE_ROW_PART`. */
  children?: ((labelId: string) => ReactNode) | undefined
  className?: string
  testId?: string | undefined
}

/** For a part of a line that Tab leads to while the line has the focus; the tree sets the number. */
export const TREE_ROW_PART = { 'data-tree-part': '', tabIndex: -1 } as const

/** One line of a tree. Its keys do what a click on its parts does. */
export function TreeRow({
  level,
  content,
  ariaLabel,
  to,
  disclosure,
  highlighted = false,
  children,
  className,
  testId,
}: TreeRowProps) {
  const labelId = useId()
  const isCurrent = useIsShown(to)
  const toggleProps = disclosure && { tabIndex: -1, onClick: disclosure.toggle, 'data-tree-toggle': '' }
  return (
    <div
      role="treeitem"
      aria-level={useContext(Depth)}
      aria-expanded={disclosure?.isExpanded}
      aria-current={isCurrent ? 'page' : undefined}
      aria-label={ariaLabel}
      aria-labelledby={ariaLabel === undefined ? labelId : undefined}
      tabIndex={-1}
      data-highlighted={highlighted || undefined}
      data-testid={testId}
      style={{ paddingInlineStart: level * INDENT_PX }}
      className={classNames(
        'group flex h-7 scroll-my-2 items-center gap-0.5 rounded-sm pr-1 -outline-offset-2 transition-colors hover:bg-hover aria-[current=page]:bg-selected data-highlighted:bg-accent/8 data-highlighted:outline-1 data-highlighted:outline-accent/50 data-highlighted:-outline-offset-1',
        className,
      )}
    >
      {to !== undefined ? (
        <>
          {disclosure !== undefined && (
            <button
              {...toggleProps}
              type="button"
              aria-labelledby={labelId}
              className="mr-1 flex h-full shrink-0 items-center"
            >
              <Chevron {...disclosure} />
            </button>
          )}
          <a
            id={labelId}
            href={to}
            tabIndex={-1}
            data-tree-link=""
            className={classNames(CONTENT_CLASSES, disclosure === undefined && 'pl-5.5')}
          >
            {content}
          </a>
        </>
      ) : disclosure !== undefined ? (
        <button {...toggleProps} id={labelId} type="button" className={CONTENT_CLASSES}>
          <Chevron {...disclosure} />
          {content}
        </button>
      ) : (
        <span id={labelId} className={`pl-5.5 ${CONTENT_CLASSES}`}>
          {content}
        </span>
      )}
      {children?.(labelId)}
    </div>
  )
}

const CONTENT_CLASSES = 'flex h-full min-w-0 flex-1 items-center gap-1.5 rounded-sm text-left -outline-offset-2'

function Chevron({ isExpanded }: { isExpanded: boolean }) {
  return (
    <span className="-mr-1 flex w-5 shrink-0 justify-center">
      <ChevronRight
        aria-hidden="true"
        className={classNames('size-3.5 text-muted transition-transform', isExpanded && 'rotate-90')}
      />
    </span>
  )
}

/** The lines below a line. */
export function TreeBranch({ children }: { children: ReactNode }) {
  return <Depth value={useContext(Depth) + 1}>{children}</Depth>
}

type TreeMarkProps = {
  severity: Severity
  summary: string
  details?: readonly string[]
  /** Of what has changed since, and is being checked anew. */
  isOutdated?: boolean
}

export function TreeMark({ severity, summary, details, isOutdated = false }: TreeMarkProps) {
  const Icon = statusIcon(severity)
  return (
    <ExplainedMark
      summary={summary}
      details={details}
      focusProps={TREE_ROW_PART}
      className={classNames('shrink-0 rounded-sm p-0.5', statusTextClass(severity), isOutdated && 'opacity-40')}
    >
      <Icon aria-hidden="true" className="size-3.5" />
    </ExplainedMark>
  )
}

/** On a collapsed line only: an open one shows the error itself. */
export function TreeErrorBelowMark() {
  const t = useTranslate()
  return <TreeMark severity="error" summary={t('common:severity.errorBelow')} />
}
