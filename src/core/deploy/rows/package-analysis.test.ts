/*
 * Runs the analysis of a whole package on small built projects and compares finding codes, error
 * flags and object identity. Most tests build one game around the resource `Checked`, analyze it
 * against a catalog and flatten the result into a list of codes whose order counts. Later tests
 * swap the rows or the catalog, or hang a child resource below `Checked`. The last one uses a
 * large project to show which analyses are reused after an edit.
 */
import { expect, test } from 'vitest'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import {
  masterDataResourceBindingPhases,
  type ResourceAnalysis,
} from '#core/transforms/binding-checks/analysis/resource-analysis.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { storedModel, storedProperty } from '#fixtures/catalog-models.ts'
import { catalogOfFiles } from '#fixtures/catalog-of-files.ts'
import { largeProject, largeProjectType, withPriceInFirstRow } from '#fixtures/large-project.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { directSourceOf } from '#fixtures/short-form/references.ts'
import { smallCatalog as catalog, smallCatalogFiles } from '#fixtures/small-catalog.ts'
import { packageMasterDataAnalysis } from './package-analysis.ts'

/**
 * Has to match the id that the project builder derives from the short name, as `md_Price` comes
 * from `Price` further down.
 */
const CHECKED = MasterDataResourceId.trusted('md_Checked')

/** The resource `Checked` reads items, of which there is one. */
function gameWith(
  checked: object,
  more: ShortPackage = {},
  others: ShortPackage['masterData'] = {},
): { readonly project: Project; readonly pkg: Package } {
  // The order of the spreads matters. `more` replaces `types` or `rows` as a whole, so `{ rows: {}
  // }` takes the sword away, but it cannot touch `masterData`, which comes after it. `checked`
  // comes last in its resource and can override model, parent and mount, even with `undefined`.
  const project = buildProject({
    game: {
      types: {
        Item: { properties: { code: 'string', price: 'int32', acquireActions: 'acquireAction[]' } },
      },
      rows: { Item: { sword: { code: 'sword', price: 5 } } },
      ...more,
      masterData: {
        Shop: { model: 'shop/Namespace', bindings: { name: 'static main' } },
        Checked: { model: 'shop/ItemModel', parent: 'Shop', mount: 'Item', ...checked },
        ...others,
      },
    },
  })
  return { project, pkg: requirePackage(project, PackageId.trusted('game')).pkg }
}

function analysisOf(...game: Parameters<typeof gameWith>) {
  const whole = packageMasterDataAnalysis({ catalog, ...gameWith(...game) })
  // Failing here tells a missing analysis from one without findings, and spares the tests the
  // check for undefined.
  const analysis = whole.analyses.get(CHECKED)
  if (analysis === undefined) throw new Error('every resource has an analysis')
  return { whole, analysis }
}

/** The codes of all findings, as the editor shows them; those of programs behind the place. */
function findingsOf(analysis: ResourceAnalysis): readonly string[] {
  const { programSites, unplaced } = masterDataResourceBindingPhases(analysis)
  const { core, modelTypes, document, expressions, references = [], structural } = unplaced
  // Findings come in several shapes. One with neither code nor kind becomes an empty string, so it
  // still shows up in the comparison instead of vanishing.
  const codeOf = (issue: object): string =>
    'code' in issue ? String(issue.code) : 'kind' in issue ? String(issue.kind) : ''
  // Within a group errors come before warnings. The groups keep this order too, and the tests
  // compare whole lists, so a change here changes what they expect.
  const issues = [core, modelTypes, document, expressions].flatMap(({ errors, warnings }) => [...errors, ...warnings])
  return [
    ...[...issues, ...references, ...structural.map(({ error }) => error)].map(codeOf),
    ...programSites.map((site) => {
      // The two kinds of site hold their scope and their finding under different names.
      const scope = site.kind === 'resourceStructure' ? site.programSite : site.scope
      const found = site.kind === 'resourceStructure' ? site.error : site.issue
      // A program of the resource itself has nothing before the colon, as in `:
      // bindingTypeIncompatible`; one that belongs to a property names it, as in `acquireActions:
      // valueTypeMismatch`.
      return `${scope.kind === 'rootProgram' ? '' : scope.propertyName}: ${codeOf(found)}`
    }),
  ]
}

/**
 * Binds `name` and `kind` so that the findings of a case stem from what it adds. The spread comes
 * last, which lets a case replace `kind` itself, as `static 5` does.
 */
const named = (bindings: object) => ({ bindings: { name: 'Item.code', kind: 'static single', ...bindings } })
const acquire = (request: object) => ({ action: 'KvxShop:AcquirePurchaseByUserId', request })
/**
 * A request that yields no finding, as the first case shows; other cases replace just its `count`.
 */
