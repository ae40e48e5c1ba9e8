import { expect, test } from 'vitest'
import { loadTemplateParser } from '#codegen/emit/authored/template-nodes.ts'
import { executeGeneration } from '#codegen/emit/run/generation-run.ts'
import type { GenerationCode } from '#codegen/emit/run/refusals.ts'
import { packageReport } from '#core/project-report/package-report.ts'
import { projectReport } from '#core/project-report/project-report.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { syntax } from '#fixtures/csharp-syntax.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { directSourceOf, mountPathOf } from '#fixtures/short-form/references.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'
import { generationFindings, lastingFindings } from './generation-findings.ts'

const templateParser = await loadTemplateParser()

/** All errors that a project has with a run of the generator over it, each with its place. */
function toldOf(short: ShortProject, namespacePrefix?: string) {
  const project = buildProject(short, namespacePrefix)
  const run = executeGeneration({ project, catalog, syntax, templateParser })
  const load: readonly Diagnostic[] = []
  const { total, ownFaults } = projectReport({ project, catalog, load, run })
  const errors = Array.from(project).flatMap((pkg) => {
    const { subjects, findingsOf } = packageReport({ project, pkg, catalog, run })
    return subjects.flatMap(findingsOf).filter(({ tier }) => tier === 'error')
  })
  expect(total).toBe(errors.length + ownFaults.length)
  return {
    codes: run.kind === 'failure' ? run.failures.map(({ error }) => ('code' in error ? error.code : error.kind)) : [],
    errors: [
      ...ownFaults.map(({ kind }) => kind),
      ...errors.map(({ family, source, subject: { packageId, kind, ...ids } }) =>
        [family, 'kind' in source ? source.kind : '', Object.values(ids)[0] ?? packageId, ...stepsInside(source)]
          .filter((step) => step !== '')
          .join(' '),
      ),
    ],
  }
}

function stepsInside(source: Finding['source']): readonly string[] {
  if (!('inside' in source) || source.inside === undefined) return []
  const { inside } = source
  if (inside.kind === 'property') return inside.path.map(({ propertyName }) => propertyName)
  return [inside.kind === 'item' ? inside.itemId : inside.parameterName]
}

const always = (type: string) => ({ type, requirement: { kind: 'always' } })
const inAssets = (type: string) => ({ type, bindingHint: 'assetDelivery' })

const items = (rows: ShortPackage['rows']): ShortPackage => ({
  types: { Item: { properties: { level: inAssets('int32') } } },
  rows: { Item: rows?.Item ?? {} },
})

/** What a quest gives becomes a list of gifts. */
const gifts = (item: unknown): ShortProject => ({
  game: {
    types: {
      Gift: { properties: { count: 'int64', ...(item ? { item: always('string') } : {}) } },
      Player: { properties: { gifts: { type: 'inline Gift[]', bindingHint: 'userData' } } },
    },
    masterData: {
      Quests: namedResource('quest/Namespace', 'quests'),
      Groups: { model: 'quest/QuestGroupModel', parent: 'Quests', bindings: { name: 'static main' } },
      Steps: { model: 'quest/QuestModel', parent: 'Groups.quests.0', bindings: { name: 'static one' } },
      Contents: { model: 'quest/Contents', parent: 'Steps.contents.0' },
    },
    userData: {
      Progress: {
        model: 'quest/Progress',
        mount: 'Player',
        master: 'Steps',
        bindings: {
          rewards: {
            kind: 'modelArrayDecode',
            targetMountPath: mountPathOf('Player'),
            targetPropertyId: 'prop_gifts',
            fieldMappings: [{ fieldName: 'value', targetPropertyId: 'prop_count' }],
          },
        },
      },
    },
  },
})

