import { type ReactNode, useCallback, useMemo } from 'react'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useModelNames } from '#ui/shell/hooks/use-thing-names.ts'
import { inSlices } from '#ui/shell/in-slices.ts'
import { PackageSelect } from '#ui/shell/package-select.tsx'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import { GraphCanvas } from '#ui/views/graph/graph-canvas.tsx'
import type { LineLook } from '#ui/views/graph/graph-lines.tsx'
import { GraphPageFrame, PictureBoundary } from '#ui/views/graph/graph-page-frame.tsx'
import { useGraphSelection } from '#ui/views/graph/graph-selection.ts'
import { graphViewState } from '#ui/views/graph/graph-view-state.ts'
import { LevelSwitch } from '#ui/views/graph/level-switch.tsx'
import { useGraphLayout } from '#ui/views/graph/use-graph-layout.ts'
import { RelationsBoxView } from './cards.tsx'
import { RelationsDetailsPanel } from './details-panel.tsx'
import { formatIssue } from './model/diagnostic-lines.ts'
import { nodeId } from './model/fact-graph.ts'
import {
  buildPackageFlowGraph,
  buildProjectFlowGraph,
  type RelationsEdge,
  type RelationsNode,
} from './model/flow-graph.ts'
import { RelationsGraphReadModel, type RelationsSubject } from './model/read-model.ts'
import { layoutRelationsGraph } from './relations-layout.ts'

const LEVELS = ['full', 'package'] as const

type Shown = { readonly level: (typeof LEVELS)[number]; readonly packageId: PackageId | undefined }

/** How the packages of a project hang together, or what is in one of them. */
export function RelationsPage() {
  const t = useTranslate()
  const { project } = useProjectPage()
  const [chosen, show] = usePageState<Shown | undefined>('relations.shown', undefined)
  const first = firstShown(project)
  const level = chosen?.level ?? first.level
  // The chosen one may have been deleted.
  const packageId = (chosen?.packageId && project.getPackage(chosen.packageId)?.id) ?? first.packageId
  const showPackage = useCallback((id: PackageId) => show({ level: 'package', packageId: id }), [show])
  const key = level === 'full' ? level : `package/${packageId}`
  const title = t('common:nav.relations')
  const controls = (
    <>
      <LevelSwitch
        levels={LEVELS}
        value={level}
        onChange={(next) => show({ level: next, packageId })}
        labels={{ full: t('pages:relations.level.project'), package: t('pages:relations.level.package') }}
        ariaLabel={t('pages:relations.level.label')}
      />
      {level === 'package' && packageId !== undefined && (
        <RelationsPackageSelect selectedPackageId={packageId} onPackageChange={showPackage} />
      )}
    </>
  )
  return (
    <PictureBoundary
      subject={key}
      // What cannot be drawn must not keep people from looking at something else.
      around={(failed) => (
        <div data-region="page" className="flex h-full flex-col">
          <PageHeader title={title} marks={controls} />
          <div className="relative flex-1">{failed}</div>
        </div>
      )}
    >
      <Relations
        packageId={level === 'full' ? undefined : packageId}
        stateKey={`relations.${key}`}
        title={title}
        controls={controls}
        showPackage={showPackage}
      />
    </PictureBoundary>
  )
}

/** The first package with resources; without one all packages. */
function firstShown(project: Project): Shown {
  const packages = [...project]
  const filled = packages.find(({ masterDataResources }) => masterDataResources.size > 0)
  return { level: filled ? 'package' : 'full', packageId: (filled ?? packages[0])?.id }
}

type RelationsProps = {
  /** Without one all packages are shown. */
  packageId: PackageId | undefined
  stateKey: string
  title: string
  controls: ReactNode
  showPackage: (packageId: PackageId) => void
}

