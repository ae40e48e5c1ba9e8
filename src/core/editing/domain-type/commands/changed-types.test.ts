/*
 * Checks that changing a type never silently changes what a condition means. For each sample type
 * and comparison, a package is built and its template text is taken; then the type is changed to
 * each other sample type and the template is taken again. The outcome must be the same text or a
 * refusal, either of the command or of the template. The same loop serves four places where a
 * condition can stand, each with its own way to build the package and to change the type.
 */
import { expect, test } from 'vitest'
import { DeployPreparation } from '#core/deploy/template/preparation/template-preparation.ts'
import { editActionTransform } from '#core/editing/action-transforms/transform-commands.ts'
import { ActionTransformParameterCollection } from '#core/model/action-transforms/transform-parameter.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import { ActionTransformId, DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { runPackageCommand } from '#fixtures/run-package-command.ts'
import { bagResources, marketResources, takes } from '#fixtures/shop-resources.ts'
import { updatePropertyInPackage } from './properties.ts'

/**
 * The first cell is also the value that conditions compare with; the second is one that differs
 * from it.
 */
type Sample = { readonly type: string; readonly cells: readonly [unknown, unknown] }

const WORDS = ['rare', 'common'] as const

/** Each type with two cells. */
const SAMPLES: Readonly<Record<string, Sample>> = {
  text: { type: 'string', cells: WORDS },
  digits: { type: 'string', cells: ['7', '1'] },
  int32: { type: 'int32', cells: [7, 1] },
  int64: { type: 'int64', cells: [7, 1] },
  float32: { type: 'float32', cells: [7.5, 1] },
  float64: { type: 'float64', cells: [7, 1] },
  flag: { type: 'bool', cells: [true, false] },
  time: { type: 'timestamp', cells: ['2027-01-01T00:00:00Z', '2027-01-02T00:00:00Z'] },
  choice: { type: 'enum rare common', cells: WORDS },
  otherChoice: { type: 'enum good bad', cells: ['good', 'bad'] },
  reference: { type: 'ref Rarity', cells: WORDS },
  otherReference: { type: 'ref Colour', cells: ['red', 'blue'] },
  textPerLanguage: { type: 'localizedString', cells: [{ en: 'rare' }, { en: 'common' }] },
  texts: { type: 'string[]', cells: [['rare'], ['common']] },
  numbers: { type: 'int32[]', cells: [[7], [1]] },
  choices: { type: 'enum rare common[]', cells: [['rare'], ['common']] },
  references: { type: 'ref Rarity[]', cells: [['rare'], ['common']] },
}

const game = PackageId.trusted('game')
const itemType = DomainTypeId.trusted('dt_Item')

/**
 * The project exists only to turn the short type notations into real property types, one property
 * per sample, which typeOf then looks up by name.
 */
const TYPES = buildProject({
  game: {
    types: {
      Item: { properties: Object.fromEntries(Object.entries(SAMPLES).map(([name, { type }]) => [name, type])) },
    },
  },
})
  .getPackage(game)
  ?.domainTypes.get(itemType)?.declared

function typeOf(name: string) {
  const type = TYPES?.get(PropertyId.trusted(`prop_${name}`))?.type
  // Throwing on an inline element list also narrows the return type, so callers can pass it on as
  // the type of a property or a parameter.
  if (type === undefined || PropertyType.isInlineElementList(type)) throw new Error(`no type ${name}`)
  return type
}

type Comparison = { readonly operator: string; readonly value?: unknown }

/**
 * A text or a flag gives two comparisons, a number four, and a list or a text per language none.
 * The number 7 gives eq, neq, gte and lt, while `["rare"]` can only be tried through the presence
 * checks.
 */
const comparisonsWith = (value: unknown): readonly Comparison[] => [
  ...(typeof value === 'object' ? [] : ['eq', 'neq'].map((operator) => ({ operator, value }))),
  ...(typeof value === 'number' ? ['gte', 'lt'].map((operator) => ({ operator, value })) : []),
]

const PRESENCE: readonly Comparison[] = [{ operator: 'eq', value: '' }, { operator: 'isSet' }]

/**
 * Rows for both reference types are always there, so a cell such as `rare` has a row to point at
 * when its property becomes a reference.
 */
const WHERE_WORDS_ARE = { Rarity: { rare: {}, common: {} }, Colour: { red: {}, blue: {} } }

/**
 * Row `a` holds the compared value, `b` the other one and `c` none, so eq, neq and the missing
 * value each show in the template. The notes differ to make it visible which rows were sent.
 */
const rowsOf = ({ cells: [first, second] }: Sample) => ({
  a: { read: first, note: 'A' },
  b: { read: second, note: 'B' },
  c: { note: 'C' },
})

/** The text of a row is sent, or not, by the value of its property `read`. */
function withCondition(sample: Sample, { operator: kind, ...compared }: Comparison): ShortPackage {
  // The rest of the comparison is spread so that isSet, which has no value, gets no `value` member
  // at all.
  const condition = { kind, propertyName: 'read', ...compared }
  const note = { type: 'string', requirement: { kind: 'conditional', condition, requiredWhenMet: false } }
  return {
    types: { Rarity: {}, Colour: {}, Item: { properties: { read: sample.type, note } } },
    rows: { ...WHERE_WORDS_ARE, Item: rowsOf(sample) },
    masterData: bagResources({ metadata: 'Item.note' }),
  }
}

