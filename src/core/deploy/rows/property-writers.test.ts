import { expect, test } from 'vitest'
import type { PropertyWrite } from '#core/model/bindings/checks/property-writes.ts'
import { DomainTypeSnapshotReader } from '#core/model/compiled-types/snapshot-reader.ts'
import { PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { ShortUserData } from '#fixtures/short-form/resources.ts'
import { orderPropertyWritesByProject, predictedProjectWrites } from './property-writers.ts'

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

const textOf = ({ origin }: Pick<PropertyWrite, 'origin'>): string => {
  if (origin.resourceKind === 'assetDelivery') return `${origin.packageId} ${origin.domainTypeId}`
  const written = origin.resourceKind === 'userData' ? origin.propertyName : origin.parameterName
  return `${origin.packageId} ${origin.resourceId} ${written}`
}

const gameId = PackageId.trusted('game')
const project = buildProject({ game: withFlags('first'), event: withFlags('second') })

function predictedWith(name: string): readonly PropertyWrite[] {
  const edited = buildProject({ game: withFlags(name) }).getPackage(gameId)
  const resource = edited?.userDataResources.get(UserDataResourceId.trusted(`ud_${name}`))
  const pkg = project.getPackage(gameId)
  if (resource === undefined || pkg === undefined) throw new Error('The project lacks the resource')
  const scope = DomainTypeSnapshotReader.forStructure(project).scopeFor(pkg)
  return predictedProjectWrites({ scope: { ...scope, catalog }, resource })
}

test('a resource that is not stored yet is predicted with all others', () => {
  expect(predictedWith('second').map(textOf)).toEqual([
    'game ud_first first',
    'game ud_second second',
    'game md_Quests metadata',
    'event ud_second second',
    'event md_Quests metadata',
  ])
})

test('planned writes stand in the order of the project, those of one origin as they were planned', () => {
  const writes = predictedWith('first')
  const asset = { resourceKind: 'assetDelivery', packageId: gameId, domainTypeName: 'Quest' } as const
  const [type] = project.getPackage(gameId)?.domainTypes ?? []
  if (type === undefined) throw new Error('The package has a type')
  const delivered = { targetKey: 'asset', origin: { ...asset, domainTypeId: type.id } }
  const ordered = orderPropertyWritesByProject([delivered, ...writes.toReversed()], project)
  expect(ordered.map(textOf)).toEqual([
    'game ud_first first',
    'game md_Quests metadata',
    'game dt_Quest',
    'event ud_second second',
    'event md_Quests metadata',
  ])
  expect(() => orderPropertyWritesByProject([delivered], buildProject({}))).toThrow(
    "planned write from 'game' assetDelivery 'dt_Quest' is not in the project it was planned from",
  )
})
