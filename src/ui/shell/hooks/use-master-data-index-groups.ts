import { buildMasterDataIndexGroups, type MasterDataIndexGroup } from '#core/editing/master-index/index-groups.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { useProjectList } from './use-project-list.ts'

type Groups = readonly MasterDataIndexGroup[]

const groupsOfProjects = new WeakMap<Project, Groups>()

const TABLES = {
  name: 'masterData.groups',
  list: (project: Project): Groups =>
    cachedCompute(groupsOfProjects, project, () =>
      buildMasterDataIndexGroups(project, useCatalogStore.getState().catalog),
    ),
  peek: (project: Project): Groups | undefined => groupsOfProjects.get(project),
}

/** The tables of the open project. */
export const useMasterDataIndexGroups = (): Groups | undefined => useProjectList(TABLES)
