/*
 * Checks which generated classes are refused because user data in them has no loader class, and
 * which user data is still read as a result. One project serves all tests: `game` builds on `core`
 * and overlays its type `Base`, so both packages feed the class of that type. The last test checks
 * that the cached answers survive an edit of rows.
 */
import { expect, test } from 'vitest'
import { AuthoredInstanceCollection } from '#core/model/instances/instance-collections.ts'
import { type ProjectPackage, requirePackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { readUserDataResourceIds, refusedUserDataBinders } from './refused-binders.ts'

const stamina = { model: 'stamina/Stamina', master: 'Staminas' }
/** Data with a master whose model the client cannot load. */
const unloadable = { model: 'inventory/SimpleInventory', master: 'Staminas' }

const parts = { elements: { count: 'int32' } }

const bound = requirePackage(
  buildProject({
    core: {
      types: { Base: { properties: { parts } } },
      masterData: { Staminas: { model: 'stamina/StaminaModel', mount: 'Base' } },
      userData: { CoreInventory: unloadable, InList: { ...unloadable, mount: 'Base/parts' } },
    },
    game: {
      on: ['core'],
      types: { Item: { properties: { parts } }, Shop: {} },
      overlays: { Base: { of: 'core.Base' } },
      rows: { Item: { sword: {} } },
      masterData: { Staminas: { model: 'stamina/StaminaModel', mount: 'Item' } },
      userData: {
        Inventory: unloadable,
        Stamina: stamina,
        OnShop: { model: 'stamina/Stamina', mount: 'Shop' },
        OnBase: { model: 'stamina/Stamina', mount: 'Base' },
        InBaseList: { ...stamina, mount: 'Base/parts' },
        InItemList: { ...stamina, mount: 'Item/parts' },
        OnOther: { model: 'stamina/Stamina', mount: 'core.Base' },
        Unmounted: { model: 'stamina/Stamina' },
      },
    },
  }),
  PackageId.trusted('game'),
)

/**
 * Passes the package's own collection, which is part of the cache key; a fresh copy would miss the
 * cache.
 */
const refusedOf = (asked: ProjectPackage) =>
  refusedUserDataBinders({ bound: asked, catalog, resources: asked.pkg.userDataResources })

test('user data without a class refuses the generated class of its type, in all packages that share it', () => {
  const refusers = Array.from(refusedOf(bound).values(), (list) =>
    list.map(({ pkg, resource }) => `${pkg.id} ${resource.id}`),
  )
  // The lists belong to `Item`, `Base` and the list in `Base`. Data in `game` brings up the last
  // two, but the refusers are in `core`.
  expect(refusers).toEqual([['game ud_Inventory'], ['core ud_CoreInventory'], ['core ud_InList']])
})

test('what a refused class would load is not read', () => {
  // `ud_Stamina` has a loader but shares the class of `Item` with `ud_Inventory`, so it drops out.
  // The list in `Item` is a class of its own and stays. `ud_OnOther` and `ud_Unmounted` have no
  // class in this package.
  expect([...readUserDataResourceIds(bound, catalog)]).toEqual(['ud_OnShop', 'ud_InItemList'])
})

test('an edit of rows leaves the answers alone', () => {
  const edited = requirePackageRevision(
    bound.project,
    bound.pkg.withFields({ authoredInstances: AuthoredInstanceCollection.empty() }),
  )
  // Proves that the edit made a new package, without which the identity checks below would show
  // nothing.
  expect(edited.pkg).not.toBe(bound.pkg)
  // Identity, not equality, shows that the cache answered: its keys are the project structure, the
  // catalog and the resources, none of which a change of rows replaces.
  expect(refusedOf(edited)).toBe(refusedOf(bound))
  expect(readUserDataResourceIds(edited, catalog)).toBe(readUserDataResourceIds(bound, catalog))
})
