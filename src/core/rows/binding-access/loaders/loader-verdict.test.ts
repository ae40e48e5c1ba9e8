/*
 * Pins down the loader verdicts for user data, from the raw availability of catalog models up to
 * whole resources in a small project. The cases build a package around one resource named `Asked`,
 * look up its model in the real catalog and compare the verdict. Further tests feed hand-made
 * availabilities to the merging step and check which master is chosen for data that names none.
 * Expected values depend on the shipped catalog, so a catalog update can change them.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { ShortUserData } from '#fixtures/short-form/resources.ts'
import { type LoaderAvailability, type UserDataLoaderRole, userDataLoaderAvailability } from './loader-availability.ts'
import { userDataLoaderVerdict, verdictOfAvailability } from './loader-verdict.ts'
import { resolveAncestorMaster } from './projection-masters.ts'

test('57 of the 70 user data models of the shipped catalog can be loaded alone, and the others have no loader', () => {
  const models = [...catalog]
    .flatMap(({ models }) => models.toArray())
    .filter(({ dataKind }) => dataKind === 'userData')
  const outcomes = models.map((model) => {
    const availability = userDataLoaderAvailability(model, catalog, 'standalone')
    // A skip is counted under its reason, the other kinds under their own name, so `unresolved`
    // would show up as a separate entry.
    return availability.kind === 'skip' ? availability.skip.absence : availability.kind
  })
  // Grouping gives one array per outcome, and its length is the count.
  const counts = Array.from(
    Map.groupBy(outcomes, (outcome) => outcome),
    ([outcome, { length }]) => [outcome, length],
  )
  // Equality covers the whole object: 57 and 13 make up the 70 models, and a single `unresolved`
  // or `notRootModel` would add a key and fail the test.
  expect(Object.fromEntries(counts)).toEqual({ ready: 57, sdkLoaderMissing: 13 })
})

/**
 * The mounts of the masters decide the cases below. `Staminas` shares the type `Item` with the
 * data, `Parts` sits in its list, and `Elsewhere` is on `Shop`, which makes it cross-mounted for
 * data on `Item`.
 */
const bound = (userData: Readonly<Record<string, ShortUserData>>) =>
  requirePackage(
    buildProject({
      core: { types: { Base: {} } },
      game: {
        on: ['core'],
        types: { Item: { properties: { parts: { elements: { count: 'int32' } } } }, Shop: {} },
        masterData: {
          Namespace: { model: 'stamina/Namespace', mount: 'Item' },
          Staminas: { model: 'stamina/StaminaModel', mount: 'Item' },
          Parts: { model: 'stamina/StaminaModel', mount: 'Item/parts' },
          Elsewhere: { model: 'stamina/StaminaModel', mount: 'Shop' },
        },
        userData,
      },
    }),
    PackageId.trusted('game'),
  )

function userDataOf(userData: Readonly<Record<string, ShortUserData>>) {
  const game = bound(userData)
  // The builder puts `ud_` before the short name of user data, as it puts `md_` before that of
  // master data.
  const resource = game.pkg.userDataResources.get(UserDataResourceId.trusted('ud_Asked'))
  const model = resource && catalog.getModelFor(resource.location)
  // A misspelt model in a case stops here with an error instead of giving a misleading verdict.
  if (resource === undefined || model === undefined) throw new Error('The package lacks the resource')
  return { bound: game, resource, model, catalog }
}

const stamina = (more: Partial<ShortUserData>): ShortUserData => ({ model: 'stamina/Stamina', ...more })
/** The client has no class that loads it. */
const unloadable = (more: Partial<ShortUserData>): ShortUserData => ({ model: 'inventory/SimpleInventory', ...more })

const missing = { kind: 'loaderAbsent', absence: 'sdkLoaderMissing' }

