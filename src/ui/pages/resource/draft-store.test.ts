/*
 * Runs resource drafts against the real workspace, catalog and unsaved-changes stores, with small
 * projects built from short forms. A test opens a draft of the resource `Item`, edits it, and
 * often swaps the project in the tab to play the part of other people. It then compares three
 * views: what the project stores, what the draft shows on top of that, and which sources are
 * registered as unsaved. A property test near the end runs random sequences of such steps against
 * a simple model of the expected values.
 */
import fc from 'fast-check'
import { beforeEach, expect, test, vi } from 'vitest'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { EditedRows } from '#fixtures/grid-edits.ts'
import { openTabs } from '#fixtures/open-tabs.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { applyEntries, useUnsavedChangesStore } from '#ui/shell/navigation/unsaved-changes-store.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { activeTab, updateTab } from '#ui/shell/workspace/workspace-store.ts'
import { ResourceDraftStore } from './draft-store.ts'
import { MASTER_DATA_DRAFTS } from './use-master-data-draft.ts'

const packageId = PackageId.trusted('game')
const itemId = MasterDataResourceId.trusted('md_Item')

/**
 * `Shop` is there in every project, as items need a parent. Entries given here are spread after it
 * and come on top.
 */
const game = (masterData: Readonly<Record<string, ShortMasterData>>) => ({
  game: { masterData: { Shop: { model: 'shop/Namespace' }, ...masterData } },
})
/**
 * Values are written in short form, a kind and then the value, so `static sword` binds the fixed
 * text `sword`. A `name` in the bindings replaces the default one.
 */
const item = (bindings: Readonly<Record<string, string>>, parent = 'Shop'): ShortMasterData => ({
  model: 'shop/ItemModel',
  parent,
  bindings: { name: 'static sword', ...bindings },
})

/**
 * Reads the tab anew at each call, so it gives the project as the latest `updateTab` or applied
 * draft left it. Don't keep its result across such a change.
 */
const presentBound = () => {
  const project = activeTab()?._project
  if (!project) throw new Error('the tab has a project')
  return requirePackage(project, packageId)
}

const presentPackage = () => presentBound().pkg

/** What others have written into the folder. */
const takeIn = (masterData: Readonly<Record<string, ShortMasterData>>) =>
  updateTab('duel', () => ({ _project: buildProject(game(masterData)) }))

/**
 * Gives a plain object to compare with. A binding that has no fixed value shows up as false, and a
 * missing resource stays undefined.
 */
const valuesOf = (resource: MasterDataResource | undefined) =>
  resource &&
  Object.fromEntries(
    resource.declaredBindings.toArray().map((binding) => [binding.parameterName, 'value' in binding && binding.value]),
  )

/**
 * Makes an edit for `store.edit` that sets one parameter to a fixed value. An older binding of the
 * same name is dropped first, so the parameter is never bound twice. The result is a new object
 * even when the value is the same, so the draft store can't skip it by identity.
 */
const withValue =
  (name: string, value: string | number) =>
  (resource: MasterDataResource): MasterDataResource => {
    const parameterName = BindingParameterPath.trusted(name)
    const others = resource.declaredBindings.toArray().filter((binding) => binding.parameterName !== name)
    const fixed: RuntimeValueBinding = { kind: 'static', parameterName, value }
    return { ...resource, declaredBindings: ValueBindingCollection.of([...others, fixed]) }
  }

/**
 * The package given here is the first one the store remembers, so whatever a test wants brought
 * back after a deletion must be in the project before this call.
 */
function openDraft() {
  const place = { tabId: 'duel', packageId, resourceId: itemId }
  const store = new ResourceDraftStore(place, MASTER_DATA_DRAFTS, presentPackage())
  store.label = 'sword'
  return store
}

/**
 * What the project holds, without the draft; `shownIn` below gives the same resource with the
 * draft on top.
 */
const stored = () => valuesOf(presentPackage().masterDataResources.get(itemId))
const shownIn = (store: ReturnType<typeof openDraft>) => store.shownIn(presentBound(), store.state.getState())
const sources = () => useUnsavedChangesStore.getState().registeredSources

const t = await strictTranslator('en')
const words = errorWordingIn({ translations: t })
/**
 * Reasons are functions that are worded only when shown. Undefined passes through, so a test can
 * tell a successful apply from a list of reasons.
 */
const texts = (reasons: readonly LateText[] | undefined) => reasons?.map((reason) => reason(t, words))

// The stores are shared by the whole module, so a draft that one test leaves unapplied would still
// be registered in the next. The item starts as `single` with the metadata `old`.
beforeEach(() => {
  initializeCatalogStore(smallCatalog)
  useUnsavedChangesStore.setState({ registeredSources: [] })
  openTabs({ duel: game({ Item: item({ kind: 'static single', metadata: 'static old' }) }) })
})

