/*
 * Draws a node of the tree and, by calling itself, the nodes below it. `LOOKS` chooses one of
 * three kit components for the kind, and all three receive the same label, open state, highlight
 * and content. What changes while the tree is in use comes from `TreeStateContext`, so lines have
 * to be drawn inside its provider. Buttons do nothing themselves: they pass the request stored in
 * the node to `ask`.
 */
import { KeyRound, Zap } from 'lucide-react'
import { createContext, memo, useContext } from 'react'
import type { TextBelow } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { TreeItem } from '#ui/kit/tree/tree-item.tsx'
import { TreeNote } from '#ui/kit/tree/tree-note.tsx'
import { TreeCategorySection, TreeSectionHeader } from '#ui/kit/tree/tree-section.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { PackageDialogRequest } from '#ui/pages/package/dialog-requests.ts'
import type { FindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import type { TreeMarks } from './tree-marks.ts'
import { type TreeNode, type TreeNodeKind, type TreeNote as TreeNoteKind, treeLineTestId } from './tree-nodes.ts'

/** What all lines read. */
export type TreeState = {
  /** Whether lines are open that somebody has opened or closed. */
  readonly opened: Readonly<Record<string, boolean>>
  readonly toggle: (nodeId: string, isOpen: boolean) => void
  /**
   * Looked up by node id: `errors` gives the findings of a line, `errorBelow` says whether
   * something under it has one.
   */
  readonly marks: TreeMarks
  readonly wording: FindingWording
  /** The thing that is pointed at elsewhere, and the lines above it. */
  readonly highlighted: { readonly nodeId: string; readonly path: readonly string[] } | undefined
  readonly isEditable: boolean
  readonly ask: (request: PackageDialogRequest) => void
}

/**
 * Starts as `null`, so that a line outside a provider fails at once instead of working with
 * made-up state.
 */
export const TreeStateContext = createContext<TreeState | null>(null)

type PackageTreeNodeProps = { readonly node: TreeNode; readonly depth?: number }

/**
 * A record over all kinds, so a new kind does not compile until it has a look.
 */
const LOOKS: Readonly<Record<TreeNodeKind, 'category' | 'section' | 'thing'>> = {
  domainModels: 'category',
  kvxCategory: 'category',
  unplaced: 'category',
  actionTransforms: 'category',
  uiComponents: 'category',
  masterSection: 'section',
  userSection: 'section',
  arraySection: 'section',
  userGroup: 'section',
  actionTransformGroup: 'section',
  rootResource: 'thing',
  masterData: 'thing',
  userData: 'thing',
  domainType: 'thing',
  actionTransform: 'thing',
  uiComponent: 'thing',
}

/** Categories and what stands directly below them. */
const DEPTH_OPEN_AT_FIRST = 2

/** A line with all that is open below it. */
export const PackageTreeNode = memo(function PackageTreeNode({ node, depth = 0 }: PackageTreeNodeProps) {
  // `memo` spares a line when its parent redraws with the same node, but a new context value
  // redraws each line that reads it.
  const state = useContext(TreeStateContext) ?? invariantViolation('Invariant violation: a line stands in no tree')
  const t = useTranslate()
  const { nodeId, label, sharedStart, children, notes = [], add, deletion } = node
  const { marks, highlighted } = state
  // A stored `false` counts as a choice, hence `??` and not `||`. Without a choice, depths 0 and 1
  // are open and depth 2 is closed.
  const expanded = state.opened[nodeId] ?? depth < DEPTH_OPEN_AT_FIRST
  // What lies in a closed line can only be pointed at there.
  const isHighlighted =
    highlighted?.nodeId === nodeId || (!expanded && children.length > 0 && highlighted?.path.includes(nodeId) === true)
  // Categories and the lines directly below them share level 0, so depths 0, 1, 2 and 3 give
  // levels 0, 0, 1 and 2.
  const level = Math.max(depth - 1, 0)
  // A note counts as content: a line with a note and no children can still be opened to read it.
  const isFilled = children.length > 0 || notes.length > 0
  const testId = treeLineTestId(node)
  const shared = {
    label,
    expanded,
    onToggle: (isOpen: boolean) => state.toggle(nodeId, isOpen),
    hasChildError: marks.errorBelow.has(nodeId),
    highlighted: isHighlighted,
    testId,
    children: isFilled ? (
      <>
        {notes.map((note) => (
          <TreeNote
            key={note}
            text={t(`common:tree.${NOTES[note].text}`)}
            level={depth}
            isError={note === 'catalogLoadError'}
            testId={`${testId}-${NOTES[note].testId}`}
          />
        ))}
        {children.map((child) => (
          <PackageTreeNode key={child.nodeId} node={child} depth={depth + 1} />
        ))}
      </>
    ) : undefined,
  }
  const onAdd = add && (() => state.ask(add))
  switch (LOOKS[node.kind]) {
    case 'category':
      // An empty category can be folded only in an editable package.
      return (
        <TreeCategorySection
          {...shared}
          tip={isExplained(node.kind) ? t(`common:tree.tip.${node.kind}`) : undefined}
          onAdd={onAdd}
          collapsible={children.length > 0 || state.isEditable}
        />
      )
    case 'section':
      return <TreeSectionHeader {...shared} sharedStart={sharedStart} onAdd={onAdd} level={level} />
    case 'thing': {
      const errors = marks.errors.get(nodeId)
      return (
        <TreeItem
          {...shared}
          sharedStart={sharedStart}
          secondaryLabel={node.secondaryLabel}
          prefixIcon={node.icon && ICONS[node.icon]}
          to={node.to}
          level={level}
          expandable={isFilled}
          diagnostic={errors && errorMark(errors, state.wording, t)}
          onDelete={deletion && (() => state.ask(deletion))}
        />
      )
    }
  }
})

/**
 * `as const` keeps the exact names, so the key built from `common:tree.tip.` is checked against
 * the texts that exist.
 */
const EXPLAINED = ['domainModels', 'kvxCategory', 'actionTransforms'] as const

/**
 * Uses `some` because `includes` on this tuple would not accept the wider `TreeNodeKind`.
 */
const isExplained = (kind: TreeNodeKind): kind is (typeof EXPLAINED)[number] =>
  EXPLAINED.some((explained) => explained === kind)

const ICONS = { boundKeys: KeyRound, action: Zap }

const MAX_TOLD_ERRORS = 5

/**
 * One finding becomes the summary itself. Several give a count as summary and their lines as
 * details, cut at `MAX_TOLD_ERRORS`: 7 errors show 5 lines and one more that counts the other 2,
 * while 5 errors show just their lines.
 */
function errorMark(errors: readonly Finding[], { findingLine }: FindingWording, t: Translate) {
  const lines = errors.slice(0, MAX_TOLD_ERRORS).map(findingLine)
  const [only = '', ...others] = lines
  if (others.length === 0) return { severity: 'error', summary: only } as const
  const count = errors.length
  const more = count > lines.length ? [t('common:label.nameListMore', { count: count - lines.length })] : []
  const summary = t('common:severity.headerErrorCount', { count })
  return { severity: 'error', summary, details: [...lines, ...more] } as const
}

const NOTES: Readonly<Record<TreeNoteKind, { readonly text: TextBelow<'common:tree'>; readonly testId: string }>> = {
  empty: { text: 'noneYet', testId: 'empty' },
  catalogLoadError: { text: 'catalogLoadError', testId: 'catalog-load-error' },
  authoredByParent: { text: 'arrayAuthoredByParent', testId: 'authored-by-parent' },
}
