import { type LucideIcon, Trash2 } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { Button } from '#ui/kit/button.tsx'
import type { Severity } from '#ui/kit/status/status-tokens.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { TREE_ROW_PART, TreeBranch, TreeErrorBelowMark, TreeMark, TreeRow } from './tree-row.tsx'
import { useCollapsible } from './use-collapsible.ts'

type TreeItemProps = {
  label: string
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
                className="opacity-0 focus-visible:opacity-100 group-focus-within:opacity-100 group-hover:opacity-100"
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

function Content({ label, icon: Icon, prefixIcon: PrefixIcon, secondaryLabel }: TreeItemProps) {
  return (
    <>
      {PrefixIcon !== undefined && <PrefixIcon aria-hidden="true" className="size-3.5 shrink-0 text-muted" />}
      {Icon !== undefined && <Icon aria-hidden="true" className="size-4 shrink-0 text-muted" />}
      <span title={label} className="min-w-0 truncate">
        {label}
      </span>
      {secondaryLabel !== undefined && (
        <span data-slot="badge" title={secondaryLabel} className="min-w-0 shrink-[9999] truncate text-muted text-sm">
          {secondaryLabel}
        </span>
      )}
    </>
  )
}
