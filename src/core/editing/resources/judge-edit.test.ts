/*
 * Checks which mistakes stop a save of a master data resource and which are let through. Short
 * builders make stored resources in one small shop project, and reasonsOf reduces a judgement to
 * codes that a table of cases can state. Generated resources full of mistakes then check two
 * general rules: harmless edits are admitted, and whatever is refused also shows up in the full
 * analysis of the edited resource.
 */
import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import { analyzeMasterDataResourceCandidate } from '#core/deploy/rows/package-analysis.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { masterDataResourceBindingProblems } from '#core/validation/resources/resource-problems.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { judgeMasterDataEdit } from './judge-edit.ts'

/**
 * Shop is the parent of the items under test, Sold the resource that their mounts name, and gift
 * has the single parameter count, so that any other argument is one too many.
 */
const game = buildProject({
  game: {
    types: { Item: { properties: { title: 'string', level: 'int32' } } },
    transforms: {
      gift: {
        parameters: { count: 'int32' },
        outputs: [{ action: 'KvxShop:AcquirePurchaseByUserId', request: { count: 'count' } }],
      },
    },
    masterData: {
      Shop: { model: 'shop/Namespace' },
      Sold: { model: 'shop/ItemModel', bindings: { name: 'static a' } },
    },
  },
})
const scope = { catalog, project: game, pkg: requirePackage(game, PackageId.trusted('game')).pkg }

/**
 * Loose on purpose of the tests: wrong names and value types must be expressible here.
 */
type Stored = Readonly<Record<string, unknown>>

const fixed = (parameterName: string, value: unknown): Stored => ({ kind: 'static', parameterName, value })
const skip = (parameterName: string): Stored => ({ kind: 'skip', parameterName })
/**
 * Each pair is an argument with a fixed value: call(['count', 1]) passes 1 as count, and call()
 * passes nothing.
 */
const call = (...args: readonly (readonly [string, unknown])[]): Stored => ({
  target: { kind: 'selected', transformPackageId: 'game', transformId: 'at_gift' },
  arguments: args.map(([parameterName, value]) => ({ parameterName, source: { kind: 'static', value } })),
})
const calls = (...entries: readonly Stored[]): Stored => ({
  propertyName: 'acquireActions',
  program: { kind: 'transformEntries', entries },
})
/**
 * A direct action with its request, in contrast to calls, which goes through transforms. Both fill
 * acquireActions.
 */
const buy = (...requestBindings: readonly Stored[]): Stored => ({
  propertyName: 'acquireActions',
  program: { kind: 'concrete', actionName: 'KvxShop:AcquirePurchaseByUserId', requestBindings },
})

/**
 * The key of an item. Cases that are about something else include it, so that a missing key does
 * not add a finding.
 */
const NAMED = fixed('name', 'sword')

type Parts = {
  readonly bindings?: readonly Stored[]
  readonly groups?: readonly Stored[]
  readonly mounts?: readonly Stored[]
  readonly model?: string
}

/**
 * Goes through restore as stored data does, and unwrap makes a test fail at once if the shape
 * itself is not accepted. Mistakes in the content get past it and are left to the judgement.
 */
const itemOf = ({ bindings = [], groups = [], mounts = [], model = 'ItemModel' }: Parts): MasterDataResource =>
  Result.unwrap(
    MasterDataResource.restore({
      id: 'md_Item',
      location: { service: 'shop', modelName: model },
      parent: { kind: 'direct', parentId: 'md_Shop' },
      ownMountPath: { kind: 'local', typeId: 'dt_Item' },
      declaredBindings: bindings,
      actionPropertyBindings: groups,
      ...(mounts.length === 0 ? {} : { resourceLinks: { zuqMounts: mounts } }),
    }),
  )

/**
 * Gives the kind of the outcome, such as admitted, or for a binding failure one code for each
 * error, in order. Without a before the resource is judged as a new one.
 */
const reasonsOf = (before: Parts | undefined, after: Parts): readonly string[] | string => {
  const outcome = judgeMasterDataEdit({ ...scope, stored: before && itemOf(before), edited: itemOf(after) })
  if (outcome.kind !== 'bindingFailure') return outcome.kind
  return outcome.errors.map((fault) => {
    if (fault.kind === 'resourceStructure') return fault.error.code
    if (fault.kind === 'zuqMountInvalid') return fault.fault.code
    if (fault.kind === 'mountRefused') return fault.refusal.code
    // The code transformInvalid covers several errors, so the kind of the inner one is told
    // instead.
    return fault.issue.code === 'transformInvalid' ? fault.issue.transformError.kind : fault.issue.code
  })
}

/**
 * The kind bundle is what brings bundleSize into use, so a size like 'five' is a type mismatch
 * here and goes unnoticed under the kind single.
 */
