import { expect, test } from 'vitest'
import { playerFields } from '#core/editing/resources/user-data/player-fields.ts'
import { playerRowsOf } from '#core/editing/resources/user-data/player-rows.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { PLAYER_DATA } from '#fixtures/player-data-project.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { type KeySource, keyFrom } from './key-sources.ts'

const bound = requirePackage(buildProject(PLAYER_DATA), PackageId.trusted('game'))
const resource = bound.pkg.userDataResources.get(UserDataResourceId.trusted('ud_Letters')) ?? expect.fail('no resource')
const model = catalog.getModelFor(resource.location) ?? expect.fail('no model')
const field =
  playerFields({ bound, catalog, resource }, model).find((each) => each.kind === 'key') ?? expect.fail('no key')
const rows = playerRowsOf(resource, bound) ?? expect.fail('no rows')

const fromProperty = (propertyId: string) => ({ terminal: { propertyId } })

test.each<[string, KeySource, object]>([
  ['the first property', 'domainProperty', { kind: 'domainProperty', source: fromProperty('prop_seed') }],
  ['the first text', 'domainPropertyKey', { source: fromProperty('prop_letter'), suffix: '' }],
  ['a value that is still to be typed', 'static', { kind: 'static', value: '' }],
  ['nowhere', 'skip', { kind: 'skip' }],
])('a key comes from %s', (_, source, expected) => {
  expect(keyFrom(source, field, rows)).toMatchObject({ parameterName: 'name', ...expected })
})

test('without a property that fits a key stays as it is', () => {
  expect(keyFrom('domainProperty', field, { ...rows, properties: [] })).toBeUndefined()
})
