import type { ExportReply } from '#core/contract/deploy-channels.ts'
import {
  buildProjectDeployTemplates,
  DeployTemplateExportEntry,
} from '#core/deploy/template/preparation/export-entries.ts'
import type { ProjectGap } from '#core/deploy/template/preparation/project-gaps.ts'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import type { Project } from '#core/model/project/project.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { useExclusiveAsync } from '#ui/shell/hooks/use-exclusive-async.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { hostFailure } from '#ui/shell/host-reply.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import type { DeployScope } from '#ui/views/deploy/flow/deploy-phase.ts'
import { readProjectToDeploy, WINDOW_SERVICES } from '#ui/views/deploy/flow/window-services.ts'

export type TemplateWriteResult =
  { readonly kind: 'nothingToWrite' } | Exclude<ExportReply, { readonly kind: 'cancelled' }>

/** What the last export has done, and of which project. */
export type TemplateExportOutcome =
  /** The project lacks something, and whoever sent its templates would delete that from the game. */
  | { readonly kind: 'refused'; readonly gaps: readonly ProjectGap[] }
  | {
      readonly kind: 'built'
      readonly project: Project
      readonly entries: readonly DeployTemplateExportEntry[]
      readonly write: TemplateWriteResult
      /** Whether somebody who reads a template learns a credential. */
      readonly holdsCredentials: boolean
    }

/** Writes the templates of the project as its folder holds it, into a folder that the user picks. */
export function useDeployTemplateExport() {
  const { tabId } = useProjectPage()
  // Stands until the next export, also when another page was shown meanwhile.
  const [outcome, setOutcome] = usePageState<TemplateExportOutcome | undefined>('deploy.export', undefined)
  const { busy, run } = useExclusiveAsync()
  return {
    outcome,
    isExporting: busy !== null,
    exportTemplates: (scope: DeployScope) =>
      run('export', async () => {
        setOutcome(undefined)
        setOutcome(await exportTemplates(tabId, scope))
      }),
  }
}

/** Nothing when the user has turned back, or was told already what went wrong. */
async function exportTemplates(tabId: string, scope: DeployScope): Promise<TemplateExportOutcome | undefined> {
  const read = await readProjectToDeploy({ tabId })
  if (read === undefined) return undefined
  const { project, gaps } = read
  if (gaps.length > 0) return { kind: 'refused', gaps }
  const { catalog } = useCatalogStore.getState()
  // All at once they would freeze the window.
  for (const pkg of project) {
    await WINDOW_SERVICES.schedule(() => void prepareDeployTemplatePreview({ project, catalog, pkg }))
  }
  const entries = buildProjectDeployTemplates(project, catalog).filter(
    ({ packageId }) => scope.kind === 'all' || packageId === scope.packageId,
  )
  if (entries.length === 0) return undefined
  const files = entries.flatMap((entry) => DeployTemplateExportEntry.fileOf(entry) ?? [])
  const built = { kind: 'built', project, entries, holdsCredentials: entries.some(holdsCredentials) } as const
  if (files.length === 0) return { ...built, write: { kind: 'nothingToWrite' } }
  try {
    const write = await requireHostBridge().exportDeployTemplates({ files })
    return write.kind === 'cancelled' ? undefined : { ...built, write }
  } catch (thrown) {
    showError(hostFailure(thrown, 'export'))
    return undefined
  }
}

const holdsCredentials = ({ preparation }: DeployTemplateExportEntry): boolean =>
  preparation.kind === 'ready' && preparation.template.shownYaml !== preparation.template.yaml
