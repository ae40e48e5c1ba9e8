import { expect, test } from 'vitest'
import { DomainTypeId, DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyName } from '#core/values/names/names.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { cellReaderOf } from './cell-readers.ts'

const onlyWhenRare = { kind: 'conditional', condition: { kind: 'eq', propertyName: 'grade', value: 'rare' } }

/** Clans are sent with their titles, and each role below the clan that it names. */
const PROJECT = buildProject({
  game: {
    types: {
      Role: { properties: { clan: 'ref Clan' } },
      Clan: {
        properties: {
          title: 'string',
          grade: 'enum common rare',
          glow: { type: 'string', requirement: { ...onlyWhenRare, requiredWhenMet: true } },
          icon: { type: 'string', bindingHint: 'assetDelivery' },
          size: 'int32',
          note: 'string',
          ranks: { elements: { label: 'string', note: 'string' } },
        },
      },
    },
    rows: {
      Role: { master: { clan: 'red' } },
      Clan: { red: { grade: 'rare' }, blue: { grade: 'common' }, grey: {}, gold: { title: 'Gold' } },
    },
    masterData: {
      Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
      Clans: {
        model: 'guild/GuildModel',
        parent: 'Guilds',
        mount: 'Clan',
        bindings: {
          name: 'Clan.id',
          metadata: 'Clan.title',
          guildMasterRole: 'Clan.glow',
          maximumMemberCount: { kind: 'expression', expression: 'SUM("dt_Clan", "prop_size")', inlineElements: [] },
        },
      },
      Roles: { model: 'guild/RoleModel', parent: 'Clans', mount: 'Role', bindings: { name: 'Role.id' } },
      Ranks: { model: 'guild/RoleModel', parent: 'Clans', mount: 'Clan/ranks', bindings: { name: 'Clan/ranks.label' } },
    },
  },
  event: { on: ['game'], changes: { 'game.Clan': { grey: 'hidden', gold: { title: 'Silver' } } } },
})

function readerOf(rowId: string, name: string, by: 'game' | 'event' = 'game') {
  const pkg = PROJECT.getPackage(PackageId.trusted(by))
  if (pkg === undefined) throw new Error('The project has the package')
  const type = {
    packageId: PackageId.trusted('game'),
    domainTypeId: DomainTypeId.trusted(rowId === 'master' ? 'dt_Role' : 'dt_Clan'),
  }
  const rowKey = pkg.authoredInstances.toArray().find(({ id }) => id === rowId)?.rowKey
  const [property = '', member] = name.split('.')
  const named = (text: string) => ({
    propertyId: PropertyId.trusted(`prop_${text}`),
    propertyName: PropertyName.trusted(text),
  })
  const { propertyId, propertyName } = named(property)
  const step = { listPropertyId: propertyId, listPropertyName: propertyName, index: 0 }
  const { readBy, isOnlyCalculated } = cellReaderOf({ project: PROJECT, catalog, pkg, type })({
    instanceId: DomainTypeInstanceId.trusted(rowId),
    ...(rowKey === undefined ? {} : { rowKey }),
    propertyId,
    propertyName,
    ...(member === undefined ? {} : { element: { path: [step], ...named(member) } }),
  })
  return isOnlyCalculated ? `${readBy}, calculated` : readBy
}

test.each<[string, rowId: string, property: string, reader: string, by?: 'event']>([
  ['a reference that places the row below another one', 'master', 'clan', 'deploy'],
  ['a value that a field is bound to', 'red', 'title', 'deploySendsAsAuthored'],
  ['a value that an expression sums up', 'red', 'size', 'deploySendsAsAuthored, calculated'],
  ['a value for generated assets', 'red', 'icon', 'generation'],
  ['a value that nothing reads', 'red', 'note', 'none'],
  ['a value on which the condition of another one hangs', 'blue', 'grade', 'deploySendsAsAuthored'],
  ['a value whose condition holds', 'red', 'glow', 'deploySendsAsAuthored'],
  ['a value whose condition does not', 'blue', 'glow', 'none'],
  ['a value of a hidden row', 'grey', 'title', 'none'],
  ['a value in whose place another package writes', 'gold', 'title', 'none'],
  ['the value that the other package writes', 'gold', 'title', 'deploySendsAsAuthored', 'event'],
  ['the list whose elements are sent', 'red', 'ranks', 'deploySendsAsAuthored'],
  ['a value in such an element', 'red', 'ranks.label', 'deploySendsAsAuthored'],
  ['a value in it that nothing reads', 'red', 'ranks.note', 'none'],
])('%s', (_, rowId, property, reader, by) => {
  expect(readerOf(rowId, property, by)).toBe(reader)
})