// An empty `skips` is a real expectation, since `toMatchObject` compares the length of arrays. It
// separates `Item`, where the generated class has a standalone role that is skipped, from
// `core.Base`, where this package has no class to hold a role and only the model is judged.
test.each<[string, ShortUserData, object]>([
  ['with its master', stamina({ master: 'Staminas' }), { kind: 'loaded' }],
  ['with its master in a list', stamina({ master: 'Parts' }), { kind: 'loaded' }],
  ['beside a master of other rows', stamina({ master: 'Elsewhere', mount: 'Item' }), { kind: 'loaded' }],
  ['alone', stamina({ mount: 'Item' }), { kind: 'loaded' }],
  ['on a type of another package', stamina({ mount: 'core.Base' }), { kind: 'loaded' }],
  ['nowhere', stamina({}), { kind: 'loaded' }],
  [
    'alone without a loader',
    unloadable({ mount: 'Item' }),
    { ...missing, skips: [{ role: 'standalone', absence: 'sdkLoaderMissing' }] },
  ],
  ['on a type of another package without a loader', unloadable({ mount: 'core.Base' }), { ...missing, skips: [] }],
  [
    'with its master and without a class',
    unloadable({ master: 'Staminas' }),
    { kind: 'loaderAbsent', absence: 'sdkLoaderUnresolved', skips: [] },
  ],
  [
    'with a master that is gone',
    stamina({ master: 'Gone', mount: 'Item' }),
    { kind: 'masterMissing', masterResourceId: 'md_Gone' },
  ],
  ['in a list without a master', stamina({ mount: 'Item/parts' }), { kind: 'notCollected', master: { kind: 'none' } }],
  [
    'with a namespace as its master',
    stamina({ master: 'Namespace' }),
    { kind: 'notCollected', master: { kind: 'serviceRoot' } },
  ],
  ['below data that stands alone', stamina({ parent: 'Alone' }), { kind: 'notCollected', master: { kind: 'none' } }],
  [
    'below data that has a master',
    stamina({ parent: 'Linked' }),
    { kind: 'notCollected', master: { kind: 'inheritedOnType' } },
  ],
])('user data %s', (_, asked, verdict) => {
  // `Alone` and `Linked` are present in each case so that `parent` can name them. Data below them
  // takes over their mount but has no mount of its own, so it does not count as standalone.
  const userData = { Alone: stamina({ mount: 'Item' }), Linked: stamina({ master: 'Staminas' }), Asked: asked }
  expect(userDataLoaderVerdict(userDataOf(userData))).toMatchObject(verdict)
})

/**
 * Builds a skip directly, so that mixes of roles can be tested without a project that produces
 * them.
 */
const skip = (role: UserDataLoaderRole, absence: 'notRootModel' | 'sdkLoaderMissing'): LoaderAvailability => ({
  kind: 'skip',
  skip: { role, absence },
})
/**
 * Taken from the real catalog, so the cases below also rely on `stamina/Stamina` having a class
 * for the linked role.
 */
const ready = userDataLoaderAvailability(userDataOf({ Asked: stamina({}) }).model, catalog, 'linked')

test.each<[string, readonly LoaderAvailability[], object]>([
  [
    'a class without name outweighs one that is there',
    [ready, { kind: 'unresolved' }],
    { kind: 'loaderAbsent', absence: 'sdkLoaderUnresolved', skips: [] },
  ],
  ['one loader is enough', [skip('linked', 'notRootModel'), ready], { kind: 'loaded' }],
  [
    'the first reason counts',
    [skip('linked', 'notRootModel'), skip('standalone', 'sdkLoaderMissing')],
    { kind: 'loaderAbsent', absence: 'notRootModel', skips: [{ role: 'linked' }, { role: 'standalone' }] },
  ],
])('%s', (_, availabilities, verdict) => {
  // Order matters in the last case: with `notRootModel` first and `sdkLoaderMissing` second, the
  // first becomes the reason and both stay in `skips`.
  expect(verdictOfAvailability(availabilities)).toMatchObject(verdict)
})

test.each<[string, ShortUserData, object]>([
  ['the namespace of its service', stamina({ mount: 'Item' }), { master: { location: { modelName: 'Namespace' } } }],
  ['nothing without master data of the service', { model: 'quest/Progress', mount: 'Item' }, { kind: 'missing' }],
])('lists of user data that names no master data are projected on %s', (_, asked, expected) => {
  // Four masters belong to the stamina service, yet just one has the model `Namespace`, so the
  // choice is not ambiguous. The quest service has no master in this package, which leaves no
  // candidate.
  const { model, bound } = userDataOf({ Asked: asked })
  expect(resolveAncestorMaster(model, bound.pkg, catalog)).toMatchObject(expected)
})