test('a draft is unsaved work from its first change until it is applied or taken back', () => {
  const store = openDraft()
  store.edit(withValue('metadata', 'new'))
  expect(sources().map(({ label }) => label)).toEqual(['sword'])
  // `old` is what the project stores, so nothing differs any more: the draft is dropped, and its
  // source is unregistered with it.
  store.edit(withValue('metadata', 'old'))
  expect([sources(), store.state.getState().draft]).toEqual([[], undefined])

  store.edit(withValue('metadata', 'new'))
  // Editing leaves the project alone; only applying the registered source writes the value.
  expect(stored()).toMatchObject({ metadata: 'old' })
  expect(applyEntries(sources())).toEqual([])
  // One applied draft raises the version of the tab by one.
  expect([stored()?.metadata, sources(), activeTab()?.dirtyVersion]).toEqual(['new', [], 1])
})

test('a refused draft stays as it is, and says why', () => {
  const store = openDraft()
  store.edit(withValue('kind', 'bundle'))
  // A text where a whole number belongs. The draft takes it without complaint, and the refusal
  // comes only on applying.
  store.edit(withValue('bundleSize', 'five'))
  const held = applyEntries(sources())
  const reason = ['bundleSize: The value is not a whole number']
  expect(held).toMatchObject([{ label: 'sword' }])
  expect(texts(held[0]?.reasons)).toEqual(reason)
  // The source judges the draft again when asked, so it gives the same reason without trying to
  // apply.
  expect(texts(sources()[0]?.refusal?.())).toEqual(reason)
  // Set after the source was registered, and still called: the source looks up `showRefusal` at
  // the moment of the call.
  store.showRefusal = vi.fn()
  held[0]?.show?.()
  expect(store.showRefusal).toHaveBeenCalledOnce()
  // A refusal changes neither side: the project keeps `single`, the draft keeps `five`.
  expect([stored()?.kind, valuesOf(shownIn(store)?.resource)?.bundleSize]).toEqual(['single', 'five'])
})

test('changes of others show below a draft, and are there after it is applied', () => {
  const store = openDraft()
  store.edit(withValue('kind', 'bundle'))
  // Others change the metadata and add a child, while the draft has changed only the kind. The two
  // don't meet, so nothing is contested.
  takeIn({ Item: item({ kind: 'static single', metadata: 'static theirs' }), Offer: item({}, 'Item.offers.0') })
  expect(shownIn(store)).toMatchObject({ changed: ['model.kind'], contested: [] })
  store.edit(withValue('bundleSize', 5))
  expect(store.apply()).toBeUndefined()
  // Kind and bundle size come from the draft, the metadata from the others. Had the whole edited
  // resource been written, `old` would have come back.
  expect(stored()).toEqual({ name: 'sword', kind: 'bundle', bundleSize: 5, metadata: 'theirs' })
  expect(presentPackage().masterDataResources.size).toBe(3)
})

test('a field that others have changed as well is told, and either value can be taken', () => {
  const store = openDraft()
  store.edit(withValue('metadata', 'mine'))
  takeIn({ Item: item({ kind: 'static single', metadata: 'static theirs' }) })
  // An edit of another field writes the draft anew on top of the present state. The contest over
  // the metadata has to survive that.
  store.edit(withValue('kind', 'bundle'))
  expect(shownIn(store)).toMatchObject({ contested: ['model.metadata'] })
  expect(valuesOf(shownIn(store)?.resource)?.metadata).toBe('mine')
  // Gives up the own value for this field only; the change of the kind stays in the draft.
  store.takeStored(['model.metadata'])
  expect(shownIn(store)).toMatchObject({ changed: ['model.kind'], contested: [] })
})

test('what a child has taken over leaves the draft, which names the child as long as it is open', () => {
  const store = openDraft()
  store.edit(withValue('offers[0].name', 'daily'))
  // The draft holds the first offer inside the item, and now a child stands at that very place.
  takeIn({ Item: item({ kind: 'static single' }), Offer: item({}, 'Item.offers.0') })
  const takenOver = [{ field: 'model.offers', childId: 'md_Offer' }]
  expect(shownIn(store)).toMatchObject({ changed: [], takenOver })
  // This edit writes a draft that no longer has the offers, so the take-over can't be found by
  // comparing again. It is still told because the store keeps it in its state beside the draft.
  store.edit(withValue('metadata', 'mine'))
  expect(shownIn(store)).toMatchObject({ changed: ['model.metadata'], takenOver })
  expect(store.apply()).toBeUndefined()
  // The name `daily` is not written, as the offers had left the draft.
  expect(stored()).toEqual({ name: 'sword', kind: 'single', metadata: 'mine' })
})