/** Guards tell how strong the realm is that they guard. */
const guards = (nameOfRealm: string): ShortProject => ({
  game: {
    types: {
      Realm: { properties: { strength: 'string', code: always('string') } },
      Guard: { properties: { realm: always('ref Realm') } },
    },
    masterData: {
      Place: namedResource('inventory/Namespace', 'place'),
      Realms: {
        model: 'inventory/InventoryModel',
        parent: 'Place',
        mount: 'Realm',
        bindings: { name: nameOfRealm, initialCapacity: 'static 1', maxCapacity: 'static 1' },
      },
      Guards: {
        model: 'inventory/ItemModel',
        parent: 'Realms',
        mount: 'Guard',
        bindings: {
          name: 'Guard.id',
          metadata: {
            kind: 'domainProperty',
            source: {
              ...directSourceOf('Realm.strength'),
              scopes: [{ kind: 'parent', parentResourceId: 'md_Realms' }],
            },
          },
        },
      },
    },
  },
})

const noteLabel = (property: string): ShortProject => ({
  game: {
    types: { Hero: { properties: { note: inAssets('string'), text: 'string' } } },
    components: {
      Hero: [
        {
          kind: 'label',
          id: 'item_note',
          name: 'note',
          componentClassName: 'Note',
          source: { kind: 'property', propertyId: property },
        },
      ],
    },
  },
})

type Sample = {
  readonly faulty: ShortProject
  /** Each once, where it is mended. */
  readonly errors: readonly string[]
  readonly mended: ShortProject
}

const hero = (members: ShortPackage): ShortProject => ({ game: { types: { Hero: {} }, ...members } })
const template = (templateSource: string) => hero({ codeTemplates: [{ outputFileName: 'Tools.cs', templateSource }] })

const keyed = (of: string, ...keys: readonly string[]): ShortProject => ({
  game: { types: { Item: { properties: { x: 'string', y: 'string', z: 'string' } } } },
  ...Object.fromEntries(
    keys.map((key, index) => [`event${index}`, { on: ['game'], overlays: { [of]: { of: 'game.Item', key: [key] } } }]),
  ),
})

const inPlaces = (second: string): ShortProject => {
  const owned = (name: string) => ({
    model: 'mission/Counter',
    mount: 'Quest',
    master: 'Quests',
    existencePropertyId: `prop_${name}`,
  })
  const flag = { type: 'bool', bindingHint: 'userData' }
  return {
    game: {
      types: { Quest: { properties: { first: flag, second: flag, title: 'string' } } },
      masterData: {
        Missions: namedResource('mission/Namespace', 'missions'),
        Quests: {
          model: 'mission/CounterModel',
          parent: 'Missions',
          mount: 'Quest',
          bindings: { name: 'Quest.id', metadata: 'Quest.title' },
        },
        Scopes: {
          model: 'mission/CounterScopeModel',
          parent: 'Quests.scopes.0',
          bindings: { scopeType: 'static resetTiming', resetType: 'static notReset' },
        },
      },
      rows: { Quest: { first: {} } },
      userData: { One: owned('first'), Two: owned(second) },
    },
  }
}

const changes = (...levels: readonly unknown[]): ShortProject => ({
  game: items({ Item: { red: {} } }),
  ...Object.fromEntries(
    levels.map((level, index) => [`event${index}`, { on: ['game'], changes: { 'game.Item': { red: { level } } } }]),
  ),
})

/** The elements have the id of their hero besides. */
const parts = (name: string): ShortProject => ({
  game: {
    types: {
      Hero: {
        properties: {
          parts: {
            elements: { side: { type: 'string', bindingHint: 'masterData' }, [name]: inAssets('string') },
            key: ['side'],
          },
        },
      },
    },
  },
})

/** Slots have two parts in their ids, so that nobody could tell two of them apart in one id. */
const paths = (member: string, idOfMember: string): ShortProject => ({
  game: {
    types: {
      Slot: { key: ['number', 'side'], properties: { number: 'int32', side: 'string' } },
      Path: { key: ['from', member], properties: { from: 'ref Slot', to: 'ref Slot', rank: 'int32', value: 'int32' } },
    },
    rows: {
      Slot: { '1.x': { number: 1, side: 'x' } },
      Path: { [`1.x.${idOfMember}`]: { from: '1.x', to: '1.x', rank: 1 } },
    },
    masterData: {
      Paths: namedResource('stamina/Namespace', 'paths'),
      PathModels: {
        model: 'stamina/StaminaModel',
        parent: 'Paths',
        mount: 'Path',
        bindings: {
          name: 'Path.id',
          recoverIntervalMinutes: 'static 1',
          initialCapacity: 'static 10',
          isOverflow: 'static false',
        },
      },
    },
    userData: {
      Values: { model: 'stamina/Stamina', mount: 'Path', master: 'PathModels', bindings: { value: 'Path.value' } },
    },
  },
})

