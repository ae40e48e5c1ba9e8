import '@xyflow/react/base.css'
import { ReactFlow, ViewportPortal } from '@xyflow/react'
import { Maximize, Minus, Plus } from 'lucide-react'
import {
  type ComponentType,
  type KeyboardEvent,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import { CoveredHeight } from './covered-height.ts'
import { boxesOf, type GraphBox, type GraphEdge, type GraphNode, type GraphSize } from './graph.ts'
import { type GraphCardProps, GraphCards } from './graph-cards.tsx'
import { GraphLines, type LineLook } from './graph-lines.tsx'
import { GRAPH_LEVELS, type GraphSelectionState } from './graph-selection.ts'
import { type Direction, nextCard } from './next-card.ts'
import { useMeasured } from './use-measured.ts'
import {
  drawnPart,
  openingView,
  type PictureView,
  viewOfAll,
  withCardInSight,
  ZOOM,
  zoomed,
} from './view-of-picture.ts'

type GraphCanvasProps<Node extends GraphNode, Edge extends GraphEdge> = {
  /** Accessible name of the picture. */
  label: string
  /** Names the graph: the part of it that the user looks at is kept while the tab is open. */
  viewKey: string
  /** The card around which a picture opens that is too large to be read as a whole; without one it is the upper left. */
  startId?: string | undefined
  /** Of a graph that was placed. */
  selection: GraphSelectionState<Node, Edge>
  /** Fills the box that the layout has given to a node. Must stay the same component. */
  Card: ComponentType<GraphCardProps<Node>>
  /** Must stay the same function as long as it says the same. */
  lookOf: (edge: Edge) => LineLook
  /** What a screen reader says when the keys come to a card. */
  nameOf: (node: Node) => string
}

/**
 * Cards and lines, which the library moves and zooms. One Tab stop: arrows go from card to card, Enter selects, + and -
 * zoom, 0 shows all.
 */
export function GraphCanvas<Node extends GraphNode, Edge extends GraphEdge>({
  label,
  viewKey,
  startId,
  selection: { nodes, edges, selectedNode, select, clearSelection },
  Card,
  lookOf,
  nameOf,
}: GraphCanvasProps<Node, Edge>) {
  const t = useTranslate()
  const frame = useRef<HTMLDivElement>(null)
  const size = useMeasured(frame, sizeOf)
  const [chosenView, chooseView] = usePageState<PictureView | 'all' | undefined>(viewKey, undefined)
  const [focusedId, setFocusedId] = useState<string>()
  const boxes = useMemo(() => boxesOf(nodes), [nodes])
  const cards = useMemo(
    () =>
      new Map(nodes.flatMap(({ id, selectable }) => (selectable === false ? [] : ([[id, boxes.get(id)]] as const)))),
    [nodes, boxes],
  ) as ReadonlyMap<string, GraphBox>
  const view = useMemo(() => {
    if (size === undefined) return undefined
    if (chosenView === undefined) return openingView(boxes.values(), size, startId ? boxes.get(startId) : undefined)
    return chosenView === 'all' ? viewOfAll(boxes.values(), size) : chosenView
  }, [chosenView, size, boxes, startId])
  const focused = nodes.find(({ id }) => id === focusedId)
  const part = useSameBox(view && size && drawnPart(view, size))

  // The details may lead to a card that is out of sight, and cover one that was clicked.
  const coveredHeight = useContext(CoveredHeight)
  const selectedBox = selectedNode && boxes.get(selectedNode.id)
  const toFollow = selectedNode && `${selectedNode.id} ${coveredHeight}`
  const [followed, setFollowed] = usePageState(`${viewKey}.followed`, toFollow)
  useEffect(() => {
    // Before the cards are placed nobody knows what is selected.
    if (nodes.length === 0 || toFollow === followed || view === undefined || size === undefined) return
    setFollowed(toFollow)
    if (selectedBox === undefined) return
    const moved = withCardInSight(view, { ...size, height: size.height - coveredHeight }, selectedBox)
    if (moved !== view) chooseView(moved)
  }, [nodes.length, toFollow, followed, setFollowed, selectedBox, coveredHeight, view, size, chooseView])

  const selectEdge = useCallback((edge: Edge) => select({ kind: 'edge', id: edge.id }), [select])
  const selectNode = useCallback(
    ({ id, selectable }: Node) => {
      if (selectable === false) {
        clearSelection()
        return
      }
      setFocusedId(id)
      select({ kind: 'node', id })
    },
    [select, clearSelection],
  )

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey || size === undefined || view === undefined) return
    const direction = DIRECTIONS[event.key]
    if (direction !== undefined) {
      const present = focusedId !== undefined && cards.has(focusedId) ? focusedId : undefined
      const next =
        present === undefined ? (selectedNode?.id ?? cards.keys().next().value) : nextCard(cards, present, direction)
      const box = next === undefined ? undefined : cards.get(next)
      if (box !== undefined) {
        setFocusedId(next)
        const moved = withCardInSight(view, size, box)
        if (moved !== view) chooseView(moved)
      }
    } else if (event.key === 'Enter' || event.key === ' ') {
      if (focused !== undefined) select({ kind: 'node', id: focused.id })
    } else if (event.key === '+' || event.key === '=') chooseView(zoomed(view, size, ZOOM.step))
    else if (event.key === '-') chooseView(zoomed(view, size, 1 / ZOOM.step))
    else if (event.key === '0') chooseView('all')
    else return
    event.preventDefault()
  }

  const zoomBy = (factor: number) => view && size && chooseView(zoomed(view, size, factor))
  const focusedBox = focusedId === undefined ? undefined : cards.get(focusedId)
  return (
    <div className="relative size-full">
      <div
        ref={frame}
        role="application"
        aria-label={label}
        aria-description={t('pages:graph.keys')}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: one stop for the whole picture
        tabIndex={0}
        data-region-entry
        data-testid="graph-canvas"
        onKeyDown={onKeyDown}
        className={classNames('group size-full -outline-offset-2', focusedBox !== undefined && 'outline-none')}
      >
        {view !== undefined && (
          <ReactFlow
            viewport={view}
            onViewportChange={({ x, y, zoom }) => {
              // The library also tells of views that it was given.
              const isNews = Math.abs(x - view.x) + Math.abs(y - view.y) > 0.5 || Math.abs(zoom - view.zoom) > 0.001
              if (isNews) chooseView({ x, y, zoom })
            }}
            onPaneClick={clearSelection}
            minZoom={ZOOM.least}
            maxZoom={ZOOM.most}
            elementsSelectable={false}
            zoomOnDoubleClick={false}
            // Tall pictures are read like a page; with Ctrl the wheel zooms.
            panOnScroll
            disableKeyboardA11y
            deleteKeyCode={null}
            selectionKeyCode={null}
            multiSelectionKeyCode={null}
            proOptions={{ hideAttribution: true }}
            // Follows the window's scheme, not the system's.
            style={{ colorScheme: 'inherit', background: 'none' }}
          >
            <ViewportPortal>
              <GraphCards
                nodes={nodes}
                boxes={boxes}
                part={part}
                Card={Card}
                selectedId={selectedNode?.id}
                onClick={selectNode}
              />
              <GraphLines edges={edges} boxes={boxes} part={part} lookOf={lookOf} onSelect={selectEdge} />
              {focusedBox !== undefined && (
                <div
                  className="pointer-events-none absolute hidden rounded-md outline-2 outline-accent outline-offset-2 group-focus-visible:block"
                  style={{
                    left: focusedBox.x,
                    top: focusedBox.y,
                    width: focusedBox.width,
                    height: focusedBox.height,
                    zIndex: GRAPH_LEVELS.highlightedCard + 1,
                  }}
                />
              )}
            </ViewportPortal>
          </ReactFlow>
        )}
      </div>
      <p aria-live="polite" className="sr-only">
        {focused && nameOf(focused)}
      </p>
      <div className="absolute left-2 flex flex-col gap-1" style={{ bottom: coveredHeight + 12 }}>
        <ZoomButton label={t('pages:graph.zoomIn')} onClick={() => zoomBy(ZOOM.step)}>
          <Plus aria-hidden="true" />
        </ZoomButton>
        <ZoomButton label={t('pages:graph.zoomOut')} onClick={() => zoomBy(1 / ZOOM.step)}>
          <Minus aria-hidden="true" />
        </ZoomButton>
        <ZoomButton label={t('pages:graph.showAll')} onClick={() => chooseView('all')}>
          <Maximize aria-hidden="true" />
        </ZoomButton>
      </div>
    </div>
  )
}

const DIRECTIONS: Readonly<Record<string, Direction>> = {
  ArrowLeft: 'left',
  ArrowRight: 'right',
  ArrowUp: 'up',
  ArrowDown: 'down',
}

/** The keys do the same, so that the picture stays one Tab stop. */
function ZoomButton({ label, onClick, children }: { label: string; onClick: () => void; children: ReactNode }) {
  return (
    <Button variant="quiet" size="icon" aria-label={label} title={label} tabIndex={-1} onClick={onClick}>
      {children}
    </Button>
  )
}

const sizeOf = ({ clientWidth, clientHeight }: HTMLElement): GraphSize => ({ width: clientWidth, height: clientHeight })

/** The same object as long as it has the same numbers. */
function useSameBox(box: GraphBox | undefined): GraphBox | undefined {
  const { x, y, width, height } = box ?? {}
  // biome-ignore lint/correctness/useExhaustiveDependencies: the numbers are all that it has
  return useMemo(() => box, [x, y, width, height])
}
