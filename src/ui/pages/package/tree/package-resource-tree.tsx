/*
 * Draws the tree of a package and keeps it in step with the page shown. The tree model gives the
 * nodes and an index of entries by thing id; validation adds the error marks. Which lines are open
 * and how far the tree is scrolled are kept as page state per package. A change of address and a
 * pending request from the store both lead to the same reveal, which opens the lines above a thing
 * and scrolls to it.
 */
import { useCallback, useEffect, useMemo, useRef } from 'react'
import { useParams } from 'react-router'
import { AppRoutes } from '#core/contract/app-routes.ts'
import type { Package } from '#core/model/packages/package.ts'
import { Tree } from '#ui/kit/tree/tree.tsx'
import { TreeItem } from '#ui/kit/tree/tree-item.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { usePackageValidation } from '#ui/shell/hooks/use-package-validation.ts'
import { usePageScroll, usePageState } from '#ui/shell/workspace/page-state.ts'
import { NO_MARKS, treeMarks } from './tree-marks.ts'
import { type TreeEntry, usePackageTreeModel } from './tree-model.ts'
import { PackageTreeNode, type TreeState, TreeStateContext } from './tree-node.tsx'
import { treeLineTestId } from './tree-nodes.ts'
import { pendingRevealStore, settleReveal, treeHighlightStore } from './tree-stores.ts'

/**
 * Stands outside the component so that the starting value is the same object at each render.
 */
const NOTHING_OPENED: TreeState['opened'] = {}

type PackageResourceTreeProps = {
  readonly pkg: Package
  /** It stands on the overview itself, as high as its lines are. */
  readonly isInOverview?: boolean
}

/** What the package holds, by name. A thing that has no page yet stands there as text. */
export function PackageResourceTree({ pkg, isInOverview = false }: PackageResourceTreeProps) {
  const t = useTranslate()
  const ask = useAskFor()
  const { nodes, entries } = usePackageTreeModel(pkg.id)
  const details = usePackageValidation(pkg.id, { priority: true })?.details
  // Until validation has details the shared empty marks are used, and the nodes are not walked.
  const marks = useMemo(() => (details === undefined ? NO_MARKS : treeMarks(nodes, details)), [nodes, details])
  const wording = useFindingWording()
  const [opened, setOpened] = usePageState(`package.tree.${pkg.id}`, NOTHING_OPENED)
  const highlighted = entries.get(treeHighlightStore(({ thingId }) => thingId) ?? '')

  const tree = useRef<HTMLDivElement>(null)
  const scroll = usePageScroll(`package.tree.scroll.${pkg.id}`)
  // The element is needed twice: by the search for a line in reveal, and by the stored scroll
  // position. What the scroll callback returns is handed on, so that React gets it as the result
  // of the ref.
  const ref = useCallback(
    (element: HTMLDivElement) => {
      tree.current = element
      return scroll(element)
    },
    [scroll],
  )
  const reveal = useCallback(
    ({ node, nodesToOpen }: TreeEntry) => {
      // Only adds to what is open: with c closed, revealing a thing below a and b gives a and b
      // true and leaves c false.
      setOpened((present) => ({ ...present, ...Object.fromEntries(nodesToOpen.map((nodeId) => [nodeId, true])) }))
      // Its line is drawn by then.
      setTimeout(() => {
        const line = tree.current?.querySelector(`[data-testid="${CSS.escape(treeLineTestId(node))}"]`)
        line?.scrollIntoView({ block: 'nearest' })
      })
    },
    [setOpened],
  )
  const { domainTypeId, resourceId, transformId, definitionId } = useParams()
  const shownId = domainTypeId ?? resourceId ?? transformId ?? definitionId ?? ''
  // Makes the effect below run again once the shown thing turns up in the tree, as after it was
  // created, but not at each change of the entries.
  const isShownListed = entries.has(shownId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: lines that somebody closes stay closed
  useEffect(() => {
    const shown = entries.get(shownId)
    if (shown !== undefined) reveal(shown)
  }, [shownId, isShownListed])
  // A request for a thing that is not listed yet stays pending; it is settled only after its entry
  // was found and revealed.
  const pending = entries.get(pendingRevealStore(({ thingId }) => thingId) ?? '')
  useEffect(() => {
    if (pending === undefined) return
    reveal(pending)
    settleReveal()
  }, [pending, reveal])

  const { isEditable } = pkg
  // Kept stable while nothing in it changes, as each new context value renders all lines that read
  // it.
  const state = useMemo(
    (): TreeState => ({
      opened,
      toggle: (nodeId, isOpen) => setOpened((present) => ({ ...present, [nodeId]: isOpen })),
      marks,
      wording,
      highlighted: highlighted && { nodeId: highlighted.node.nodeId, path: highlighted.nodesToOpen },
      isEditable,
      ask,
    }),
    [opened, setOpened, marks, wording, highlighted, isEditable, ask],
  )
  return (
    <Tree
      ref={ref}
      label={t('common:tree.label')}
      // Its categories begin where the titles of the page do.
      className={isInOverview ? '-ml-6' : 'h-full p-1.5'}
      testId="package-resource-tree"
    >
      {!isInOverview && (
        <TreeItem label={t('common:tree.overview')} to={AppRoutes.packageUrl(pkg.id)} testId="tree-link-overview" />
      )}
      <TreeStateContext value={state}>
        {nodes.map((node) => (
          <PackageTreeNode key={node.nodeId} node={node} />
        ))}
      </TreeStateContext>
    </Tree>
  )
}
