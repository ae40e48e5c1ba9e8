import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { ExplainedMark } from '#ui/kit/status/explained-mark.tsx'
import { type Severity, statusIcon, statusTextClass } from '#ui/kit/status/status-tokens.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

const INDENT_PX = 12

/** What every line of a tree is made of. */
export const TREE_CONTENT_CLASSES =
  'flex h-full min-w-0 flex-1 items-center gap-1.5 rounded-sm text-left -outline-offset-2'

export function TreeRow({
  level,
  highlighted = false,
  children,
}: {
  level: number
  highlighted?: boolean
  children: ReactNode
}) {
  return (
    <div
      data-highlighted={highlighted || undefined}
      style={{ paddingInlineStart: level * INDENT_PX }}
      className="group flex h-7 items-center gap-0.5 rounded-sm pr-1 transition-colors hover:bg-hover has-aria-[current=page]:bg-selected data-highlighted:bg-accent/8 data-highlighted:outline-1 data-highlighted:outline-accent/50 data-highlighted:-outline-offset-1"
    >
      {children}
    </div>
  )
}

export function TreeChevron({ isExpanded }: { isExpanded: boolean }) {
  return (
    <span className="-mr-1 flex w-5 shrink-0 justify-center">
      <ChevronRight
        aria-hidden="true"
        className={classNames('size-3.5 text-muted transition-transform', isExpanded && 'rotate-90')}
      />
    </span>
  )
}

export function TreeBranch({ id, label, children }: { id?: string; label: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for controls
    <div role="group" id={id} aria-label={label}>
      {children}
    </div>
  )
}

export function TreeMark({ severity, summary }: { severity: Severity; summary: string }) {
  const Icon = statusIcon(severity)
  return (
    <ExplainedMark summary={summary} className={classNames('shrink-0 rounded-sm p-0.5', statusTextClass(severity))}>
      <Icon aria-hidden="true" className="size-3.5" />
    </ExplainedMark>
  )
}

/** On a collapsed line only: an open one shows the error itself. */
export function TreeErrorBelowMark() {
  const t = useTranslate()
  return <TreeMark severity="error" summary={t('common:severity.errorBelow')} />
}
