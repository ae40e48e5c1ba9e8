import { type LucideIcon, Trash2 } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { NavLink } from 'react-router'
import { Button } from '#ui/kit/button.tsx'
import { Badge } from '#ui/kit/status/badge.tsx'
import type { Severity } from '#ui/kit/status/status-tokens.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { TREE_CONTENT_CLASSES, TreeBranch, TreeChevron, TreeErrorBelowMark, TreeMark, TreeRow } from './tree-row.tsx'
import { useCollapsible } from './use-collapsible.ts'

type TreeItemProps = {
  label: string
  ariaLabel?: string
  icon?: LucideIcon
  prefixIcon?: LucideIcon
  /** A short word in a badge. */
  secondaryLabel?: string
  /** Route that the item opens. */
  to?: string
  expandable?: boolean
  defaultCollapsed?: boolean
  expanded?: boolean
  onToggle?: (expanded: boolean) => void
  level?: number
  diagnostic?: { readonly severity: Severity; readonly summary: string }
  hasChildError?: boolean
  highlighted?: boolean
  onDelete?: () => void
  children?: ReactNode
  /** Stands at the part that opens the page or, without a page, the item itself. */
  testId?: string
}

export function TreeItem(props: TreeItemProps) {
  const { label, ariaLabel, to, expandable = false, level = 0, diagnostic, onDelete, children, testId } = props
  const t = useTranslate()
  const { isExpanded, toggle, contentId } = useCollapsible(props)
  const labelId = useId()
  const deleteId = useId()
  const disclosure = { 'aria-expanded': isExpanded, 'aria-controls': isExpanded ? contentId : undefined }

  return (
    <div>
      <TreeRow level={level} highlighted={props.highlighted}>
        {to !== undefined ? (
          <>
            {expandable ? (
              <button
                type="button"
                aria-labelledby={labelId}
                {...disclosure}
                onClick={toggle}
                className="flex h-5 w-5 shrink-0 items-center rounded-sm -outline-offset-2"
              >
                <TreeChevron isExpanded={isExpanded} />
              </button>
            ) : (
              <span className="w-5 shrink-0" />
            )}
            <NavLink
              id={labelId}
              end
              to={to}
              aria-label={ariaLabel}
              data-testid={testId}
              className={TREE_CONTENT_CLASSES}
            >
              <Content {...props} />
            </NavLink>
          </>
        ) : expandable ? (
          <button
            id={labelId}
            type="button"
            aria-label={ariaLabel}
            {...disclosure}
            onClick={toggle}
            data-testid={testId}
            className={TREE_CONTENT_CLASSES}
          >
            <TreeChevron isExpanded={isExpanded} />
            <Content {...props} />
          </button>
        ) : (
          <span id={labelId} data-testid={testId} className={`pl-5.5 ${TREE_CONTENT_CLASSES}`}>
            <Content {...props} />
          </span>
        )}
        {diagnostic !== undefined && <TreeMark {...diagnostic} />}
        {props.hasChildError && expandable && !isExpanded && <TreeErrorBelowMark />}
        {onDelete !== undefined && (
          <Button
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
      </TreeRow>
      {expandable && isExpanded && (
        <TreeBranch id={contentId} label={ariaLabel ?? label}>
          {children}
        </TreeBranch>
      )}
    </div>
  )
}

function Content({ label, icon: Icon, prefixIcon: PrefixIcon, secondaryLabel }: TreeItemProps) {
  return (
    <>
      {PrefixIcon !== undefined && <PrefixIcon aria-hidden="true" className="size-3.5 shrink-0 text-muted" />}
      {Icon !== undefined && <Icon aria-hidden="true" className="size-4 shrink-0 text-muted" />}
      <span title={label} className="truncate">
        {label}
      </span>
      {secondaryLabel !== undefined && <Badge variant="secondary">{secondaryLabel}</Badge>}
    </>
  )
}
