/*
 * Tests the relations views from small projects in short form up to the graphs, lines and messages
 * made of them. Most package graphs come through the cached read model, as in the program, while
 * the project graph, the implied dependencies and the node order are also tested by direct calls.
 * SHOP and GOODS are the shared base, and single tests vary them to provoke one finding. Expected
 * lists compare order as well, so a change in the order of collecting shows up here.
 */
import { expect, test } from 'vitest'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { LANGUAGES } from '#core/messages/language.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { largeProject, largeProjectType, withPriceInFirstRow } from '#fixtures/large-project.ts'
import { PLAYER_DATA } from '#fixtures/player-data-project.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { directSourceOf } from '#fixtures/short-form/references.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { formatIssue } from './diagnostic-lines.ts'
import type { FactGraph } from './fact-graph.ts'
import { buildPackageFlowGraph, sortNodesWithParentsFirst, textsOfLine } from './flow-graph.ts'
import { impliedDependencies } from './implied-dependencies.ts'
import { collectProjectRelationsFacts } from './project-facts.ts'
import { RelationsGraphReadModel } from './read-model.ts'

/**
 * Rates touches each kind of edge that master data can have here: it takes its rows from Offer,
 * reads Offer and the imported goods.Item, and calls pay. Market has a static name and no mount.
 */
const SHOP: ShortPackage = {
  on: ['goods'],
  types: { Offer: { properties: { item: 'string', price: 'int32' } } },
  transforms: { pay: { parameters: { amount: 'int32' } } },
  masterData: {
    Market: { model: 'exchange/Namespace', bindings: { name: 'static market' } },
    Rates: {
      model: 'exchange/RateModel',
      parent: 'Market',
      mount: 'Offer',
      bindings: { name: 'Offer.item', metadata: 'goods.Item.code' },
      groups: { consumeActions: { transform: 'pay', arguments: { amount: 'Offer.price' } } },
    },
  },
}
const GOODS: ShortPackage = { types: { Item: { properties: { code: 'string' } } } }

/**
 * Goes through the cache of the read model, so two calls with the same structure and catalog
 * return the same object. The test of the edited row relies on that.
 */
const factsOf = (project: ReturnType<typeof buildProject>, packageId: string): FactGraph =>
  RelationsGraphReadModel.forPackage({ project, catalog }, PackageId.trusted(packageId))

test('a resource is connected with the types that it reads and the transforms that it calls', async () => {
  const project = buildProject({ goods: GOODS, shop: SHOP })
  const t = await strictTranslator('en')
  const names = findingNamesOf({ project, catalog, t, language: 'en', reader: 'window' })
  const graph = buildPackageFlowGraph(factsOf(project, 'shop'), PackageId.trusted('shop'), {
    names,
    t,
    structure: project.structure,
    modelName: (location) => location.modelName,
  })
  // Gives undefined for the outermost node, which has no parent. The join below turns that into an
  // empty text, hence the first expected entry ' > shop'.
  const labelOf = (id: string | undefined) => graph.nodes.find((node) => node.id === id)?.data.label
  expect(graph.nodes.map(({ id, parentId }) => [labelOf(parentId), labelOf(id)].join(' > '))).toEqual([
    ' > shop',
    'shop > Backend resources',
    'Backend resources > market',
    'market > Master data',
    'Master data > Offer.item',
    'shop > Types',
    'Types > Offer',
    'Types > Item',
    'shop > Action transforms',
    'Action transforms > pay',
  ])
  // Several facts between the same two nodes share one line. The mount on Offer and the reads of
  // Offer.item and Offer.price end up as three texts on a single line.
  expect(
    graph.edges.map(({ source, target, data }) => {
      // Only a card has the subject that the texts are made from; a line from another kind of node
      // would show no texts.
      const from = graph.nodes.find(({ id }) => id === source)?.data
      const texts = data && from?.kind === 'card' ? textsOfLine(data, from.subject, { names, t }) : []
      return `${labelOf(source)} > ${labelOf(target)}: ${texts.join(', ')}`
    }),
  ).toEqual([
    'Offer.item > Offer: Gets its rows from it, Exchange rate model name ← item, What the player pays ← price',
    'Offer.item > Item: Metadata ← code',
    'Offer.item > pay: What the player pays',
  ])
})