/** Those without a sample follow from what is told before a run comes to them, or name no place. */
const SAMPLES: Readonly<Record<GenerationCode, Sample | undefined>> = {
  'codegen.invalidNamespacePrefix': undefined,
  'codegen.failedUnexpectedly': undefined,
  'codegen.csharpTooSlow': undefined,
  'codegen.delegatedActionBlocked': undefined,
  'codegen.rowCompositionUnresolved': undefined,
  'codegen.assetDeliveryInlineValueUnreadable': undefined,
  'codegen.dependencyClosureIncomplete': {
    faulty: hero({ on: ['gone'] }),
    errors: ['package dependencyNotInProject game'],
    mended: hero({}),
  },
  'codegen.reservedName': {
    // Windows keeps no file that is called like a device.
    faulty: { game: { types: { Con: {}, System: {} } } },
    errors: ['typeIssue typeNameReserved dt_Con', 'typeIssue typeNameReserved dt_System'],
    mended: hero({}),
  },
  'codegen.fileCollision': {
    faulty: { game: { types: { Hero: {}, HeroId: {} } } },
    errors: ['generation dt_Hero'],
    mended: { game: { types: { Hero: {}, Villain: {} } } },
  },
  'codegen.definitionFaulty': {
    faulty: { game: { types: { Hero: { properties: { rival: 'ref' } } } } },
    errors: ['typeDefinition refTargetUnset dt_Hero'],
    mended: { game: { types: { Hero: { properties: { rival: 'ref Hero' } } } } },
  },
  'codegen.typeCompositionDisabled': {
    faulty: keyed('Item', 'x', 'y'),
    // Each of the packages can end it.
    errors: ['typeIssue compositeKeyContested dt_Item', 'typeIssue compositeKeyContested dt_Item'],
    mended: keyed('Item', 'x'),
  },
  'codegen.compositeKeyMemberUnresolvable': {
    faulty: paths('to', '1.x'),
    errors: ['generation dt_Path to'],
    mended: paths('rank', '1'),
  },
  'codegen.listNotRestorable': { faulty: gifts(true), errors: ['generation ud_Progress'], mended: gifts(false) },
  'codegen.parentScopeUnavailable': {
    faulty: guards('Realm.code'),
    errors: ['generation md_Realms'],
    mended: guards('Realm.id'),
  },
  'codegen.propertyWrittenTwice': {
    faulty: inPlaces('first'),
    errors: ['generation ud_One'],
    mended: inPlaces('second'),
  },
  'codegen.rowCompositionConflict': {
    faulty: changes(2, 3),
    errors: ['package unhostedRow event0', 'package unhostedRow event1'],
    mended: changes(2, 2),
  },
  'codegen.assetDeliveryInlineUnsupported': {
    faulty: {
      game: {
        types: { Hero: { properties: { bag: inAssets('inline Bag') } }, Bag: { properties: { bag: 'inline Bag' } } },
      },
    },
    errors: ['typeIssue assetDeliveryInlineRefused dt_Hero'],
    mended: {
      game: {
        types: { Hero: { properties: { bag: inAssets('inline Bag') } }, Bag: { properties: { size: 'int32' } } },
      },
    },
  },
  'codegen.assetDeliveryValueInvalid': {
    faulty: { game: items({ Item: { red: { level: 'high' }, blue: { level: 'low' } } }) },
    errors: ['cell cell dt_Item', 'cell cell dt_Item'],
    mended: { game: items({ Item: { red: { level: 2 }, blue: { level: 1 } } }) },
  },
  'codegen.assetMemberNameConflict': {
    faulty: parts('hero'),
    errors: ['generation dt_Hero parts hero'],
    mended: parts('owner'),
  },
  'codegen.assetFileNameConflict': {
    faulty: { game: items({ Item: { 'red-1': {}, 'red.1': {} } }) },
    errors: ['package assetFileNameConflict dt_Item'],
    mended: { game: items({ Item: { 'red-1': {}, 'red.2': {} } }) },
  },
  'codegen.codeTemplateRenderFailed': {
    faulty: template('{{ nothing }}'),
    errors: ['generation game'],
    mended: template('class Tools {}'),
  },
  'codegen.csharpSyntaxUnreadable': {
    faulty: template('class Tools { int x = ; }'),
    errors: ['generation game'],
    mended: template('class Tools { int x = 1; }'),
  },
  'codegen.uiComponent.brokenReference': {
    faulty: noteLabel('prop_gone'),
    errors: ['uiComponent item ui_Hero'],
    mended: noteLabel('prop_note'),
  },
  'codegen.uiComponent.unwrittenRead': {
    faulty: noteLabel('prop_text'),
    errors: ['generation ui_Hero item_note'],
    mended: noteLabel('prop_note'),
  },
}