/** A price is asked, or not, by the same value. */
const withPrice = (sample: Sample, comparison: Comparison, name: string, word = 'Offer.read'): ShortPackage => ({
  types: { Rarity: {}, Colour: {}, Offer: { properties: { read: sample.type, note: 'string' } } },
  rows: { ...WHERE_WORDS_ARE, Offer: rowsOf(sample) },
  transforms: {
    pay: {
      category: 'consume',
      parameters: { word: { type: typeOf(name), required: false } },
      outputs: [{ ...takes('static gold', 'static 5'), conditions: [{ sourceParameter: 'word', ...comparison }] }],
    },
  },
  masterData: marketResources({ consumeActions: { transform: 'pay', arguments: { word } } }),
})

/**
 * The fixed argument is the second cell, not the compared one. For int32 the argument is 1 and the
 * comparison is with 7, so eq fails and lt holds.
 */
const withFixedPrice = (sample: Sample, comparison: Comparison, name: string): ShortPackage =>
  withPrice(sample, comparison, name, `static ${JSON.stringify(sample.cells[1])}`)

type Change = PackageCommand<unknown, unknown>

const changeProperty =
  (type: string) =>
  (name: string): Change =>
    updatePropertyInPackage({
      typeId: DomainTypeId.trusted(`dt_${type}`),
      propertyId: PropertyId.trusted('prop_read'),
      update: { type: typeOf(name) },
    })

/**
 * Unlike changeProperty, this needs the transform as it is in the package, so it is built only
 * once the command has its context.
 */
const changeParameter =
  (name: string): Change =>
  (context) => {
    const base = context.pkg.actionTransforms.get(ActionTransformId.trusted('at_pay'))
    const type = Result.unwrap(PropertyType.restoreParameter(typeOf(name)))
    if (base === undefined) throw new Error('no transform "pay"')
    // withPrice declares the single parameter `word`, so giving the type to every parameter
    // changes just that one. Its name and other members stay.
    const parameters = base.parameters.toArray().map((parameter) => ({ ...parameter, type }))
    const edited = { ...base, parameters: ActionTransformParameterCollection.of(parameters) }
    return editActionTransform({ base, edited })(context)
  }

/** What the game gets, or nothing when the package is refused. */
function sentBy(project: Project): string | undefined {
  // A missing package and a preparation that is not ready both give undefined; the loop reads that
  // as nothing being sent.
  const pkg = project.getPackage(game)
  const preparation = pkg && DeployPreparation.prepareTemplate({ project, pkg, catalog })
  return preparation?.kind === 'ready' ? preparation.template.yaml : undefined
}

/**
 * The text per language is left out, as start and as target, wherever a transform parameter is
 * involved. changeParameter unwraps the restored type, so a type refused there would break the
 * test instead of counting as a refused command.
 */
const ofParameters = Object.keys(SAMPLES).filter((name) => name !== 'textPerLanguage')

test.each([
  {
    place: 'the condition of a property',
    names: Object.keys(SAMPLES),
    gameWith: withCondition,
    others: PRESENCE,
    change: changeProperty('Item'),
  },
  {
    place: 'the condition of a price, whose argument is that property,',
    names: ofParameters,
    gameWith: withPrice,
    others: [],
    change: changeProperty('Offer'),
  },
  {
    place: 'the condition of a price, whose parameter it is,',
    names: ofParameters,
    gameWith: withPrice,
    others: [],
    change: changeParameter,
  },
  {
    place: 'the condition of a price, whose parameter has a fixed value,',
    names: ofParameters,
    gameWith: withFixedPrice,
    others: [],
    change: changeParameter,
  },
])('$place asks for the same after a change of type, or the package is refused', ({ names, ...tried }) => {
  let count = 0
  const silent: string[] = []
  for (const [from, sample] of Object.entries(SAMPLES).filter(([name]) => names.includes(name))) {
    for (const comparison of [...comparisonsWith(sample.cells[0]), ...tried.others]) {
      const before = buildProject({ game: tried.gameWith(sample, comparison, from) })
      const sent = sentBy(before)
      // Without a template before the change there is nothing to compare with, so the combination
      // is passed over.
      if (sent === undefined) continue
      for (const to of names) {
        const edited = runPackageCommand(before, 'game', tried.change(to))
        // A refused command leaves the package as it was, so what was sent before still stands and
        // the try cannot count as silent.
        const now: string | undefined = edited.kind === 'failure' ? sent : sentBy(edited.value.project)
        count += 1
        // Undefined means that the template is refused after the change, which is allowed.
        // Collecting the cases instead of failing at once shows all of them in one run.
        if (now !== undefined && now !== sent) silent.push(`${from} ${JSON.stringify(comparison)} as ${to}`)
      }
    }
  }
  expect(silent).toEqual([])
  // Combinations can be passed over, so an empty list alone could mean that nothing was tried. The
  // places with a price have 32 comparisons and 16 target types, at most 512 tries.
  expect(count).toBeGreaterThan(100)
})
