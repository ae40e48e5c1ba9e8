/** Rows that say their values in records inside records: types made at random, each with the rows that it deploys. */
import fc from 'fast-check'
import { toPascalCase } from '#codegen/csharp-text/identifiers.ts'
import { serializeCSharpStringLiteral } from '#codegen/csharp-text/literals.ts'
import { each } from '#codegen/csharp-text/text-blocks.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { bindingFromAbove } from '#fixtures/short-form/references.ts'
import { namedResource, type ShortBindings, type ShortMasterData } from '#fixtures/short-form/resources.ts'
import type { Game } from './all-games.ts'
import { plannedGame } from './planned-games.ts'

type Level = {
  readonly model: string
  /** Where it lies in the record around it, if not in a list of its own. */
  readonly place?: string
  readonly fixed?: ShortBindings
  /** Fields that can say a value, or with a plus lists of actions. */
  readonly fields: Readonly<Record<string, string>>
  readonly isNamed?: false
}

/** Models by the service that has them, each inside the one before it. */
const SERVICES: Readonly<Record<string, readonly Level[]>> = {
  inventory: [
    {
      model: 'InventoryModel',
      fixed: { initialCapacity: 'static 5', maxCapacity: 'static 50' },
      fields: { metadata: 'string' },
    },
    {
      model: 'ItemModel',
      fixed: { stackingLimit: 'static 9', allowMultipleStacks: 'static false', sortValue: 'static 1' },
      fields: { metadata: 'string', stackingLimit: 'int64', sortValue: 'int32' },
    },
  ],
  quest: [
    { model: 'QuestGroupModel', fields: { metadata: 'string' } },
    { model: 'QuestModel', place: 'quests', fields: { metadata: 'string', '+firstCompleteAcquireActions': 'int64' } },
    {
      model: 'Contents',
      place: 'contents',
      fixed: { weight: 'static 1' },
      fields: { metadata: 'string', '+completeAcquireActions': 'int64' },
      isNamed: false,
    },
  ],
}

type Chances = {
  readonly service: string
  /** The property by which the outermost record is called. */
  readonly key: string
  readonly levels: readonly {
    /** Others have the rows of the record around them. */
    readonly isMounted: boolean
    readonly hasFixedName: boolean
    /** How far above the record its values are taken from. */
    readonly distances: readonly number[]
  }[]
}

const chances: fc.Arbitrary<Chances> = fc.record({
  service: fc.constantFrom(...Object.keys(SERVICES)),
  key: fc.constantFrom('id', 'id', 'code'),
  levels: fc.array(
    fc.record({
      isMounted: fc.boolean(),
      hasFixedName: fc.nat(3).map((one) => one === 0),
      distances: fc.array(fc.nat(2), { minLength: 4, maxLength: 4 }),
    }),
    { minLength: 3, maxLength: 3 },
  ),
})

const give = (acquireCount: ShortBindings[string]) => ({
  action: 'KvxInventory:AcquireItemSetByUserId',
  request: {
    userId: 'static "#{userId}"',
    namespaceName: 'static "things"',
    inventoryName: 'static "bag"',
    itemName: 'static "gold"',
    acquireCount,
  },
})

type MadeType = {
  readonly properties: Readonly<Record<string, string>>
  readonly masterData: Readonly<Record<string, ShortMasterData>>
}

function typeOf(type: string, { service, key, levels }: Chances): MadeType {
  const properties: Record<string, string> = {}
  const masterData: Record<string, ShortMasterData> = {
    [`${type}Space`]: namedResource(`${service}/Namespace`, type.toLowerCase()),
  }
  /** Those that name the type, nearest first. */
  const mounted: string[] = []
  for (const [depth, { model, place, fixed, fields, isNamed }] of (SERVICES[service] ?? []).entries()) {
    const chance = levels[depth]
    const isMounted = depth === 0 || chance?.isMounted === true
    const name = `${type}${model}`
    const holders = [...(isMounted ? [undefined] : []), ...mounted]
    const read = (property: string, index: number) => {
      const holder = holders[(chance?.distances[index] ?? 0) % holders.length]
      return holder === undefined ? `${type}.${property}` : bindingFromAbove(holder, `${type}.${property}`)
    }
    const bindings: Record<string, ShortBindings[string]> = { ...fixed }
    const groups: Record<string, ReturnType<typeof give>> = {}
    if (isNamed !== false) {
      bindings.name = depth > 0 && chance?.hasFixedName ? 'static main' : read(depth === 0 ? key : 'id', 3)
    }
    for (const [index, [field, fieldType]] of Object.entries(fields).entries()) {
      const property = `p${Object.keys(properties).length}`
      properties[property] = fieldType
      if (field.startsWith('+')) groups[field.slice(1)] = give(read(property, index))
      else bindings[field] = read(property, index)
    }
    const holder = `${type}${SERVICES[service]?.[depth - 1]?.model ?? 'Space'}`
    const parent = place === undefined ? holder : `${holder}.${place}.0`
    masterData[name] = { model: `${service}/${model}`, parent, bindings, groups, ...(isMounted ? { mount: type } : {}) }
    if (isMounted) mounted.unshift(name)
  }
  return { properties, masterData }
}

const ROW_IDS = ['first', 'second']

export function nestedRecords(seed: number): Game {
  const made = Object.fromEntries(
    fc.sample(chances, { numRuns: 25, seed }).map((one, index) => [`T${index}`, typeOf(`T${index}`, one)]),
  )
  const rows = Object.entries(made).flatMap(([type, { properties }]) =>
    ROW_IDS.map((id, row) => {
      const cells = Object.entries(properties).map(([name, cellType], index) => {
        return [name, cellType === 'string' ? `${name} of the ${id}` : 10 * index + row] as const
      })
      return { type, id, values: Object.fromEntries([['code', `${type}${id}`], ...cells]) }
    }),
  )
  const game: ShortPackage = {
    types: Object.fromEntries(
      Object.entries(made).map(([type, { properties }]) => [
        type,
        { properties: { code: { type: 'string', requirement: { kind: 'always' } }, ...properties } },
      ]),
    ),
    rows: Object.fromEntries(
      Object.keys(made).map((type) => [
        type,
        Object.fromEntries(rows.flatMap((row) => (row.type === type ? [[row.id, row.values]] : []))),
      ]),
    ),
    masterData: Object.assign({}, ...Object.values(made).map(({ masterData }) => masterData)),
  }
  const planned = plannedGame(buildProject({ game }, 'Game'))
  const text = (value: unknown) => serializeCSharpStringLiteral(String(value))
  const expected = `static partial class Nested
{
    static readonly (string Type, string Id, string Code, string Values)[] Rows =
    {
${each(rows, ({ type, id, values: { code, ...values } }) => {
  const told = Object.entries(values).map(([name, value]) => `${toPascalCase(name)} ${value}`)
  return `        (${[type, id, code, told.join(', ')].map(text).join(', ')}),\n`
})}    };
}
`
  return { ...planned, sdk: [...planned.sdk, expected], program: 'planned/Nested.cs' }
}
