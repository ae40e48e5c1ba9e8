/*
 * Checks how edits of table rows are taken back and made again through the store of the active
 * tab. The helpers send edits, undos and redos under the same pair of package and type, which is
 * the key of a history, so two tables of one package do not disturb each other. Results are read
 * from the stored rows, the edit journal and `dirtyVersion`. Order matters throughout, because an
 * undo or redo that changes something is itself an edit with a version of its own.
 */
import { beforeEach, expect, test } from 'vitest'
import { GridInstanceId } from '#core/editing/grid/grid-payload.ts'
import { changePackageId } from '#core/editing/packages/package-commands.ts'
import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { RowKey } from '#core/rows/identity/row-key.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { areHeld } from '#fixtures/collect-garbage.ts'
import { EditedRows, storedRows } from '#fixtures/grid-edits.ts'
import { openTabs } from '#fixtures/open-tabs.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { reportCommand } from '#ui/shell/hooks/use-package-command.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { executeProjectCommand } from './package-commands.ts'
import { executeRowCommand, restoreLastRows } from './row-commands.ts'
import { activeTab } from './workspace-store.ts'

const game = PackageId.trusted('game')
const quests = new EditedRows('game.Quest', 'game')
const items = new EditedRows('game.Item', 'game')

/**
 * Looked up at each call, because a project kept from before an edit would still show the old
 * rows.
 */
const projectNow = () => activeTab()?._project ?? expect.unreachable('no project is open')
const write = (rows: EditedRows, id: string, values: Readonly<Record<string, StaticValue>>) =>
  executeRowCommand(
    { packageId: game, type: rows.type },
    {
      payload: { type: 'BATCH_UPDATE', changes: rows.set(projectNow(), id, values) },
      definitionDomainTypeId: rows.type.domainTypeId,
    },
  )
const undo = (rows: EditedRows) => restoreLastRows({ packageId: game, type: rows.type }, 'undo')
const redo = (rows: EditedRows) => restoreLastRows({ packageId: game, type: rows.type }, 'redo')

beforeEach(() => {
  initializeCatalogStore(smallCatalog)
  const properties = { price: 'int32' } as const
  openTabs({
    duel: {
      game: {
        types: { Quest: { properties }, Item: { properties } },
        rows: { Quest: { q1: { price: 1 } }, Item: { sword: { price: 1 } } },
      },
    },
  })
})

test('each table takes back its own edits, and makes them again until it is edited anew', () => {
  write(quests, 'q1', { price: 2 })
  write(items, 'sword', { price: 2 })
  write(quests, 'q1', { price: 3 })
  // The two undos take back versions 3 and 1 and become versions 4 and 5, so the price goes from 3
  // to 2 to 1. Version 2 belongs to the other table and is passed over, which is why the sword
  // still costs 2.
  undo(quests)
  undo(quests)
  expect(undo(quests)).toBeUndefined()
  expect(storedRows(projectNow(), 'game')).toEqual({ q1: { price: 1 }, sword: { price: 2 } })
  // The undo with version 5 stands last in `future`, so it is the one reverted and the price
  // becomes 2 again. Version 4 remains there until the next write empties `future`.
  redo(quests)
  expect(storedRows(projectNow(), 'game')).toMatchObject({ q1: { price: 2 } })
  write(quests, 'q1', { price: 9 })
  expect(redo(quests)).toBeUndefined()
  // A redo points at the undo and not at the first edit: 6 reverts 5, which had reverted 1.
  expect(activeTab()?.editJournal.map(({ dirtyVersion, reverts }) => [dirtyVersion, reverts])).toEqual([
    [1, undefined],
    [2, undefined],
    [3, undefined],
    [4, 3],
    [5, 1],
    [6, 5],
    [7, undefined],
  ])
})

test('an undo tells when something was edited elsewhere after the edit that it takes back', () => {
  write(quests, 'q1', { price: 2 })
  write(quests, 'q1', { price: 3 })
  write(items, 'sword', { price: 2 })
  // The newest step of the table is compared with the version of the tab. For quests that is 2
  // against 3 at first, so something came later; the undo then becomes version 4 and is itself the
  // newest step, 4 against 4. Items has 3 against 5.
  const undone = [quests, quests, items].map(undo)
  expect(undone).toMatchObject([true, false, true].map((hasLaterEdits) => ({ value: { hasLaterEdits } })))
})

