import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { collectMountCandidateExternalResources } from './mount-candidates.ts'

const model = 'shop/ItemModel'
const named = (...names: string[]) => Object.fromEntries(names.map((name) => [name, { model }]))
const imported = { kind: 'external', sourcePackageId: 'deep', resourceKind: 'masterData', resourceId: 'md_Imported' }
const project = buildProject({
  deep: { masterData: named('Deep', 'Imported') },
  left: {
    on: ['deep'],
    masterData: named('Left', 'Shared', 'Own'),
    transforms: { pay: { importedResourceRefs: [imported] } },
  },
  right: { on: ['deep'], masterData: named('Shared'), userData: { Wallet: { model } } },
  game: { on: ['left', 'right'], masterData: named('Own') },
})
const { pkg } = requirePackage(project, PackageId.trusted('game'))

test('a mount can name what its id alone finds: resources of dependencies and those that transforms bring along', () => {
  const { externalResources, ambiguousResourceIds } = collectMountCandidateExternalResources({ pkg, project })
  expect(externalResources.map(({ sourcePackageId, resourceId }) => [sourcePackageId, resourceId])).toEqual([
    ['left', 'md_Left'],
    ['deep', 'md_Imported'],
  ])
  expect(ambiguousResourceIds).toEqual(['md_Shared'])
})
