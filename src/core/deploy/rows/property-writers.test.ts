/*
 * Builds two packages with the same type and the same master data, each with one user data
 * resource that writes a different flag, and checks which writers are reported for each. The
 * writers of user data and of master data are collected per package and compared by their origin.
 */
import { expect, test } from 'vitest'
import { DomainTypeSnapshotReader } from '#core/model/compiled-types/snapshot-reader.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { ShortUserData } from '#fixtures/short-form/resources.ts'
import { masterWritersOf, writersOf } from './property-writers.ts'

const flag = { type: 'bool', bindingHint: 'userData' } as const

/** Each resource writes into the property whether the player has the data. */
const withFlags = (...names: readonly string[]): ShortPackage => ({
  types: { Quest: { properties: { first: flag, second: flag, title: 'string' } } },
  masterData: {
    Quests: { model: 'mission/CounterModel', mount: 'Quest', bindings: { name: 'Quest.id', metadata: 'Quest.title' } },
  },
  userData: Object.fromEntries(
    names.map((name): [string, ShortUserData] => [
      name,
      { model: 'mission/Counter', mount: 'Quest', master: 'Quests', existencePropertyId: `prop_${name}` },
    ]),
  ),
})

/**
 * `game` writes `first` and `event` writes `second`. Type and master data have equal names in
 * both, so a mix-up of packages would show.
 */
const project = buildProject({ game: withFlags('first'), event: withFlags('second') })

test('player data writes into rows, and so does the master data that the game reads back', () => {
  const reader = DomainTypeSnapshotReader.forStructure(project)
  const written = Array.from(project).map((pkg) => {
    // The read scope of a package lacks the catalog, which the writers need as well.
    const scope = { ...reader.scopeFor(pkg), catalog }
    return [
      ...pkg.userDataResources.toArray().flatMap((each) => writersOf(each, pkg.userDataResources, scope)),
      ...pkg.masterDataResources.toArray().flatMap((each) => masterWritersOf(each, scope)),
    ].map(({ origin }) => origin)
  })
  // Origins may hold more fields than listed, but the lists must have equal length. So `name`,
  // bound to `Quest.id`, must not appear as a writer; of the master data only `metadata` does.
  expect(written).toMatchObject([
    [
      { packageId: 'game', resourceId: 'ud_first', propertyName: 'first' },
      { packageId: 'game', resourceId: 'md_Quests', parameterName: 'metadata' },
    ],
    [{ resourceId: 'ud_second', propertyName: 'second' }, { resourceId: 'md_Quests' }],
  ])
})