test('the first edit of rows of another package adds the dependency, which an undo leaves', () => {
  const properties = { price: 'int32' } as const
  openTabs({
    duel: { game: {}, shop: { from: 'npm', types: { Item: { properties } }, rows: { Item: { hat: { price: 1 } } } } },
  })
  // The type belongs to shop, but game is the package that edits it, so the history is kept under
  // game.
  const hats = new EditedRows('shop.Item', 'game')
  const shop = projectNow().getPackage(hats.type.packageId) ?? expect.unreachable()
  // Passed as `preparing`. It only computes the edit that adds shop as a dependency, and turns a
  // failure into an application error.
  const depend: PackageCommand<undefined, ApplicationError> = ({ pkg }) =>
    Result.map(
      Result.mapError(
        Result.flatMap(editablePackageFromPackage(pkg), (editable) =>
          EditablePackage.addDependency(editable, PackageDependency.unranged(shop.id, shop.source)),
        ),
        toApplicationError,
      ),
      (edit) => ({ edit, result: undefined }),
    )
  const setPrice = (propertyId: string) =>
    executeRowCommand(
      { packageId: game, type: hats.type },
      {
        payload: {
          type: 'BATCH_UPDATE',
          changes: [
            {
              type: 'SET_VALUE',
              target: {
                rowKey: RowKey.encode(hats.other('hat')),
                sourceTarget: { ...hats.own('hat'), kind: 'ancestor', packageId: shop.id },
                overlayTarget: hats.other('hat'),
              },
              instanceId: GridInstanceId.trusted('hat'),
              propertyId,
              newValue: 2,
            },
          ],
        },
        definitionDomainTypeId: hats.type.domainTypeId,
        definitionPackageId: shop.id,
      },
      depend,
    )
  const dependencies = () => projectNow().getPackage(game)?.dependencies.size
  // A refused row edit must not leave the dependency behind that was prepared for it.
  expect(reportCommand(setPrice('prop_unknown'), { silent: true })).toMatchObject({ kind: 'failure' })
  expect(dependencies()).toBe(0)
  setPrice('prop_price')
  // One successful command brings the tab to version 2. The step is noted with the version reached
  // at the end, so the undo below concerns the rows and not the dependency.
  expect([dependencies(), activeTab()?.dirtyVersion]).toEqual([1, 2])
  undo(hats)
  expect([dependencies(), storedRows(projectNow(), 'game')]).toEqual([1, {}])
})

test('nothing is taken back under the earlier id of a package', () => {
  write(quests, 'q1', { price: 2 })
  // Histories are found by a text that starts with the package id, and
  // `RowHistories.withRenamedPackage` drops those of the renamed package instead of moving them.
  executeProjectCommand(changePackageId(game, 'arena'))
  expect(undo(quests)).toBeUndefined()
})

test('a reference to nowhere is left alone by an undo, also after its package got another id', () => {
  openTabs({
    duel: {
      game: { types: { Item: {} }, rows: { Item: { sword: {} } } },
      shop: {
        on: ['game'],
        types: { Offer: { properties: { item: 'ref game.Item', next: 'ref game.Item' } } },
        rows: { Offer: { first: { item: 'sword', next: 'blade' } } },
      },
    },
  })
  // Before the rename `next` already names a blade that does not exist. Afterwards both references
  // read "blade", so the values alone no longer tell which of them followed the sword.
  const payload = { type: 'RENAME_INSTANCE', ...items.rename('sword', 'blade') } as const
  executeRowCommand({ packageId: game, type: items.type }, { payload, definitionDomainTypeId: items.type.domainTypeId })
  expect(storedRows(projectNow(), 'shop')).toEqual({ first: { item: 'blade', next: 'blade' } })
  // The history of items belongs to game and survives this. Its `danglingHolders` must follow from
  // shop to store, or the undo could not recognise `next` as the reference to leave alone.
  executeProjectCommand(changePackageId(PackageId.trusted('shop'), 'store'))
  undo(items)
  expect(storedRows(projectNow(), 'store')).toEqual({ first: { item: 'sword', next: 'blade' } })
})

test('steps that can be taken back keep no earlier project in memory', async () => {
  write(quests, 'q1', { price: 2 })
  // Only a weak reference is taken, since a variable holding the project would itself keep it
  // alive. This is the project between the two edits, which a step would hold on to if it stored
  // one.
  const between = new WeakRef(projectNow())
  write(quests, 'q1', { price: 3 })
  // Garbage is collected at no fixed moment, hence the polling.
  await expect.poll(() => areHeld([between])).toEqual([false])
})
