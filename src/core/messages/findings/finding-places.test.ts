import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { emptyUiComponentItem } from '#core/model/ui-components/component-item.ts'
import { placeOf } from '#core/validation/packages/place-of.ts'
import { componentFaults } from '#core/validation/ui-components/component-faults.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import {
  DomainTypeId,
  DomainTypeInstanceId,
  MasterDataResourceId,
  PackageId,
  PropertyId,
} from '#core/values/names/identifiers.ts'
import { PropertyName } from '#core/values/names/names.ts'
import { CELLS, cellFinding } from '#fixtures/findings/cell-samples.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { gameWithFeatures } from '#fixtures/shipped-features.ts'
import { translateFindings } from './english-findings.ts'
import { namesForDraft } from './finding-names.ts'
import { placeText, placeUrl } from './finding-places.ts'
import { findingLine, placedLine } from './finding-text.ts'
import { findingNamesOf } from './project-names.ts'

const namesIn = (project: ShortProject) =>
  findingNamesOf({
    project: buildProject(project),
    t: translateFindings,
    reader: 'commands',
  })

const EVENT = PackageId.trusted('event')
const quests = { types: { Quest: { properties: { next: 'ref Quest' } } } }
const names = namesIn({ quests })
const { source, ...required } = cellFinding(CELLS.required)

test('the place goes without what is shown around it', () => {
  const place = placeOf({ ...required, source })
  const texts = (['project', 'package', 'subject', 'row', 'place'] as const).map((shown) =>
    placeText(place, names, shown),
  )
  expect(texts).toEqual(['quests › Quest › clan › next', 'Quest › clan › next', 'clan › next', 'next', ''])
})

test.each([
  [true, 'アイテム › gold › 1枠に入る最大数'],
  [false, 'Item › gold › stack'],
])('with labels %s, a cell is found where its table has it', async (hasLabels, expected) => {
  const project = await gameWithFeatures()
  const shownNames = findingNamesOf({
    project,
    catalog: realCatalog,
    t: translateFindings,
    language: 'ja',
    reader: 'window',
    hasLabels,
  })
  const rowType = { packageId: PackageId.trusted('items'), domainTypeId: DomainTypeId.trusted('dt_Item') }
  const stack = { propertyId: PropertyId.trusted('prop_stack'), propertyName: PropertyName.trusted('stack') }
  const inside = { kind: 'cell', instanceId: DomainTypeInstanceId.trusted('gold'), path: [stack] } as const
  const place = { subject: { kind: 'package', packageId: PackageId.trusted('game') }, rowType, inside } as const
  expect(placeText(place, shownNames, 'package')).toBe(expected)
})

test('an item without a name is told by its kind, and its component apart from the type that it shows', () => {
  const project = buildProject({ quests: { ...quests, components: { Quest: [emptyUiComponentItem('gauge')] } } })
  const bound = requirePackage(project, PackageId.trusted('quests'))
  const shownNames = findingNamesOf({ project, t: translateFindings, reader: 'commands' })
  const lines = componentFaults({ bound, catalog: realCatalog }).map((fault) =>
    placedLine(fault, shownNames, 'package'),
  )
  expect(lines).toEqual(['Quest (UI component) › Gauge: Nothing is chosen yet. Choose a property.'])
})

test('a value inside lists is found by its positions, counted from 1', () => {
  const listPropertyId = PropertyId.trusted('prop_rewards')
  const listPropertyName = PropertyName.trusted('rewards')
  const count = { propertyId: PropertyId.trusted('prop_count'), propertyName: PropertyName.trusted('count') }
  const element = { path: [{ listPropertyId, listPropertyName, index: 1 }], ...count }
  const place = placeOf({ ...required, source: { ...source, element } })
  expect(placeText(place, names, 'row')).toBe('rewards › 2 › count')
})

