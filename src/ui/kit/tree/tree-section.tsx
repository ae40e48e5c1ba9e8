import { type LucideIcon, Plus } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { TREE_CONTENT_CLASSES, TreeBranch, TreeChevron, TreeErrorBelowMark, TreeRow } from './tree-row.tsx'
import { useCollapsible } from './use-collapsible.ts'

type SectionProps = {
  label: string
  onAdd?: () => void
  /** Says what is added; without it the label of the section does. */
  addAriaLabel?: string
  expanded?: boolean
  onToggle?: (expanded: boolean) => void
  hasChildError?: boolean
  children?: ReactNode
  testId?: string
}

type TreeSectionHeaderProps = SectionProps & { icon?: LucideIcon; level?: number }

/** A heading inside the tree, with the items that it gathers. */
export function TreeSectionHeader({ icon: Icon, level = 0, ...props }: TreeSectionHeaderProps) {
  const heading = (
    <>
      {Icon !== undefined && <Icon aria-hidden="true" className="size-4 shrink-0 text-muted" />}
      <span title={props.label} className="truncate text-muted">
        {props.label}
      </span>
    </>
  )
  return <Section {...props} level={level} collapsible heading={heading} />
}

type TreeCategorySectionProps = SectionProps & { collapsible: boolean }

/** A section of the whole tree; one that cannot be collapsed is a heading without a toggle. */
export function TreeCategorySection({ collapsible, ...props }: TreeCategorySectionProps) {
  const heading = <span className="truncate font-semibold text-sm">{props.label}</span>
  return <Section {...props} level={0} collapsible={collapsible} heading={heading} />
}

function Section({
  label,
  level,
  collapsible,
  onAdd,
  addAriaLabel,
  hasChildError = false,
  expanded,
  onToggle,
  testId,
  heading,
  children,
}: SectionProps & { level: number; collapsible: boolean; heading: ReactNode }) {
  const t = useTranslate()
  const { isExpanded, toggle, contentId } = useCollapsible({ expanded, onToggle })
  const labelId = useId()
  const addId = useId()
  const showsItems = isExpanded || !collapsible
  return (
    <div>
      <TreeRow level={level}>
        {collapsible ? (
          <button
            id={labelId}
            type="button"
            aria-expanded={isExpanded}
            aria-controls={isExpanded ? contentId : undefined}
            onClick={toggle}
            data-testid={testId}
            className={TREE_CONTENT_CLASSES}
          >
            <TreeChevron isExpanded={isExpanded} />
            {heading}
          </button>
        ) : (
          <span id={labelId} className={`pl-5.5 ${TREE_CONTENT_CLASSES}`}>
            {heading}
          </span>
        )}
        {hasChildError && !showsItems && <TreeErrorBelowMark />}
        {onAdd !== undefined && (
          <Button
            id={addId}
            variant="quiet"
            size="icon"
            aria-label={addAriaLabel ?? t('common:button.add')}
            aria-labelledby={addAriaLabel === undefined ? `${addId} ${labelId}` : undefined}
            onClick={onAdd}
            testId={testId === undefined ? undefined : `${testId}-add`}
          >
            <Plus aria-hidden="true" />
          </Button>
        )}
      </TreeRow>
      {showsItems && (
        <TreeBranch id={contentId} label={label}>
          {children}
        </TreeBranch>
      )}
    </div>
  )
}
