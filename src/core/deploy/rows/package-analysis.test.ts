import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { ResourceAnalysis } from '#core/transforms/binding-checks/analysis/resource-analysis.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { packageMasterDataAnalysis } from './package-analysis.ts'

const CHECKED = MasterDataResourceId.trusted('md_Checked')

function analysisOf(checked: object, more: ShortPackage = {}) {
  const project = buildProject({
    game: {
      types: { Item: { properties: { code: 'string', price: 'int32' } } },
      rows: { Item: { sword: { code: 'sword', price: 5 } } },
      ...more,
      masterData: {
        Shop: { model: 'shop/Namespace', bindings: { name: 'static main' } },
        Checked: { model: 'shop/ItemModel', parent: 'Shop', mount: 'Item', ...checked },
      },
    },
  })
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  return packageMasterDataAnalysis({ catalog: smallCatalog, pkg, project })
}
test('x', () => {
  const a = analysisOf({ bindings: { name: 'Item.code', kind: 'static single' } })
  console.dir(a, { depth: 7 })
})
