import { expect, test } from 'vitest'
import { createFindingNames } from '#core/messages/findings/finding-names.ts'
import { findingText } from '#core/messages/findings/finding-text.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'

const names = createFindingNames(await strictTranslator('en'))

test('who changes the key of a row that another package has is told where its id stands', () => {
  const project = buildProject({
    base: {
      types: { Kind: { properties: { word: 'string' } } },
      rows: { Kind: { gold: { word: 'gold' }, iron: { word: 'iron' } } },
      masterData: {
        Items: { model: 'inventory/Namespace', bindings: { name: 'static items' } },
        List: { model: 'inventory/SimpleInventoryModel', parent: 'Items', bindings: { name: 'static list' } },
        Rows: { model: 'inventory/SimpleItemModel', parent: 'List', mount: 'Kind', bindings: { name: 'Kind.id' } },
      },
    },
    event: {
      on: ['base'],
      overlays: { Kind: { of: 'base.Kind', key: ['word'] } },
      changes: { 'base.Kind': { gold: { word: 'iron' }, iron: { word: 'tin' } } },
    },
  })
  const pkg = project.getPackage(PackageId.trusted('event')) ?? expect.fail('The project has the package')
  const { subjects, findingsOf } = collectPackageValidationDetails({ project, pkg, catalog })
  const remedies = subjects.flatMap(findingsOf).map((finding) => findingText(finding, names).remedy)
  expect(remedies).toEqual(['In "base", change the ID to "tin".'])
})
