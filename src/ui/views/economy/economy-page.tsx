/*
 * Draws the economy model as a graph beside a panel of details and findings. The model is
 * projected to a level, reduced to the visible cards, turned into cards and lines and then laid
 * out, each step starting from the result of the one before. Level, centre, selection and the
 * isolated cards switch are kept in page state. A change of level goes through showCard, which
 * sets level, centre and selection together, so that they keep referring to the same card.
 */
import { useCallback, useEffect, useId, useMemo } from 'react'
import { CheckBox } from '#ui/kit/fields/check-box.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import { GraphCanvas } from '#ui/views/graph/graph-canvas.tsx'
import type { LineLook } from '#ui/views/graph/graph-lines.tsx'
import { GraphPageFrame, PictureBoundary } from '#ui/views/graph/graph-page-frame.tsx'
import { type GraphSelection, useGraphSelection } from '#ui/views/graph/graph-selection.ts'
import { graphViewState } from '#ui/views/graph/graph-view-state.ts'
import { type GraphLayoutOptions, layoutLayeredGraph } from '#ui/views/graph/layered-layout.ts'
import { LevelSwitch } from '#ui/views/graph/level-switch.tsx'
import { liftEdges } from '#ui/views/graph/lift-edges.ts'
import { useGraphLayout } from '#ui/views/graph/use-graph-layout.ts'
import { EconomyNode, measureEconomyNode } from './cards.tsx'
import { EdgeDetails, HeldThings, NodeDetails } from './details.tsx'
import { diagnosticGroups } from './diagnostic-groups.tsx'
import { type EconomyCard, type EconomyLine, economyGraph } from './economy-graph.ts'
import { ECONOMY_LEVELS, type EconomyLevel } from './model/economy-flow-model.ts'
import type { FlowNode } from './model/flow-graph.ts'
import { heldThingsOf, mostConnected, surroundingsOf } from './model/neighbourhood.ts'
import { useEconomyModel } from './use-economy-model.ts'
import { useEconomyNames } from './use-economy-names.ts'
import { CLEAR_CARDS, cardOnLevel, clearestLevel, selectVisibleEconomyNodes, startOf } from './visible-nodes.ts'

/**
 * Used both for reading the stored selection directly and for useGraphSelection. The two uses must
 * share one key, or the centre would be judged by a different selection from the one on the
 * canvas.
 */
const SELECTION_KEY = 'economy.selection'

