import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { largeProject, largeProjectType } from '#fixtures/large-project.ts'
import { openTabs } from '#fixtures/open-tabs.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { executePackageCommand } from '#ui/shell/workspace/package-commands.ts'
import { activeTab, updateTab } from '#ui/shell/workspace/workspace-store.ts'
import type { HeapBench } from './ratio.ts'

const LARGEST = largeProjectType(1, 1)
const PRICE = PropertyId.trusted('prop_price')

function openLargeProject() {
  initializeCatalogStore(smallCatalog)
  openTabs({ large: {} })
  const project = largeProject({ packages: 40, types: 400, rows: 30_000 })
  updateTab('large', () => ({ _project: project }))
  return Array.from(project.getPackage(LARGEST.packageId)?.authoredInstances.getByType(LARGEST) ?? [])
}

let rows: ReturnType<typeof openLargeProject> | undefined

export const unsavedEditsHeap: HeapBench = {
  name: 'memory over 1,000 unsaved edits in a type of 10,000 rows',
  floorName: 'that after the first 100',
  bar: 2,
  samples: 10,
  stepsPerSample: 100,
  step(index) {
    rows ??= openLargeProject()
    const row = rows[index]
    if (row === undefined) throw new Error('the type has a row for each edit')
    const edited = new Map([[row.rowKey, new Map(row.values).set(PRICE, -index)]])
    const outcome = executePackageCommand(LARGEST.packageId, ({ pkg }) =>
      Result.flatMap(editablePackageFromPackage(pkg), (editable) =>
        Result.map(EditablePackage.updateInstanceValuesByRowKey(editable, edited), (edit) => ({
          edit,
          result: null,
        })),
      ),
    )
    Result.unwrap(outcome)
    const project = activeTab()?._project
    if (project) composeProjectRows(project, LARGEST)
  },
}