const samples = Object.entries(SAMPLES).flatMap(([code, sample]) => (sample ? [{ code, ...sample }] : []))

test.each(samples)('$code is told once, where it can be mended', ({ code, faulty, errors, mended }) => {
  const told = toldOf(faulty)
  expect(new Set(told.codes)).toEqual(new Set([code]))
  expect(told.errors).toEqual(errors)
  expect(toldOf(mended)).toEqual({ codes: [], errors: [] })
})

test('what the game lacks of a property is told with the mistake in it', () => {
  const project = buildProject({ game: { types: { Hero: { properties: { rival: inAssets('ref') } } } } })
  const run = executeGeneration({ project, catalog, syntax, templateParser })
  expect(run.warnings).toHaveLength(1)
  expect([...generationFindings({ project, catalog, run }).values()].flat()).toEqual([])
})

test('a failure without a place stands above all packages', () => {
  expect(toldOf(hero({}), '1Game').errors).toEqual(['run'])
})

test('an error at the same place that has nothing to do with it explains no failure', () => {
  const types = { Hero: { properties: { rival: 'ref' } }, HeroId: {} }
  expect(toldOf({ game: { types } }).errors).toEqual(['typeDefinition refTargetUnset dt_Hero', 'generation dt_Hero'])
})

test('a type that is refused hides nothing that is wrong in rows of its package', () => {
  const { types, rows } = items({ Item: { red: { level: 'high' } } })
  expect(toldOf({ game: { types: { ...types, ItemId: {} }, rows } })).toEqual({
    codes: ['codegen.fileCollision', 'codegen.assetDeliveryValueInvalid'],
    errors: ['cell cell dt_Item', 'generation dt_Item'],
  })
})

test.each([
  ['the only row of its type', { singleEntry: true, properties: { level: inAssets('int32') } }],
  ['a row with a key', { key: ['code'], properties: { code: inAssets('string'), level: inAssets('int32') } }],
])('%s keeps the code back while it has another ID than the game looks for', (_, Hero) => {
  const game = (id: string) => ({ game: { types: { Hero }, rows: { Hero: { [id]: { code: 'Hero', level: 1 } } } } })
  expect(toldOf(game('ann'))).toMatchObject({ codes: ['codegen.assetDeliveryValueInvalid'] })
  expect(toldOf(game('Hero'))).toMatchObject({ codes: [] })
})

test('after an edit elsewhere the findings are the same ones', () => {
  const found = (count: string) => {
    const project = buildProject({
      game: { types: { Hero: {}, HeroId: {}, Other: { properties: { [count]: 'int32' } } } },
    })
    return generationFindings({
      project,
      catalog,
      run: executeGeneration({ project, catalog, syntax, templateParser }),
    })
  }
  const before = found('one')
  const after = lastingFindings(found('two'), before)
  expect(Array.from(after.values())).toHaveLength(1)
  for (const [packageId, faults] of after) expect(faults).toBe(before.get(packageId))
})