const bundle = (size: unknown) => [NAMED, fixed('kind', 'bundle'), fixed('bundleSize', size)]
/**
 * The transform has no parameter gone, so this call has one argument too many while its count is
 * right.
 */
const useless = call(['count', 1], ['gone', 1])
/**
 * Each name becomes a key mapping from itemName. Without names the mount has no mappings.
 */
const mount = (parameterName: string, ...names: readonly string[]): Stored => ({
  parameterName,
  mountedResourceId: 'md_Sold',
  keyMappings: names.map((zuqKeyName) => ({ zuqKeyName, sourceKeyName: 'itemName' })),
})

// The name of each case completes this sentence; those that start with "no" or "nothing" expect
// the edit to be admitted.
describe('a save refuses what an edit adds', () => {
  // Each row holds the stored parts, the edited ones and the outcome. Findings are weighed against
  // those of the stored resource: 'five' kept as bundleSize is admitted, but 'six' in its place is
  // refused although the code is the same. Number counts as well: going from two bindings of name
  // to three gives one duplicateBinding, not two.
  test.each<[string, Parts | undefined, Parts, readonly string[] | 'admitted' | 'schemaFailure']>([
    [
      'nothing, when a mistake is kept',
      { bindings: bundle('five') },
      { bindings: [...bundle('five'), skip('metadata')] },
      'admitted',
    ],
    ['the same mistake in a new resource', undefined, { bindings: bundle('five') }, ['valueTypeMismatch']],
    ['another wrong value', { bindings: bundle('five') }, { bindings: bundle('six') }, ['valueTypeMismatch']],
    [
      'a mistake that a choice brings back',
      { bindings: [NAMED, fixed('kind', 'single'), fixed('bundleSize', 'five')] },
      { bindings: bundle('five') },
      ['valueTypeMismatch'],
    ],
    ['a key that is taken away', { bindings: [NAMED] }, { bindings: [skip('name')] }, ['keyBindingMissing']],
    ['no missing key that was missing', { bindings: [skip('name')] }, { bindings: [] }, 'admitted'],
    [
      'a third copy of a field, and no second one that stays',
      { bindings: [NAMED, NAMED] },
      { bindings: [NAMED, NAMED, NAMED] },
      ['duplicateBinding'],
    ],
    [
      'no mistake that stood behind another one',
      { bindings: [NAMED, fixed('kind', 5), fixed('kind', 'single')] },
      { bindings: [NAMED, fixed('kind', 5)] },
      'admitted',
    ],
    [
      'a second copy of a call with an argument that its transform lacks',
      { bindings: [NAMED], groups: [calls(useless)] },
      { bindings: [NAMED], groups: [calls(useless, useless)] },
      ['argumentWithoutParameter'],
    ],
    [
      'no call that only moved',
      { bindings: [NAMED], groups: [calls(useless, call(['count', 1]))] },
      { bindings: [NAMED], groups: [calls(call(['count', 2]), useless)] },
      'admitted',
    ],
    ['no call that is half filled', undefined, { bindings: [NAMED], groups: [calls(call())] }, 'admitted'],
    [
      'no formula that is still being written, which only the deployment refuses',
      undefined,
      { bindings: [NAMED, { kind: 'expression', parameterName: 'metadata', expression: '1 +', inlineElements: [] }] },
      'admitted',
    ],
    [
      'a wrong value in a request',
      { bindings: [NAMED], groups: [buy(fixed('count', 'many'))] },
      { bindings: [NAMED], groups: [buy(fixed('count', 'few'))] },
      ['valueTypeMismatch'],
    ],
    [
      'no wrong value in a request that stood behind a right one',
      { bindings: [NAMED], groups: [buy(fixed('count', 'many'), fixed('count', 1))] },
      { bindings: [NAMED], groups: [buy(fixed('count', 'many'))] },
      'admitted',
    ],
    [
      'another key that a resource name lacks',
      { bindings: [NAMED], mounts: [mount('replacedItemId', 'id')] },
      { bindings: [NAMED], mounts: [mount('replacedItemId', 'code')] },
      ['unknownZuqKeyName'],
    ],
    [
      'a mount on a field that names nothing',
      { bindings: [NAMED], mounts: [mount('metadata')] },
      { bindings: [NAMED], mounts: [mount('kind')] },
      ['parameterWithoutZuqFormat'],
    ],
    [
      'no mount that is not chosen yet',
      undefined,
      { bindings: [NAMED], mounts: [{ parameterName: '', keyMappings: [] }] },
      'admitted',
    ],
    [
      'a change of a resource whose model is gone',
      { model: 'GoneModel', bindings: [NAMED] },
      { model: 'GoneModel', bindings: [fixed('name', 'axe')] },
      'schemaFailure',
    ],
    [
      'nothing that is taken away from such a resource',
      { model: 'GoneModel', bindings: [NAMED, fixed('kind', 'single')] },
      { model: 'GoneModel', bindings: [NAMED] },
      'admitted',
    ],
    [
      'no other change of such a resource',
      { model: 'GoneModel', bindings: [NAMED] },
      { model: 'GoneModel', bindings: [NAMED], groups: [calls()] },
      'admitted',
    ],
  ])('%s', (_, before, after, expected) => {
    // A plain string stands for the kind of outcome, a list for the exact codes, and toEqual
    // covers both.
    expect(reasonsOf(before, after)).toEqual(expected)
  })

  test('a new resource of a model that its service does not offer', () => {
    // The parent is replaced after the restore, as itemOf puts its items below the shop.
    const root = { ...itemOf({ model: 'Price' }), parent: { kind: 'root' } as const }
    // There is no stored resource, so nothing excuses the model.
    expect(judgeMasterDataEdit({ ...scope, edited: root })).toMatchObject({
      kind: 'schemaFailure',
      cause: { field: 'location.modelName', code: 'masterDataResource.modelNotMasterData' },
    })
  })
})