/** Where what players hold comes from, and where it goes. */
export function EconomyPage() {
  const t = useTranslate()
  const isolatedId = useId()
  const { project } = useProjectPage()
  const source = useEconomyModel()
  // Undefined until the source is ready; the values derived from it below then stay undefined or
  // empty, and the hooks still run in the same order.
  const model = source.status === 'ready' ? source.model : undefined
  const names = useEconomyNames()
  const words = useFindingNames(project)
  const [chosenLevel, chooseLevel] = usePageState<EconomyLevel | undefined>('economy.level', undefined)
  const [showIsolated, setShowIsolated] = usePageState('economy.isolated', false)
  const [chosenCentreId, setCentreId] = usePageState<string | undefined>('economy.centre', undefined)
  // Without a selection the picture goes back to the whole.
  const [kept] = usePageState<GraphSelection>(SELECTION_KEY, undefined)
  // Read from page state and not from selectedNode, because the centre decides what gets laid out,
  // while selectedNode is known only after the layout.
  const hasSelection = kept !== undefined
  // Ignores the stored centre in the very render in which the selection is gone, without waiting
  // for the effect below.
  const centreId = hasSelection ? chosenCentreId : undefined
  useEffect(() => {
    // Clears the stored centre as well; otherwise the next selection would bring back the old one.
    if (!hasSelection) setCentreId(undefined)
  }, [hasSelection, setCentreId])
  // A level chosen by the user wins. Without one the model suggests the clearest, and as long as
  // there is no model the row level stands in.
  const level = useMemo(() => chosenLevel ?? (model && clearestLevel(model)) ?? 'instance', [chosenLevel, model])
  const isRowLevel = level === 'instance'

  const visible = useMemo(
    () => model && selectVisibleEconomyNodes(model.project(level), { isRowLevel, showIsolated, centreId }),
    [model, level, isRowLevel, showIsolated, centreId],
  )
  const graph = useMemo(() => visible && economyGraph(visible, isRowLevel, names), [visible, isRowLevel, names])
  // The threshold is exclusive: a graph of exactly CLEAR_CARDS cards still gets the slower options
  // that keep the order of the rows.
  const layout = useGraphLayout({
    nodes: graph?.nodes,
    edges: graph?.edges,
    options: (graph?.nodes.length ?? 0) > CLEAR_CARDS ? MANY_CARDS_OPTIONS : LAYOUT_OPTIONS,
    computeLayout: layoutEconomy,
  })
  // While a layout is being computed or has failed there are no placed cards, so useGraphSelection
  // receives undefined for both lists.
  const placed = layout.status === 'ready' ? layout : undefined
  const selection = useGraphSelection(SELECTION_KEY, placed?.nodes, placed?.edges)
  const { select, selectedNode, selectedEdge } = selection

  const selected = selectedNode?.data.node
  // Only a cluster has members to rank. The edges come from the base graph at whatever level is
  // shown, not from the projected one.
  const members = useMemo(
    () => (selected?.kind === 'cluster' && model ? mostConnected(selected.members, model.baseGraph.edges) : []),
    [selected, model],
  )

  const details = useMemo(() => {
    // True when the picture has a centre and some other card in it is selected. The details of
    // that card are then worked out from the whole graph of the level, so they do not depend on
    // what is drawn around the centre. In the other cases the picture itself is enough.
    const isPart = visible?.centre !== undefined && selected !== undefined && selected.id !== visible.centre.id
    return isPart && model ? surroundingsOf(model.project(level), selected) : visible
  }, [visible, selected, model, level])
  const heldThings = useMemo(() => model && heldThingsOf(model.baseGraph), [model])
  const startId = useMemo(() => visible && startOf(visible, showIsolated)?.id, [visible, showIsolated])

  /** Where not everything fits into the picture, the card moves into its middle. */
  const showCard = useCallback(
    (shownLevel: EconomyLevel, node: FlowNode | undefined) => {
      // The three calls belong together. Without a node, centre and selection are both cleared and
      // only the level remains; with one, the card becomes centre and selection at once, which
      // matters because a centre without a selection is dropped.
      chooseLevel(shownLevel)
      setCentreId(node?.id)
      select(node && { kind: 'node', id: node.id })
    },
    [chooseLevel, setCentreId, select],
  )
  // Carries the selection over to its card on the next level. With nothing selected, or no such
  // card, the new level opens as a whole.
  const onLevelChange = (next: EconomyLevel) => showCard(next, model && selected && cardOnLevel(model, selected, next))
  const onSelect = (node: FlowNode) => {
    // False whenever there is a centre, even if the card is drawn, so choosing a neighbour there
    // moves the picture on to it. In a picture without a centre, a card that is drawn is merely
    // selected and nothing moves.
    const isInPicture = visible?.centre === undefined && visible?.nodes.has(node.id)
    if (node.kind === 'cluster' || isInPicture) select({ kind: 'node', id: node.id })
    else showCard('instance', node)
  }

  // Built from the problems of the base graph, so the findings stay the same when level, centre or
  // selection change. The list is empty until both the model and the words are there.
  const findings = useMemo(
    () =>
      model === undefined || words === undefined
        ? []
        : diagnosticGroups(model.baseGraph.problems, { t, words, project, entryName: names.entry }),
    [model, t, words, project, names],
  )
  // Grouping by role is tested first, since its hint must win even when the level is that of rows.
  const hint = visible?.isByRole ? 'hintRoles' : isRowLevel ? 'hintRows' : 'hintOthers'
  const state = graphViewState({
    texts: {
      sourceEmpty: t('pages:graph.computing'),
      emptyGraph: t('pages:economy.empty'),
      layoutFailed: t('pages:graph.drawingFailed'),
      computing: t('pages:graph.computing'),
    },
    testIdPrefix: 'economy',
    source,
    hasGraph: graph !== undefined,
    layout,
    nodeCount: graph?.nodes.length ?? 0,
    wording: { errorLine: () => t('pages:graph.drawingFailed') },
  })
  return (
    <GraphPageFrame
      testId="economy-page"
      title={t('common:nav.economy')}
      controls={<EconomyLevelSwitch level={level} onLevelChange={onLevelChange} />}
      actions={
        visible !== undefined &&
        visible.isolatedCount > 0 &&
        visible.canShowIsolated && (
          <label
            htmlFor={isolatedId}
            // On a narrow page it stands below the header, over the picture.
            className="absolute top-13 right-4 z-10 flex items-center gap-2 @min-[672px]/page:static"
          >
            <CheckBox
              id={isolatedId}
              checked={showIsolated}
              onCheckedChange={setShowIsolated}
              testId="economy-isolated"
            />
            {t('pages:economy.showIsolated', { count: visible.isolatedCount })}
          </label>
        )
      }
      state={state}
      hasSelection={selectedNode !== undefined || selectedEdge !== undefined}
      onClose={selection.clearSelection}
      findings={findings}
      details={
        details !== undefined && selected !== undefined ? (
          <NodeDetails
            node={selected}
            graph={details}
            names={names}
            isCounted={!isRowLevel}
            members={members}
            onSelect={onSelect}
          />
        ) : visible !== undefined && selectedEdge?.data !== undefined ? (
          <EdgeDetails edge={selectedEdge.data.edge} graph={visible} names={names} onSelect={onSelect} />
        ) : (
          <div className="flex flex-col gap-2">
            {graph?.nodes.length !== 0 && (
              <>
                <p>{t('pages:economy.nothingSelected')}</p>
                <p className="text-muted">{t(`pages:economy.${hint}`)}</p>
              </>
            )}
            {heldThings !== undefined && <HeldThings things={heldThings} names={names} onSelect={onSelect} />}
          </div>
        )
      }
    >
      <PictureBoundary subject={level}>
        <GraphCanvas
          label={t('pages:economy.picture')}
          viewKey={`economy.view.${level}.${visible?.centre?.id ?? ''}${showIsolated ? '.isolated' : ''}`}
          startId={startId}
          selection={selection}
          Card={EconomyNode}
          lookOf={lookOf}
          nameOf={nameOf}
        />
      </PictureBoundary>
    </GraphPageFrame>
  )
}