const purchase = { namespaceName: 'static main', userId: 'static {userId}', itemName: 'Item.code', count: 'Item.price' }
const calculated = (expression: string) => ({ kind: 'expression', expression, inlineElements: [] })

/**
 * Puts programs on properties of the model, whereas a case with `program` makes the resource
 * itself the action.
 */
const ofItem = (groups: object) => ({ ...named({}), groups })
const reward = (request: object) => ofItem({ acquireActions: acquire({ ...purchase, ...request }) })

// Each case gives a name, the overrides for `Checked`, the expected codes in order and whether the
// analysis counts as an error. The last two are independent: a calculation over rows that are gone
// has a finding, yet its `hasError` is false.
test.each<[string, object, readonly string[], boolean]>([
  ['nothing', reward({}), [], false],
  ['a fixed value of another type', named({ kind: 'static 5' }), ['valueTypeMismatch'], true],
  [
    'a property of another type',
    named({ kind: 'static bundle', bundleSize: 'Item.code' }),
    ['bindingTypeIncompatible'],
    true,
  ],
  [
    'a number as a key of a resource name',
    named({ 'replacedItemId.{itemName}': 'Item.price' }),
    ['bindingTypeIncompatible'],
    true,
  ],
  ['a calculation that ends early', named({ metadata: calculated('1 +') }), ['expressionInvalid'], true],
  [
    'a calculation with a field that has no value',
    named({ metadata: calculated('$price * 2') }),
    ['expressionFieldMissing'],
    true,
  ],
  ['the same for a field that does not apply', named({ bundleSize: calculated('1 +') }), [], false],
  [
    'a calculation over rows that are gone',
    named({ metadata: calculated('SUM("dt_Gone", "prop_price")') }),
    ['expressionReferenceUnresolved'],
    false,
  ],
  [
    'a request with a value of another type',
    reward({ count: 'static five' }),
    ['acquireActions: valueTypeMismatch'],
    true,
  ],
  [
    'a request with a property of another type',
    reward({ count: 'Item.code' }),
    ['acquireActions: bindingTypeIncompatible'],
    true,
  ],
  [
    'a request without an action',
    ofItem({ acquireActions: { action: '' } }),
    ['acquireActions: actionProgramIssue'],
    true,
  ],
  ['actions for a property that rows lack', ofItem({ nothing: acquire(purchase) }), ['orphanActionProperty'], true],
  ['a model that the catalog lacks', { ...named({}), model: 'shop/Gone' }, ['schemaUnresolved'], true],
  [
    'properties of rows that it does not read',
    { ...named({}), mount: undefined },
    ['externalBindingContextUnavailable'],
    false,
  ],
  [
    'an action from a property that holds none',
    { model: 'transaction/AcquireAction', program: { kind: 'domainProperty', source: directSourceOf('Item.price') } },
    [': bindingTypeIncompatible'],
    true,
  ],
  [
    'an action from a list of them',
    {
      model: 'transaction/AcquireAction',
      program: { kind: 'domainProperty', source: directSourceOf('Item.acquireActions') },
    },
    [],
    false,
  ],
])('a resource with %s', (_, checked, findings, hasError) => {
  const { analysis } = analysisOf(checked)
  expect([findingsOf(analysis), analysis.hasError]).toEqual([findings, hasError])
})

test('a calculation over rows that are gone is an error of the package, not of the catalog', () => {
  // The table above shows `hasError` as false for this very binding. The package still lists the
  // resource in `errorIds`, so the flag of a single analysis does not tell the whole state.
  const { whole } = analysisOf(named({ metadata: calculated('SUM("dt_Gone", "prop_price")') }))
  expect([whole.errorIds, whole.catalogErrorIds]).toEqual([new Set([CHECKED]), new Set()])
  expect([...whole.unresolvedReferences.keys()]).toEqual([CHECKED])
})

test('required fields are missing only where the row of the parent is sent', () => {
  const { bindings } = named({ kind: { kind: 'skip' } })
  // Sits below the first element of `prices` and binds the currency but not the amount.
  const price = { model: 'shop/Price', parent: 'Checked.prices.0', bindings: { currency: 'static gold' } }
  const game = gameWith({ bindings }, {}, { Price: price })
  const { unsent, analyses } = packageMasterDataAnalysis({ catalog, ...game })
  // The skipped `kind` is missing from `Checked` itself and is told there. The missing `amount` of
  // `Price` depends on the row of its parent and is therefore listed apart, under the id of the
  // child.
  expect(analyses.get(CHECKED)?.unsentRequiredFields).toEqual(['kind'])
  expect([...unsent.whenParentRowSends]).toEqual([['md_Price', ['amount']]])
})

