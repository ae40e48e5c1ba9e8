import { beforeEach, expect, test, vi } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { openTabs } from '#fixtures/open-tabs.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'
import { runPackageCommand } from './use-package-command.ts'
import { packageManagementOf } from './use-package-management.ts'

vi.mock('#ui/kit/notices/toasts.tsx', () => ({ showError: vi.fn(), showSuccess: vi.fn() }))

const game = PackageId.trusted('game')
const shop = PackageId.trusted('shop')
const management = packageManagementOf(game)
const packageNames = () =>
  Array.from(activeTab()?._project ?? [], ({ id, name, version }) => `${id} ${name} ${version}`)

beforeEach(() => {
  vi.clearAllMocks()
  initializeCatalogStore(smallCatalog)
  openTabs({ duel: { game: { on: ['shop'] }, shop: { from: 'npm', on: ['chat'] }, chat: { from: 'npm' } } })
})

test('packages are created, described, renamed and removed', () => {
  management.createPackage({ packageId: 'season', name: ' Season Pass ' })
  management.updatePackageMetadata({ name: 'Duel', version: '2.0.0' })
  management.renameLocalPackage({ packageId: game, nextPackageId: 'duel' })
  expect(packageNames()).toEqual(['duel Duel 2.0.0', 'shop shop 1.0.0', 'chat chat 1.0.0', 'season Season Pass 1.0.0'])
  expect(activeTab()?.editJournal.at(-1)?.rename).toEqual({ oldId: 'game', newId: 'duel' })
  expect(management.removePackage(shop)).toMatchObject({ value: ['chat', 'shop'] })
  expect(packageNames()).toHaveLength(2)
})

test('a dependency goes with what only it brought in', () => {
  expect(management.removeDependency(shop)).toMatchObject({ value: ['chat', 'shop'] })
})

test.each([
  ['packageId', () => management.createPackage({ packageId: 'game', name: 'Game' })],
  ['packageId', () => management.createPackage({ packageId: 'GAME', name: 'Game' })],
  ['name', () => management.createPackage({ packageId: 'season', name: ' ' })],
  ['packageId', () => management.renameLocalPackage({ packageId: game, nextPackageId: 'shop' })],
  ['packageId', () => management.renameLocalPackage({ packageId: game, nextPackageId: 'a b' })],
  ['version', () => management.updatePackageMetadata({ version: 'soon' })],
])('a refused entry names its field %s and leaves the project alone', (field, edit) => {
  expect(edit()).toMatchObject({ kind: 'failure', error: { field } })
  expect(activeTab()?.dirtyVersion).toBe(0)
  expect(showError).not.toHaveBeenCalled()
})

test('a refusal is shown where no form does', () => {
  expect(management.removePackage(PackageId.trusted('gone')).kind).toBe('failure')
  expect(showError).toHaveBeenCalledOnce()
})

test.each([
  ['open', { game: {} }, 'PACKAGE_NOT_FOUND'],
  ['missing', undefined, 'PROJECT_NOT_LOADED'],
])('a command without a package, the project being %s', (_, project, code) => {
  openTabs(project === undefined ? {} : { project })
  expect(runPackageCommand(undefined, vi.fn())).toMatchObject({ error: { code } })
})