/** Each line with what it connects, by the ids that the short form gives, and the field that it fills. */
const linesOf = ({ edges }: Pick<FactGraph, 'edges'>): readonly string[] =>
  edges.map(({ kind, source, target, field, propertyName }) =>
    [kind, ...[source, target].map((id) => /(md|ud|dt|at)_\w+/.exec(id)?.[0] ?? id), field?.path, propertyName]
      .filter((part) => part !== undefined)
      .join(' '),
  )

test('player data is connected with its master data, its rows, and the transforms by which it recognises rewards', () => {
  const lines = linesOf(factsOf(buildProject(PLAYER_DATA), 'game'))
  // An entry reads as kind, source, target, filled field and property read, and parts that are
  // undefined drop out. So the last one, a transform, ends with its field and has no property.
  // Lines that touch master data alone are filtered away.
  expect(lines.filter((line) => line.includes('ud_'))).toEqual([
    'masterLink ud_Owned md_Items',
    'mount ud_Owned dt_Item',
    'masterLink ud_Completed md_Chapters',
    'mount ud_Completed dt_Chapter',
    'binding ud_Completed dt_Quest completeQuestNames id',
    'masterLink ud_Progress md_Steps',
    'mount ud_Progress dt_Player',
    'binding ud_Progress dt_Player randomSeed seed',
    'binding ud_Progress dt_Quest questModelId id',
    'masterLink ud_Counted md_Counters',
    'mount ud_Counted dt_Counter',
    'mount ud_Letters dt_Player',
    'transform ud_Letters at_giveItem readAcquireActions',
  ])
})

/**
 * Replaces Rates as a whole and keeps Market. Bindings and groups of SHOP are gone unless the
 * changes bring them back, so they cannot add findings of their own.
 */
const rates = (changes: object): ShortPackage => ({
  ...SHOP,
  masterData: { ...SHOP.masterData, Rates: { model: 'exchange/RateModel', parent: 'Market', ...changes } },
})

/**
 * Written out in full because its scope runs through a resource of the package other, which is not
 * in the project that uses it. That makes the scope unresolved and leads to
 * bindingPackageUnreachable.
 */
const OF_OTHER_PACKAGE = {
  kind: 'domainProperty',
  source: {
    ...directSourceOf('Item.code'),
    scopes: [{ kind: 'dependencyResource', sourcePackageId: 'other', resourceKind: 'masterData', resourceId: 'md_A' }],
  },
}

/**
 * Serves two cases: without the package goods it gives extendedPackageMissing, and with goods
 * present but empty it gives extendedTypeMissing.
 */
const EXTENSION = { of: 'goods.Item', properties: { bonus: 'int32' } }

// Each row names a kind of diagnostic and the packages that provoke it. In the last row Offer
// exists in shop and in goods, with one import path only, so the name collides but is not
// ambiguous between imports.
test.each<[string, Record<string, ShortPackage>]>([
  ['dependencyMissing', { shop: SHOP }],
  ['extendedPackageMissing', { shop: { ...SHOP, overlays: { Item: EXTENSION } } }],
  ['extendedTypeMissing', { goods: {}, shop: { ...rates({ mount: 'Item' }), overlays: { Item: EXTENSION } } }],
  ['transformMissing', { goods: GOODS, shop: { ...SHOP, transforms: {} } }],
  ['bindingPackageUnreachable', { shop: rates({ mount: 'Offer', bindings: { name: OF_OTHER_PACKAGE } }) }],
  ['bindingRowsMissing', { goods: GOODS, shop: rates({ mount: 'Offer', bindings: { name: 'Gone.item' } }) }],
  ['resourceRowsMissing', { goods: GOODS, shop: rates({ mount: 'Gone' }) }],
  ['importNotFound', { goods: GOODS, shop: rates({ mount: 'goods.Gone' }) }],
  ['importSourceUnreachable', { goods: GOODS, shop: rates({ mount: 'other.Item' }) }],
  [
    'typeNameCollision',
    { goods: { types: { Offer: {} } }, shop: rates({ mount: 'Offer', bindings: { name: 'goods.Offer.id' } }) },
  ],
])('%s is told in every language', async (kind, packages) => {
  const project = buildProject(packages)
  // The project run joins the findings of the package graph with those of each package, so kinds
  // from both sources can be tested in one way.
  const work = RelationsGraphReadModel.forProject({ project, catalog })
  let step = work.next()
  // Stepped by hand because the graph is the return value of the generator, and a for-of loop
  // would throw that value away.
  while (!step.done) step = work.next()
  const { diagnostics } = step.value
  // Other findings may come along: in the case extendedPackageMissing the dependency of shop on
  // goods is missing too. So the kind must be contained, not stand alone.
  expect(diagnostics.map((diagnostic) => diagnostic.kind)).toContain(kind)
  for (const language of LANGUAGES) {
    const t = await strictTranslator(language)
    const names = findingNamesOf({ project, catalog, t, language, reader: 'window' })
    for (const diagnostic of diagnostics) expect(formatIssue(diagnostic, names, t)).not.toBe('')
  }
})