/**
 * A catalog with a nested model: `count` is required inside `Limit`, while `limit` itself is not
 * marked as required.
 */
const questFiles = smallCatalogFiles({
  'quest/models.json': {
    Namespace: storedModel({ name: 'string' }),
    QuestModel: storedModel({ name: 'string', opensAt: 'timestamp', limit: 'quest::Limit' }),
    Limit: storedModel({ count: storedProperty('int32', { required: true }), note: 'string' }),
  },
})
const questCatalog = catalogOfFiles((path) => questFiles[path])

/**
 * The explicit `undefined` removes the parent `Shop` that `gameWith` would otherwise set.
 * `opensAt` is a timestamp in the model but is bound to a string property below, so only the value
 * of a row can tell whether it fits.
 */
const quests = {
  model: 'quest/QuestModel',
  parent: undefined,
  bindings: { opensAt: 'Item.opensAt', 'limit.count': 'Item.price', 'limit.note': 'Item.code' },
}

// Each case names the rows added after the unsent ones and the warnings expected from trying them.
// The second row lacks `price`, which feeds the required `limit.count`, and holds `soon` where a
// time is needed, hence two warnings for `lance`.
test.each<[string, object, readonly object[]]>([
  ['fits', { lance: { code: 'lance', price: 5, opensAt: '2026-01-01T00:00:00Z' } }, []],
  [
    'lacks a value and spells no time',
    { lance: { code: 'lance', opensAt: 'soon' } },
    [
      { code: 'requiredValueNullInSampleRow', parameterName: 'limit.count', row: 'lance' },
      { code: 'timestampValueIncompatible', parameterName: 'opensAt', row: 'lance' },
    ],
  ],
  ['is not there', {}, [{ kind: 'domainInstanceUnavailable' }]],
])('the values of a resource are tried with the first row that is sent, which %s', (_, rows, expected) => {
  // Two rows of one key are not sent.
  const unsent = { axe: { code: 'bow' }, bow: { code: 'bow' } }
  // With `code` as key, `axe` and `bow` both claim `bow` and neither is sent. They stand before
  // `lance`, so simply taking the first row as written would try `axe` and fail the test.
  const game = gameWith(quests, {
    types: { Item: { key: ['code'], properties: { code: 'string', price: 'int32', opensAt: 'string' } } },
    rows: { Item: { ...unsent, ...rows } },
  })
  const analysis = packageMasterDataAnalysis({ catalog: questCatalog, ...game }).analyses.get(CHECKED)
  const warnings = analysis?.bindingTypes.modelBindings.warnings ?? []
  // Declared types are the same in all three cases, so warnings about them say nothing of the row
  // that was tried.
  const tried = warnings.filter(({ kind }) => kind !== 'typeCompatibilityWarning')
  // A warning may hold more fields than those listed, but number and order have to agree.
  expect(tried).toEqual(expected.map((warning) => expect.objectContaining(warning)))
})

test('a request whose values cannot be tried is told like a field', () => {
  // Empty `rows` replace the sword, so the request has no row to take its values from. The
  // expected code has no colon before it, which means the finding is not placed at the program.
  const { analysis } = analysisOf({ model: 'transaction/AcquireAction', program: acquire(purchase) }, { rows: {} })
  expect(findingsOf(analysis)).toEqual(['domainInstanceUnavailable'])
})

test('a resource that reads the rows of the one above never says that there are none', () => {
  // Has no mount of its own and binds `Item.code`, so its value can come only from the row that
  // `Checked` reads.
  const price = { model: 'shop/Price', parent: 'Checked.prices.0', bindings: { currency: 'Item.code' } }
  const { whole } = analysisOf(named({}), {}, { Price: price })
  const below = whole.analyses.get(MasterDataResourceId.trusted('md_Price'))
  expect(below && findingsOf(below)).not.toContain('domainInstanceUnavailable')
})

test('an edit of a row leaves the analysis of resources alone that another row stands for', () => {
  const project = largeProject({ packages: 4, types: 12, rows: 120 })
  const analysesOf = (revision: Project) =>
    [...revision].flatMap((pkg) => [
      ...packageMasterDataAnalysis({ catalog, pkg, project: revision }).analyses.values(),
    ])
  // Has to run before the edited project is analyzed, since these are the objects that a reused
  // analysis must be identical to.
  const before = analysesOf(project)
  const edited = analysesOf(withPriceInFirstRow(project, largeProjectType(2, 1), 7))
  // Compares identity, not content. Positions can be matched because the edit changes a price and
  // no resource. Exactly one analysis may differ: none would mean a stale result, more would mean
  // that needless work is done.
  expect(edited.filter((analysis, index) => analysis !== before[index])).toHaveLength(1)
})
