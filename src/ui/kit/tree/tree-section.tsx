import { type LucideIcon, Plus } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { TreeLabel, type TreeLabelProps } from './tree-label.tsx'
import { TREE_ROW_PART, TreeBranch, TreeErrorBelowMark, TreeRow } from './tree-row.tsx'
import { useCollapsible } from './use-collapsible.ts'

type SectionProps = {
  label: string
  onAdd?: (() => void) | undefined
  /** Says what is added; without it the label of the section does. */
  addAriaLabel?: string | undefined
  expanded?: boolean | undefined
  onToggle?: ((expanded: boolean) => void) | undefined
  hasChildError?: boolean
  highlighted?: boolean
  /** A section without any cannot be opened. */
  children?: ReactNode
  testId?: string | undefined
}

type TreeSectionHeaderProps = SectionProps & {
  sharedStart?: TreeLabelProps['sharedStart']
  icon?: LucideIcon
  level?: number
}

/** A heading inside the tree, with the items that it gathers. */
export function TreeSectionHeader({ sharedStart, icon: Icon, level = 0, ...props }: TreeSectionHeaderProps) {
  const heading = (
    <>
      {Icon !== undefined && <Icon aria-hidden="true" className="size-4 shrink-0 text-muted" />}
      <TreeLabel label={props.label} sharedStart={sharedStart} className="text-muted" />
    </>
  )
  return <Section {...props} level={level} heading={heading} />
}

type TreeCategorySectionProps = SectionProps & {
  collapsible: boolean
  /** Says what stands in it. */
  tip?: string | undefined
}

/** A section of the whole tree; one that cannot be collapsed is a heading without a toggle. */
export function TreeCategorySection({ collapsible, tip, ...props }: TreeCategorySectionProps) {
  const heading = (
    <span title={tip} className="truncate font-semibold">
      {props.label}
    </span>
  )
  return <Section {...props} level={0} collapsible={collapsible} heading={heading} className="mt-2" />
}

function Section({
  level,
  collapsible = true,
  onAdd,
  addAriaLabel,
  hasChildError = false,
  expanded,
  onToggle,
  highlighted,
  testId,
  heading,
  className,
  children,
}: Omit<SectionProps, 'label'> & {
  level: number
  collapsible?: boolean
  heading: ReactNode
  className?: string
}) {
  const t = useTranslate()
  const { isExpanded, toggle } = useCollapsible({ expanded, onToggle })
  const addId = useId()
  const canToggle = collapsible && children !== undefined
  const showsItems = isExpanded || !canToggle
  return (
    <>
      <TreeRow
        level={level}
        content={heading}
        disclosure={canToggle ? { isExpanded, toggle } : undefined}
        highlighted={highlighted}
        className={className}
        testId={testId}
      >
        {(labelId) => (
          <>
            {hasChildError && !showsItems && <TreeErrorBelowMark />}
            {onAdd !== undefined && (
              <Button
                {...TREE_ROW_PART}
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
          </>
        )}
      </TreeRow>
      {showsItems && <TreeBranch>{children}</TreeBranch>}
    </>
  )
}
