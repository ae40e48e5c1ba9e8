/*
 * Gives pages the active tab's project in a form made for display, with package summaries derived
 * from it. The state itself lives in the workspace store: a selector gets the active project
 * turned into its read model. Model and summaries are cached by identity, so the same project
 * leads to the same objects.
 */
import type { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { LocalizedDisplay } from '#core/values/types/localized-display.ts'
import { activeTab, useWorkspaceStore, type Workspace } from '#ui/shell/workspace/workspace-store.ts'
import { getUIProjectModel, type UIPackageModel, type UIProjectModel } from './project-read-model.ts'

/** The active tab's project as pages read it. */
export type ActiveProject = {
  /** Null without an open project. */
  readonly projectDetail: UIProjectModel | null
}

/**
 * The state is a new object at each call, so a selector that returns it whole gives a new value
 * each time; `projectDetail` and the summaries keep their identity.
 */
export const useProjectStore = <Selected>(select: (state: ActiveProject) => Selected): Selected =>
  useWorkspaceStore((workspace) => select(activeProjectOf(workspace)))

function activeProjectOf({ tabs, activeTabId }: Workspace): ActiveProject {
  // An id without a tab and a tab without a project end as null too, like no active tab.
  const project = activeTabId === null ? null : tabs.get(activeTabId)?._project
  return { projectDetail: project ? getUIProjectModel(project) : null }
}

export const getProjectEntity = (): Project | null => activeTab()?._project ?? null

export type PackageSummary = {
  readonly id: PackageId
  readonly name: string
  readonly display: LocalizedDisplay
  readonly resourceCount: number
  readonly domainTypeCount: number
  readonly isEditable: boolean
  readonly sourceKind: PackageSource['kind']
  /** Of a package from a folder on this computer. */
  readonly sourcePath?: string
}

/**
 * One shared list: a new `[]` at each call would look like a change to whoever compares by
 * identity.
 */
const EMPTY_PACKAGE_SUMMARIES: readonly PackageSummary[] = []

const packageSummaryCache = new WeakMap<UIProjectModel, readonly PackageSummary[]>()

/** In the project's order; the same list until the project changes. */
export const selectPackageSummaries = ({ projectDetail }: ActiveProject): readonly PackageSummary[] =>
  projectDetail === null
    ? EMPTY_PACKAGE_SUMMARIES
    : cachedCompute(packageSummaryCache, projectDetail, () => projectDetail.packages.map(packageSummary))

/**
 * Spreading `false` adds nothing, so other kinds of source have no `sourcePath` key at all.
 */
const packageSummary = ({
  id,
  name,
  display,
  resourceCount,
  domainTypeCount,
  isEditable,
  source,
}: UIPackageModel): PackageSummary => ({
  id,
  name,
  display,
  resourceCount,
  domainTypeCount,
  isEditable,
  sourceKind: source.kind,
  ...(source.kind === 'localFile' && { sourcePath: source.path }),
})
