import { useEffect } from 'react'
import { buildMasterDataIndexGroups, type MasterDataIndexGroup } from '#core/editing/master-index/index-groups.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { pageStateOf } from '#ui/shell/workspace/page-state.ts'
import { useProjectPage } from './use-project-page.ts'

type Groups = readonly MasterDataIndexGroup[]

const groupsOfProjects = new WeakMap<Project, Groups>()

const listTables = (project: Project): Groups =>
  cachedCompute(groupsOfProjects, project, () =>
    buildMasterDataIndexGroups(project, useCatalogStore.getState().catalog),
  )

const listedTables = (project: Project) => groupsOfProjects.get(project)

/** Nobody waits for the numbers while typing. */
const QUIET_PERIOD_MS = 300

/** The tables of the open project; those of the last revision until they are listed again, nothing before the first. */
export function useMasterDataIndexGroups(): Groups | undefined {
  const { tabId, project } = useProjectPage()
  const last = pageStateOf<Groups | undefined>(tabId, 'masterData.groups', undefined)
  const shown = last.getState().value
  const computation = useScheduledComputation(project, listTables, {
    peek: listedTables,
    quietPeriodMs: QUIET_PERIOD_MS,
    priority: shown === undefined,
  })
  const groups = computation?.status === 'done' ? computation.value : undefined
  useEffect(() => {
    if (groups !== undefined) last.setState({ value: groups })
  }, [groups, last])
  return groups ?? shown
}
