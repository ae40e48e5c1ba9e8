/*
 * Renders one line for a thing of the package, as a link if it has an address and as plain text
 * otherwise. Pointing at it or focusing it writes the id of the thing to the shared highlight
 * store, from which the tree reads which line to bring out; leaving it clears that again.
 */
import { type ReactNode, useEffect } from 'react'
import { Link } from 'react-router'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { thingIdOf } from './tree-nodes.ts'
import { clearTreeHighlight, highlightInTree } from './tree-stores.ts'

type ThingLinkProps = {
  readonly label: string
  readonly secondaryLabel?: string | undefined
  readonly subject: ProblemSubject | undefined
  /** Without an address the thing is only named. */
  readonly to: string | undefined
  readonly onFollow?: () => void
  readonly children?: ReactNode
}

/** A line for a thing of the package, which stands out in the tree while it is pointed at. */
export function ThingLink({ label, secondaryLabel, subject, to, onFollow, children }: ThingLinkProps) {
  // Clears on unmount too: a line that goes away while it is pointed at, as after a click that
  // changes the page, may get no leave or blur event.
  useEffect(() => clearTreeHighlight, [])
  // Without a subject there is nothing to find in the tree, and the store is not touched.
  const highlight = () => subject && highlightInTree(thingIdOf(subject))
  const props = {
    onMouseEnter: highlight,
    onMouseLeave: clearTreeHighlight,
    onFocus: highlight,
    onBlur: clearTreeHighlight,
    className: 'flex min-h-7 items-center gap-1.5 rounded-sm px-1.5 -outline-offset-2 hover:bg-hover',
  }
  const content = (
    <>
      <span title={label} className="min-w-0 truncate">
        {label}
      </span>
      {secondaryLabel !== undefined && (
        <span className="min-w-0 cut-first truncate text-muted text-sm">{secondaryLabel}</span>
      )}
      {children}
    </>
  )
  return to === undefined ? (
    <span {...props}>{content}</span>
  ) : (
    <Link {...props} to={to} onClick={onFollow}>
      {content}
    </Link>
  )
}
