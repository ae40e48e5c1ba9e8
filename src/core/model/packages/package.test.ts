/*
 * Checks when an edit keeps the identity of a package or of its parts, which texts count as
 * versions, and how the collection of a project answers to duplicate and missing ids. The two
 * packages built at the top are shared by several tests, which works because an edit gives a new
 * object and leaves them as they are.
 */
import { expect, test } from 'vitest'
import { AuthoredInstanceCollection } from '#core/model/instances/instance-collections.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { buildPackages } from '#fixtures/project-builder.ts'
import { normalizeVersion, Package, PackageCollection, referencedTypeIds } from './package.ts'

const [base, event] = buildPackages({
  base: { types: { Item: {} }, rows: { Item: { sword: {} } } },
  event: { from: 'github', on: ['base'] },
})
// Narrows both for the tests below, since destructured elements may be undefined.
if (!base || !event) throw new Error('two packages were built')

test('a new package belongs to the project and is empty', () => {
  const created = Package.createLocal(PackageId.trusted('quests'), PackageName.trusted('Quests'))
  expect(created).toMatchObject({ isEditable: true, version: '1.0.0', source: { kind: 'project' } })
  expect(created.toRef()).toEqual({ packageId: 'quests', packageName: 'Quests' })
  // Built with a source on GitHub and not in the project, hence read-only.
  expect(event.isEditable).toBe(false)
})

test('an edit of rows leaves the structure as it is, and one that changes nothing the package', () => {
  const emptied = base.withFields({ authoredInstances: AuthoredInstanceCollection.empty() })
  expect(emptied.authoredInstances.isEmpty).toBe(true)
  // Must be the same object, because whatever is remembered by structure would otherwise be lost
  // with each edit of a row.
  expect(emptied.structure).toBe(base.structure)
  // Naming a field with the value that it already has counts as no change.
  expect(base.withFields({ name: base.name, authoredInstances: base.authoredInstances })).toBe(base)
  const renamed = base.withFields({ name: PackageName.trusted('Base') })
  expect(renamed.name).toBe('Base')
  expect(renamed.authoredInstances).toBe(base.authoredInstances)
})

test.each([
  [' 1.2.3 ', '1.2.3'],
  ['v2.0.0-rc.1', '2.0.0-rc.1'],
  ['1.2', undefined],
  ['', undefined],
])('the version %j is %j', (text, version) => {
  // A semantic version needs three numbers, so "1.2" is refused and not filled up to "1.2.0".
  const expected =
    version === undefined ? Result.failure({ kind: 'invalidPackageVersion', version: text }) : Result.success(version)
  expect(normalizeVersion(text)).toEqual(expected)
})

test('a project holds each package once', () => {
  const packages = Result.unwrap(PackageCollection.from([base]))
  const duplicate = Result.failure({ kind: 'duplicate', entity: 'PackageId', value: 'base' })
  const missing = Result.failure({ kind: 'notFound', entity: 'Package', key: 'event' })
  // The repeated package need not stand next to the first one.
  expect(PackageCollection.from([base, event, base])).toEqual(duplicate)
  expect(packages.addNew(base)).toEqual(duplicate)
  expect(packages.replace(event)).toEqual(missing)
  expect(packages.remove(event.id)).toEqual(missing)
  // Removing the last package leads back to the one shared empty collection, not to another empty
  // one.
  expect(Result.unwrap(packages.remove(base.id))).toBe(PackageCollection.empty())
})

test('the resources of a package tell which of its types they name', () => {
  const [pkg] = buildPackages({
    base: {
      masterData: { Items: { model: 'shop/ItemModel', mount: 'Item', bindings: { price: 'Shop.price' } } },
      userData: { Items: { model: 'shop/Purchase', mount: 'core.Item', bindings: { price: 'Quest.price' } } },
    },
  })
  const resources = pkg ? [...pkg.iterateResources()] : []
  // Master data comes before user data. The mount "core.Item" names a type of another package and
  // adds nothing, so the second resource contributes only the type from its binding.
  expect(resources.flatMap(referencedTypeIds)).toEqual(['dt_Item', 'dt_Shop', 'dt_Quest'])
})