test('what a draft reads of the rows above follows when others choose another type there', () => {
  const shopOf = (type: string, bindings: Readonly<Record<string, string>>) =>
    buildProject({
      game: {
        types: { Good: { properties: { note: 'string' } }, Ware: { properties: { note: 'string' } } },
        masterData: { Shop: { model: 'shop/Namespace', mount: type }, Item: item(bindings) },
      },
    })
  // The edited item comes from a second project in which the metadata already refers to
  // `Good.note`, so the draft gets a fully resolved reference.
  const edited = requirePackage(shopOf('Good', { metadata: 'Good.note' }), packageId).pkg.masterDataResources.get(
    itemId,
  )
  updateTab('duel', () => ({ _project: shopOf('Good', {}) }))
  const store = openDraft()
  store.edit((shown) => edited ?? shown)
  // Both types have a `note`, so the reference still has a target after the change from `Good` to
  // `Ware`.
  updateTab('duel', () => ({ _project: shopOf('Ware', {}) }))
  expect(store.apply()).toBeUndefined()
  // The name is bound first and the metadata second, hence the skipped entry.
  const [, metadata] = presentPackage().masterDataResources.get(itemId)?.declaredBindings ?? []
  expect(metadata).toMatchObject({ source: { terminal: { mountPath: { typeId: 'dt_Ware' } } } })
})

test('a resource that others delete can be created again with its draft and what stood below it', () => {
  const both = { Item: item({}), Offer: { model: 'shop/OfferModel', parent: 'Item.offers.0' } }
  // Must come before `openDraft`, which remembers this package: the offer is later brought back
  // from there.
  takeIn(both)
  const store = openDraft()
  store.edit(withValue('metadata', 'mine'))
  takeIn({})
  // There is still something to show, since the store falls back on the last package that had the
  // item. Only `stored` is absent.
  expect(shownIn(store)?.stored).toBeUndefined()
  // Applying does not bring a deleted resource back by itself; that takes the separate call below.
  expect(texts(store.apply())).toEqual(['sword was deleted.'])
  expect(store.createAgain()).toBeUndefined()
  expect(stored()).toEqual({ name: 'sword', metadata: 'mine' })
  // The shop, the item with its draft, and the offer below it.
  expect(presentPackage().masterDataResources.size).toBe(3)
})

/**
 * The first value of each field is the one the project starts with. The lists are short so that
 * both sides often enter the same value, which is a case of its own.
 */
const FIELDS = { name: ['sword', 'axe', 'bow'], kind: ['single', 'bundle'], metadata: ['old', 'new', 'last'] }

type Step = { readonly field: keyof typeof FIELDS; readonly value: string } & {
  readonly does: 'edit' | 'othersEdit' | 'takeStored' | 'apply'
}

/**
 * The field is drawn first, so that the value comes from its own list. Both kinds of edit are
 * listed twice to come up more often than taking the stored value or applying.
 */
const step: fc.Arbitrary<Step> = fc.constantFrom<Step['field']>('name', 'kind', 'metadata').chain((field) =>
  fc.record({
    does: fc.constantFrom<Step['does']>('edit', 'edit', 'othersEdit', 'othersEdit', 'takeStored', 'apply'),
    field: fc.constant(field),
    value: fc.constantFrom(...FIELDS[field]),
  }),
)

test('whatever others change meanwhile, each field shows the last value of its author', () => {
  fc.assert(
    fc.property(fc.array(step, { maxLength: 12 }), (steps) => {
      // The model of the test: `theirs` is what the project should store, `mine` the draft's own
      // values that differ from it.
      const theirs: Record<string, string> = { name: 'sword', kind: 'single', metadata: 'old' }
      const takeInTheirs = () =>
        takeIn({
          Item: item(Object.fromEntries(Object.entries(theirs).map(([name, value]) => [name, `static ${value}`]))),
        })
      // Needed in each run, as `beforeEach` runs once for the whole test and the runs share one
      // tab.
      takeInTheirs()
      const store = openDraft()
      const mine = new Map<string, string>()
      for (const { does, field, value } of steps) {
        if (does === 'edit') {
          store.edit(withValue(field, value))
          mine.set(field, value)
        } else if (does === 'takeStored') {
          store.takeStored([`model.${field}`])
          mine.delete(field)
        } else if (does === 'apply') {
          expect(store.apply()).toBeUndefined()
          // Applied values become stored ones. The loop below then finds them equal and clears
          // them from `mine`.
          Object.assign(theirs, Object.fromEntries(mine))
        } else {
          theirs[field] = value
          takeInTheirs()
          // Makes the draft forget a value that others have entered too. Say mine is `new`, and
          // others enter `new` and then `last`: the field must now show `last`, but a draft that
          // had not seen the step between would still put `new` on top.
          store.see(presentBound())
        }
        // Who has entered the same value has no change of their own any more.
        for (const [name, own] of mine) if (own === theirs[name]) mine.delete(name)
        // Own values win over stored ones, field by field, and this must hold after every single
        // step.
        expect(valuesOf(shownIn(store)?.resource)).toEqual({ ...theirs, ...Object.fromEntries(mine) })
      }
    }),
  )
})

