import type { ReactNode } from 'react'
import { DIALOG_FOOTER_CLASSES } from './dialog-frame.ts'

type DecisionFooterProps = {
  /** The button that gives up the user's work; apart from the others, so that nobody hits it by mistake. */
  readonly drop: ReactNode
  /** The button that changes nothing, then the safe way on, if there is one. */
  readonly children: ReactNode
}

/** For questions about unsaved work, so that each answer stands in the same place in all of them. */
export function DecisionFooter({ drop, children }: DecisionFooterProps) {
  return (
    <div className={`${DIALOG_FOOTER_CLASSES} flex-wrap`}>
      <div className="mr-auto">{drop}</div>
      <div className="ml-auto flex gap-2">{children}</div>
    </div>
  )
}
