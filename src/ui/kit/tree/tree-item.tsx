import { type LucideIcon, Trash2 } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { Button } from '#ui/kit/button.tsx'
import type { Severity } from '#ui/kit/status/status-tokens.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { TreeLabel, type TreeLabelProps } from './tree-label.tsx'
import { TREE_ROW_PART, TreeBranch, TreeErrorBelowMark, TreeMark, TreeRow } from './tree-row.tsx'
import { useCollapsible } from './use-collapsible.ts'

type TreeItemProps = {
  label: string
  sharedStart?: TreeLabelProps['sharedStart']
  ariaLabel?: string | undefined
  icon?: LucideIcon | undefined
  prefixIcon?: LucideIcon | undefined
  /** Follows the label in muted text, and is cut first. */
  secondaryLabel?: string | undefined
  /** Route that the item opens. */
  to?: string | undefined
  expandable?: boolean
  defaultCollapsed?: boolean
  expanded?: boolean | undefined
  onToggle?: ((expanded: boolean) => void) | undefined
  level?: number
  diagnostic?:
    | { readonly severity: Severity; readonly summary: string; readonly details?: readonly string[] }
    | undefined
  hasChildError?: boolean
  highlighted?: boolean
  onDelete?: (() => void) | undefined
  children?: ReactNode
  testId?: string
}

export function TreeItem(props: TreeItemProps) {
  const { expandable = false, level = 0, diagnostic, hasChildError = false, onDelete, children, testId } = props
  const t = useTranslate()
  const { isExpanded, toggle } = useCollapsible(props)
  const deleteId = useId()
  return (
    <>
      <TreeRow
        level={level}
        content={<Content {...props} />}
        ariaLabel={props.ariaLabel}
        to={props.to}
        disclosure={expandable ? { isExpanded, toggle } : undefined}
        highlighted={props.highlighted}
        testId={testId}
      >
        {(labelId) => (
          <>
            {diagnostic !== undefined && <TreeMark {...diagnostic} />}
            {hasChildError && expandable && !isExpanded && <TreeErrorBelowMark />}
            {onDelete !== undefined && (
              <Button
                {...TREE_ROW_PART}
                data-tree-delete=""
                id={deleteId}
                variant="quiet"
                size="icon"
                aria-label={t('common:button.delete')}
                aria-labelledby={`${deleteId} ${labelId}`}
                onClick={onDelete}
                testId={testId === undefined ? undefined : `${testId}-delete`}
                // Until then its place belongs to the label. It can be focused all the time.
                className="group-[:not(:hover,:focus-within)]:w-0 group-[:not(:hover,:focus-within)]:border-0 group-[:not(:hover,:focus-within)]:opacity-0"
              >
                <Trash2 aria-hidden="true" />
              </Button>
            )}
          </>
        )}
      </TreeRow>
      {expandable && isExpanded && <TreeBranch>{children}</TreeBranch>}
    </>
  )
}

function Content({ label, sharedStart, icon: Icon, prefixIcon: PrefixIcon, secondaryLabel }: TreeItemProps) {
  // What is cut off can be read on either of them.
  const whole = secondaryLabel === undefined ? label : `${label}\n${secondaryLabel}`
  return (
    <>
      {PrefixIcon !== undefined && <PrefixIcon aria-hidden="true" className="size-3.5 shrink-0 text-muted" />}
      {Icon !== undefined && <Icon aria-hidden="true" className="size-4 shrink-0 text-muted" />}
      <TreeLabel label={label} sharedStart={sharedStart} tip={whole} />
      {secondaryLabel !== undefined && (
        <span data-slot="badge" title={whole} className="min-w-0 cut-first truncate text-muted text-sm">
          {secondaryLabel}
        </span>
      )}
    </>
  )
}