test('a field of a request is called as in its form, also when its action is only chosen in a draft', () => {
  const payment = (action: string) => ({ model: 'exchange/RateModel', groups: { consumeActions: { action } } })
  const paidWith = (action: string) => buildProject({ shop: { masterData: { Price: payment(action) } } })
  const project = paidWith('KvxInventory:ConsumeBigItemByUserId')
  const subject = {
    kind: 'masterDataResource',
    packageId: PackageId.trusted('shop'),
    resourceId: MasterDataResourceId.trusted('md_Price'),
  } as const
  const program = {
    kind: 'actionProperty',
    propertyName: KvxPropertyName.trusted('consumeActions'),
    programIndex: 0,
  } as const
  const shownNames = findingNamesOf({
    project,
    catalog: realCatalog,
    t: translateFindings,
    language: 'en',
    reader: 'window',
  })
  const textOf = (parameterName: string, known = shownNames) =>
    placeText({ subject, inside: { kind: 'field', parameterName, program } }, known, 'row')
  expect(textOf('itemName')).toBe('What the player pays › Item name')

  const draft = paidWith('KvxInventory:ConsumeSimpleItemsByUserId')
    .getPackage(subject.packageId)
    ?.masterDataResources.get(subject.resourceId)
  expect(draft && textOf('consumeCounts[1].count', namesForDraft(shownNames, draft))).toBe(
    'What the player pays › Items and quantities to consume › 2 › Quantity',
  )
})

test('the fields of a draft keep their names when others have deleted its resource', () => {
  const price = { model: 'exchange/RateModel' }
  const project = buildProject({ shop: { masterData: { Price: price } } })
  const [draft] = requirePackage(project, PackageId.trusted('shop')).pkg.masterDataResources
  const empty = buildProject({ shop: {} })
  const shownNames = findingNamesOf({
    project: empty,
    catalog: realCatalog,
    t: translateFindings,
    language: 'en',
    reader: 'window',
  })
  if (draft === undefined) return expect.fail('the project has a resource')
  const subject = { kind: 'masterDataResource', packageId: PackageId.trusted('shop'), resourceId: draft.id } as const
  const place = { subject, inside: { kind: 'field', parameterName: 'consumeActions' } } as const
  expect(placeText(place, namesForDraft(shownNames, draft), 'row')).toBe('What the player pays')
})

test.each([
  [
    'a key of the resource that it names',
    'challengePeriodEventId.{eventName}',
    'Event that sets the challenge period › Event name',
  ],
  ['a member of an element', 'quests.1.metadata', 'Quests of the group › 2 › Metadata'],
  ['a member of all elements', 'quests.metadata', 'Quests of the group › Metadata'],
])('%s is called as in the form of a field', (_, parameterName, text) => {
  const group = { model: 'quest/QuestGroupModel' }
  const project = buildProject({ quests: { masterData: { Group: group } } })
  const t = translateFindings
  const windowNames = findingNamesOf({ project, catalog: realCatalog, t, language: 'en', reader: 'window' })
  const subject = {
    kind: 'masterDataResource',
    packageId: PackageId.trusted('quests'),
    resourceId: MasterDataResourceId.trusted('md_Group'),
  } as const
  expect(placeText({ subject, inside: { kind: 'field', parameterName } }, windowNames, 'row')).toBe(text)
})

test('rows of a type of which their package declares nothing are told with it, and have an address', () => {
  const place = { ...placeOf({ ...required, source }), subject: { kind: 'package', packageId: EVENT } } as const
  expect(placeText(place, names, 'package')).toBe('Quest › clan › next')
  expect(placeUrl(place)).toMatch(/^\/master-data\/event\/dt_Quest\?owner=quests&row=/)
})

test('what is gone meanwhile is called by its id', () => {
  expect(placeText(placeOf({ ...required, source }), namesIn({}), 'project')).toBe(
    'quests › dt_Quest (name unknown) › clan › next',
  )
})

test.each([
  ['a value', source, 'The value is missing. Change the value in a package of your own.'],
  [
    'an id',
    { ...source, propertyId: PropertyId.trusted('id'), propertyName: PropertyName.trusted('id') },
    'The value is missing. Use another version of the package "quests", or tell its author.',
  ],
])('%s in an added package is mended from outside it', (_, found, line) => {
  expect(findingLine({ ...required, source: found }, namesIn({ quests: { ...quests, from: 'npm' } }))).toBe(line)
})

test('rows that an added package lacks are added outside it', () => {
  const subject = {
    kind: 'masterDataResource',
    packageId: PackageId.trusted('quests'),
    resourceId: MasterDataResourceId.trusted('md_Group'),
  } as const
  const source = { kind: 'bindingWarning', issue: { kind: 'domainInstanceUnavailable' } } as const
  const text = findingLine({ family: 'masterData', subject, source }, namesIn({ quests: { ...quests, from: 'npm' } }))
  expect(text).toMatch(/Add rows\.$/)
})