function Relations({ packageId, stateKey, title, controls, showPackage }: RelationsProps) {
  const t = useTranslate()
  const { project } = useProjectPage()
  const names = useFindingNames(project)
  const modelName = useModelNames()
  const facts = useRelationsFacts(project, packageId)
  const graph = useMemo(() => {
    if (facts === undefined || names === undefined) return undefined
    const named = { names, t, structure: project.structure, modelName }
    return packageId === undefined
      ? buildProjectFlowGraph(facts, named)
      : buildPackageFlowGraph(facts, packageId, named)
  }, [facts, names, t, project.structure, modelName, packageId])
  const layout = useGraphLayout({
    nodes: graph?.nodes,
    edges: graph?.edges,
    options: undefined,
    computeLayout: layoutRelationsGraph,
  })
  const placed = layout.status === 'ready' ? layout : undefined
  const selection = useGraphSelection<RelationsNode, RelationsEdge>(
    `${stateKey}.selection`,
    placed?.nodes,
    placed?.edges,
  )
  const { select, selectedNode, selectedEdge } = selection

  const findings = useMemo((): readonly DiagnosticLine[] => {
    if (facts === undefined || names === undefined) return []
    return facts.diagnostics.map((diagnostic, position) => {
      const { packageId: foundIn } = diagnostic.subject
      const id = nodeId(packageId === undefined ? { kind: 'package', packageId: foundIn } : diagnostic.subject)
      return {
        key: `relations-diagnostic-${position}`,
        severity: 'warning',
        message: formatIssue(diagnostic, names, t),
        onSelect: facts.nodes.has(id) ? () => select({ kind: 'node', id }) : undefined,
        testId: `relations-diagnostic-row-${position}`,
      }
    })
  }, [facts, names, t, packageId, select])

  const state = graphViewState({
    texts: {
      sourceEmpty: t('pages:graph.computing'),
      computing: t('pages:graph.computing'),
      emptyGraph: t(packageId === undefined ? 'pages:packages.empty.title' : 'pages:relations.nothingInPackage'),
      layoutFailed: t('pages:graph.drawingFailed'),
    },
    testIdPrefix: 'relations',
    source: { status: graph === undefined ? 'loading' : 'ready' },
    hasGraph: graph !== undefined,
    layout,
    nodeCount: selection.nodes.length,
    wording: { errorLine: String },
  })
  return (
    <GraphPageFrame
      title={title}
      controls={controls}
      state={state}
      details={
        graph?.nodes.length !== 0 && (
          <RelationsDetailsPanel
            selectedNode={selectedNode}
            selectedEdge={selectedEdge}
            nodes={selection.nodes}
            onShowPackage={showPackage}
          />
        )
      }
      hasSelection={selectedNode !== undefined || selectedEdge !== undefined}
      onClose={selection.clearSelection}
      findings={findings}
      testId="relations-page"
    >
      <GraphCanvas
        label={title}
        viewKey={`${stateKey}.view`}
        selection={selection}
        Card={RelationsBoxView}
        lookOf={lookOf}
        nameOf={nameOf}
      />
    </GraphPageFrame>
  )
}

/** Follows from types and resources, so that an edited row changes nothing here. */
function useRelationsFacts(project: Project, packageId: PackageId | undefined) {
  const catalog = useCatalogStore((state) => state.catalog)
  // biome-ignore lint/correctness/useExhaustiveDependencies: facts follow from the structure alone
  const subject = useMemo(() => ({ project, catalog, packageId }), [project.structure, catalog, packageId])
  const facts = useScheduledComputation(subject, computeFacts, { peek: RelationsGraphReadModel.peek, priority: true })
  return facts?.status === 'done' ? facts.value : undefined
}

const computeFacts = (subject: RelationsSubject): unknown =>
  subject.packageId === undefined
    ? inSlices(RelationsGraphReadModel.forProject(subject))
    : RelationsGraphReadModel.forPackage(subject, subject.packageId)

const lookOf = ({ data }: RelationsEdge): LineLook => ({
  isDashed: data?.isDashed ?? false,
  isHidden: data?.isImplied === true && data.emphasis !== 'highlighted',
})

const nameOf = ({ data }: RelationsNode): string =>
  data.kind === 'card' && data.note !== undefined ? `${data.label}, ${data.note}` : data.label

type RelationsPackageSelectProps = { selectedPackageId: PackageId; onPackageChange: (packageId: PackageId) => void }

/** Not shown for a project with one package. */
function RelationsPackageSelect({ selectedPackageId, onPackageChange }: RelationsPackageSelectProps) {
  const t = useTranslate()
  const { project } = useProjectPage()
  const packageIds = Array.from(project, ({ id }) => id)
  if (packageIds.length <= 1) return null
  return (
    <div className="min-w-0 max-w-60">
      <PackageSelect
        value={selectedPackageId}
        packageIds={packageIds}
        onChoose={onPackageChange}
        aria-label={t('pages:relations.selectPackage')}
        testId="relations-package"
      />
    </div>
  )
}
