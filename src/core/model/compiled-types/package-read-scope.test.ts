/*
 * Checks what a scope for the package `event` reads at a mount, and when a changed scope is a new
 * object. `event` lays an overlay with the extra property `bonus` over the `Item` of `base`, so
 * the two views of one type can be told apart. Project and scope are built once and shared by the
 * tests, which do not change them.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import {
  PackageReadScope,
  resolveInlineElementProjection,
  resolveMountPathToPropertyContext,
  resolveMountPathToSnapshot,
} from './package-read-scope.ts'
import { DomainTypeSnapshotReader } from './snapshot-reader.ts'

const project = buildProject({
  base: { types: { Item: { properties: { price: 'int32', rewards: { elements: { count: 'int32' } } } } } },
  event: { on: ['base'], overlays: { Item: { of: 'base.Item', properties: { bonus: 'int32' } } } },
})
const event = requirePackage(project, PackageId.trusted('event'))
const scope = DomainTypeSnapshotReader.forStructure(project).scopeFor(event.pkg)
const mount = (reference: string) => Result.unwrap(MountPath.restore(mountPathOf(reference)))

// `Item/rewards` has properties but no package, since an inline list has no snapshot of its own;
// `Item/price` is no list and gives neither.
test.each([
  ['Item', 'event', ['id', 'price', 'rewards', 'bonus']],
  ['base.Item', 'base', ['id', 'price', 'rewards']],
  ['Item/rewards', undefined, ['id', 'count']],
  ['Item/price', undefined, undefined],
  ['Gone', undefined, undefined],
])('a binding at the mount %s reads the type of %s with the properties %j', (reference, packageId, names) => {
  const context = resolveMountPathToPropertyContext(scope, mount(reference))
  expect(context?.effectiveProperties.ordered.map(({ name }) => name)).toEqual(names)
  expect(resolveMountPathToSnapshot(scope, mount(reference))?.packageId).toBe(packageId)
})

test('an inline list is read with the type that holds it and the declaration that declares it', () => {
  const mountPath = mount('Item/rewards')
  // The list is declared in `base` but mounted through the overlay, so `declaringHost` and `host`
  // name different packages.
  expect(mountPath.kind === 'inlineElement' && resolveInlineElementProjection(scope, mountPath)).toMatchObject({
    kind: 'success',
    value: {
      schema: { name: 'Rewards' },
      declaringHost: { packageId: 'base', domainTypeId: 'dt_Item' },
      host: { packageId: 'event' },
      mountedPackage: { id: 'event' },
    },
  })
})

test('a scope is a new one only when it reads something else', () => {
  const withCatalog = PackageReadScope.withCatalog(scope, smallCatalog)
  expect(withCatalog).toMatchObject({ pkg: event.pkg, catalog: smallCatalog })
  // `toBe` asks for the same object: setting a catalog that is already there must not make a new
  // scope.
  expect(PackageReadScope.withCatalog(withCatalog, smallCatalog)).toBe(withCatalog)
  const base = requirePackage(project, PackageId.trusted('base'))
  // `pkg` and `bound` have to change together, or mounts would be resolved for another package
  // than the one named.
  expect(PackageReadScope.withPackage(scope, base.pkg)).toMatchObject({ pkg: base.pkg, bound: base })
  expect(PackageReadScope.withPackage(scope, event.pkg)).toBe(scope)
})