/**
 * Holds no state of its own: the level comes from the page, and a choice goes back through
 * onLevelChange, where the selection is carried over too.
 */
function EconomyLevelSwitch({
  level,
  onLevelChange,
}: {
  level: EconomyLevel
  onLevelChange: (level: EconomyLevel) => void
}) {
  const t = useTranslate()
  return (
    <LevelSwitch
      levels={ECONOMY_LEVELS}
      value={level}
      onChange={onLevelChange}
      labels={{
        instance: t('pages:economy.levelInstance'),
        masterDataResource: t('pages:economy.levelMasterDataResource'),
        packageService: t('pages:economy.levelPackageService'),
        package: t('pages:economy.levelPackage'),
      }}
      ariaLabel={t('pages:economy.levelLabel')}
    />
  )
}

/**
 * Layers run from left to right. MANY_CARDS_OPTIONS spreads these values and their engine
 * settings, so a change here applies to large graphs as well.
 */
const LAYOUT_OPTIONS: GraphLayoutOptions = {
  direction: 'RIGHT',
  spacingBetweenLayers: 90,
  spacingNodeNode: 10,
  padding: '[top=16,left=16,bottom=16,right=16]',
  // With the engine's own values hundreds of cards take three times as long.
  engine: {
    'elk.layered.thoroughness': '1',
    'elk.layered.nodePlacement.strategy': 'SIMPLE',
    'elk.edgeRouting': 'POLYLINE',
  },
}

/** To keep the order of the rows takes the engine ten seconds for so many. */
const MANY_CARDS_OPTIONS: GraphLayoutOptions = {
  ...LAYOUT_OPTIONS,
  engine: {
    ...LAYOUT_OPTIONS.engine,
    'elk.layered.considerModelOrder.strategy': 'NONE',
    'elk.layered.crossingMinimization.forceNodeModelOrder': 'false',
  },
}

/**
 * Defined outside the component so that the function keeps its identity between renders. Sizes
 * come from measureEconomyNode, which has to agree with what EconomyNode draws, or cards would
 * overlap or leave gaps.
 */
const layoutEconomy = (nodes: readonly EconomyCard[], edges: readonly EconomyLine[], options: GraphLayoutOptions) =>
  layoutLayeredGraph(nodes, edges, options, {
    measureNode: measureEconomyNode,
    getContainerPadding: () => '',
    buildElkEdges: liftEdges,
  })

/**
 * Has an entry for each kind of flow edge; lookOf indexes it without a fallback. What only affects
 * a thing gets the plain tone and is also drawn dashed.
 */
const LINE_TONES = { gives: 'gives', takes: 'takes', affects: 'plain' } as const

/**
 * A line without data gets an empty look: no tone, arrow or label.
 */
const lookOf = ({ data }: EconomyLine): LineLook =>
  data === undefined
    ? {}
    : { tone: LINE_TONES[data.edge.kind], isDashed: data.edge.kind === 'affects', hasArrow: true, label: data.label }

/**
 * A label "Gold" with the note "Currency" reads "Gold, Currency". economyGraph blanks a note that
 * equals the label, so the same word is not said twice.
 */
const nameOf = ({ data: { label, note } }: EconomyCard): string => (note === '' ? label : `${label}, ${note}`)