/**
 * Right and wrong values of the same fields are mixed, so that a draw can hold duplicates, a wrong
 * value behind a right one, names that differ only in case, and a bundleSize that the kind puts in
 * or out of use.
 */
const FAULTY_BINDINGS = [
  ...['sword', 5].map((value) => fixed('name', value)),
  ...['Name', 'gone', 'prices', 'replacedItemId.{id}', 'replacedItemId.{itemName}', 'kind.a'].map((name) =>
    fixed(name, 'a'),
  ),
  ...['single', 'bundle', 'none'].map((value) => fixed('kind', value)),
  ...['five', 5].map((value) => fixed('bundleSize', value)),
  skip('kind'),
  skip('name'),
]
/**
 * One argument too many, none at all, a wrong type, and the same argument twice.
 */
const FAULTY_CALLS = [useless, call(), call(['count', 'many']), call(['count', 1], ['count', 2])]
const FAULTY_REQUEST = [fixed('count', 'many'), fixed('count', 1), fixed('Count', 1), fixed('gone', 1)]

/**
 * Both forms fill the same property, so a resource with several groups also has repeated ones.
 */
const group = fc.oneof(
  fc.array(fc.constantFrom(...FAULTY_CALLS), { maxLength: 3 }).map((entries) => calls(...entries)),
  fc.array(fc.constantFrom(...FAULTY_REQUEST), { maxLength: 3 }).map((bindings) => buy(...bindings)),
)
const faultyItem: fc.Arbitrary<Required<Pick<Parts, 'bindings' | 'groups'>>> = fc.record({
  bindings: fc.array(fc.constantFrom(...FAULTY_BINDINGS), { maxLength: 6 }),
  groups: fc.array(group, { maxLength: 3 }),
})

// A finding must be recognised again when its place in a list changes, or when others around it
// are gone. These edits would be refused if findings were told apart by their index.
test('edits that change nothing, reorder, or only remove actions are never refused', () => {
  fc.assert(
    fc.property(faultyItem, fc.integer({ min: 0, max: 5 }), (item, at) => {
      const { bindings, groups } = item
      // Both sides are restored separately, so this holds by content and not because the two are
      // one object.
      expect(reasonsOf(item, { ...item })).toBe('admitted')
      // Of two bindings of one field the last one counts, so that their order is more than that.
      const names = new Set(bindings.map(({ parameterName }) => String(parameterName).toLowerCase()))
      // Names are compared in lower case: name and Name count as one field here, and a draw with
      // both skips the reversal.
      if (names.size === bindings.length) {
        expect(reasonsOf(item, { bindings: bindings.toReversed(), groups })).toBe('admitted')
      }
      // Rotates the groups: with at 1, the groups a, b, c become b, c, a. An at beyond the end
      // leaves the order as it is.
      const moved = [...groups.slice(at), ...groups.slice(0, at)]
      expect(reasonsOf(item, { bindings, groups: moved })).toBe('admitted')
      // Takes out one group, or none if at lies beyond the last one.
      expect(reasonsOf(item, { bindings, groups: groups.filter((_, index) => index !== at) })).toBe('admitted')
    }),
  )
})

test('what is refused stands among the findings of the edited resource', () => {
  fc.assert(
    fc.property(faultyItem, faultyItem, (before, after) => {
      // Admitted pairs say nothing here: a mistake that was kept is still found by the analysis,
      // so the rule holds in one direction only.
      if (reasonsOf(before, after) === 'admitted') return
      // Looks at the edited resource alone, without the stored one, and so reports old and new
      // mistakes alike.
      const analysis = analyzeMasterDataResourceCandidate({ ...scope, resource: itemOf(after) })
      const kinds = masterDataResourceBindingProblems(analysis).map(({ kind }) => kind)
      // One finding of either kind is enough; the single codes are not matched with each other.
      expect(kinds.includes('bindingError') || kinds.includes('resourceStructure')).toBe(true)
    }),
  )
})