test('a draft ends when others leave nothing of it', () => {
  const store = openDraft()
  store.edit(withValue('metadata', 'mine'))
  takeIn({ Item: item({ kind: 'static single', metadata: 'static mine' }) })
  // Showing a draft only computes; it is `see` that writes the outcome back and so ends a draft
  // with nothing left in it.
  store.see(presentBound())
  expect([sources(), store.state.getState().draft]).toEqual([[], undefined])
})

test('a draft goes along when its package gets another id', () => {
  const store = openDraft()
  store.edit(withValue('metadata', 'mine'))
  const newId = PackageId.trusted('duel')
  const { game: held } = game({ Item: item({ kind: 'static single' }) })
  // The new ID and the record of the change arrive together. `close` reads that record to learn
  // where the draft has to go, so this must come before it.
  updateTab('duel', () => ({
    _project: buildProject({ duel: held }),
    packageIdChanges: [{ oldId: packageId, newId }],
  }))
  store.close()
  const project = activeTab()?._project
  const bound = project && requirePackage(project, newId)
  if (!bound) throw new Error('the package has a new id')
  // A second store for the same resource under the new ID. Both get the same rules object, which
  // holds the moved draft in between.
  const next = new ResourceDraftStore(
    { tabId: 'duel', packageId: newId, resourceId: itemId },
    MASTER_DATA_DRAFTS,
    bound.pkg,
  )
  // Picks up the moved draft, because tab, package and resource all match its new place.
  next.open()
  expect(valuesOf(next.shownIn(bound, next.state.getState())?.resource)?.metadata).toBe('mine')
  expect([next.apply(), sources()]).toEqual([undefined, []])
})

test('values that a choice hides stay in the draft, and are left out when it is applied', () => {
  takeIn({ Item: item({ kind: 'static bundle', bundleSize: 'static 5' }) })
  const store = openDraft()
  store.edit(withValue('kind', 'single'))
  // The size stays visible in the draft, so going back to `bundle` would not lose it.
  expect(valuesOf(shownIn(store)?.resource)).toMatchObject({ bundleSize: 5 })
  store.apply()
  // The hidden size is stripped on applying, although the project had stored it before.
  expect(stored()).toEqual({ name: 'sword', kind: 'single' })
})

test('a draft follows rows that it names, also those that nothing stored names', () => {
  const kind = { type: { kind: 'ref', targetTypeId: 'dt_Kind' } }
  // An item whose consume action names one row of `Kind`.
  const priced = (row: string) => ({
    ...item({}),
    groups: { consumeActions: { transform: 'pay', arguments: { kind: `static ${row}` } } },
  })
  const project = buildProject({
    game: {
      types: { Kind: {} },
      rows: { Kind: { gold: {}, iron: {} } },
      transforms: { pay: { category: 'consume', parameters: { kind } } },
      masterData: { Shop: { model: 'shop/Namespace' }, Item: priced('iron'), Other: priced('gold') },
    },
  })
  updateTab('duel', () => ({ _project: project }))
  const store = openDraft()
  const other = presentPackage().masterDataResources.get(MasterDataResourceId.trusted('md_Other'))
  // The draft now names `gold`, while the stored item still names `iron`. The rename below must
  // therefore be followed through what the draft itself names.
  store.edit((shown) => ({ ...shown, actionPropertyBindings: other?.actionPropertyBindings ?? [] }))
  const rows = new EditedRows('game.Kind', 'game')
  const renamed = rows.apply(project, { type: 'PASTE_CELLS', renames: [rows.rename('gold', 'coin')], changes: [] })
  updateTab('duel', () => ({ _project: renamed.project }))
  expect(shownIn(store)).toMatchObject({ changed: ['model.consumeActions'], contested: [] })
  expect(texts(store.apply())).toBeUndefined()
  // The row is named deep inside the action bindings, so the test searches the written-out
  // resource for it.
  expect(JSON.stringify(presentPackage().masterDataResources.get(itemId))).toContain('"value":"coin"')
})