test('packages are connected by dependencies, and an extension names the type that it extends', () => {
  // The extension is called Prize and the extended type Item, so the expected name Item shows
  // which of the two the edge carries.
  const project = buildProject({ goods: GOODS, season: { on: ['goods'], overlays: { Prize: { of: 'goods.Item' } } } })
  const { edges } = collectProjectRelationsFacts(project)
  expect(edges.map(({ kind, source, target, propertyName }) => [kind, source, target, propertyName])).toEqual([
    ['dependency', expect.stringContaining('season'), expect.stringContaining('goods'), undefined],
    ['extension', expect.stringContaining('season'), expect.stringContaining('goods'), 'Item'],
  ])
})

test('an edited row builds nothing anew', () => {
  const project = largeProject({ packages: 4, types: 12, rows: 60, resources: true })
  const edited = withPriceInFirstRow(project, largeProjectType(1, 1), 77)
  // Makes sure that the edit did produce a new project; otherwise the next check would hold
  // without proving anything.
  expect(edited).not.toBe(project)
  // Compares identity, not content. It holds only while the edit of a row keeps the same structure
  // object, since the cache is keyed by structure and catalog.
  expect(factsOf(edited, 'p1')).toBe(factsOf(project, 'p1'))
})

// Edges are tried in the given order, and an implied one stays out for those that follow. In the
// circle, c>d falls because c>a and a>d still lead to d. After that a>d is the only way to d and
// has to stay, so another order of the input would give another result.
test.each([
  ['a chain with a shortcut', ['a>b', 'b>c', 'a>c'], ['a>c']],
  ['a circle keeps its lines', ['a>b', 'b>c', 'c>a', 'c>d', 'a>d'], ['c>d']],
  ['two ways of one length', ['a>b', 'a>c', 'b>d', 'c>d'], []],
])('dependencies that follow from others: %s', (_, drawn, expected) => {
  // The names have one letter each: 'a>b' gives the source at index 0 and the target at index 2.
  const edges = drawn.map((pair) => ({ source: pair.slice(0, 1), target: pair.slice(2) }))
  // The set holds each pair as JSON text, so it is parsed before it can be compared with the short
  // form.
  const implied = [...impliedDependencies(edges)].map((pair) => JSON.parse(pair).join('>'))
  expect(implied).toEqual(expected)
})

test('parents stand before their children, and a circle loses nobody', () => {
  const nodeOf = (id: string, parentId?: string) => ({
    id,
    parentId,
    position: { x: 0, y: 0 },
    data: { emphasis: 'neutral' as const },
  })
  // c stands before b and b before a, so the input breaks the rule twice. x and y name each other
  // as parent, so no order can satisfy both; what counts is that neither gets lost.
  const nodes = [nodeOf('c', 'b'), nodeOf('x', 'y'), nodeOf('b', 'a'), nodeOf('a'), nodeOf('y', 'x')]
  expect(sortNodesWithParentsFirst(nodes).map(({ id }) => id)).toEqual(['a', 'b', 'c', 'y', 'x'])
})
