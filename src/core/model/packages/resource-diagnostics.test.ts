/*
 * Builds one package that shows every fault code at least once, collects the errors from its
 * structure and turns them into diagnostics. The expected list pins the order of the checks, the
 * severity of each fault and the resource it is anchored to.
 */
import { expect, test } from 'vitest'
import { MasterDataResourceCollection, UserDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { STORED_PROGRAMS, STORED_PROJECTIONS } from '#fixtures/stored-bindings.ts'
import { masterDataResource, userDataResource } from '#fixtures/stored-resources.ts'
import { Package } from './package.ts'
import { collectPackageResourceStructuralErrors, packageResourceDiagnostic } from './resource-diagnostics.ts'

const below = (parentId: string) => ({ parent: { kind: 'direct', parentId } })
/**
 * Shared by two resources, which thereby both claim element 0 of the offers below the shop.
 */
const element = { parent: { kind: 'arrayElement', parentId: 'md_shop', arrayProperty: 'offers', index: 0 } }
/**
 * Listed twice in the shop, so that its offers are authored twice.
 */
const group = { propertyName: 'offers', program: STORED_PROGRAMS.domainProperty }

test('each fault in the resources of a package has its severity and the resource that it concerns', () => {
  // The first resource is its own parent, the shortest possible cycle. The entry for "prices" has
  // no program, which causes the last warning. The two colliding resources are added as b, then a,
  // yet the diagnostic names a first.
  const masterDataResources = MasterDataResourceCollection.from([
    masterDataResource('loop', below('md_loop')),
    masterDataResource('orphan', below('md_gone')),
    masterDataResource('shop', { actionPropertyBindings: [group, group, { propertyName: 'prices' }] }),
    masterDataResource('b', element),
    masterDataResource('a', element),
  ])
  const { keyProjection } = STORED_PROJECTIONS
  // The orphan has two separate faults, a missing parent and a missing master resource, and gets a
  // diagnostic for each. The other resource links to an existing shop and fails only through its
  // repeated key projection.
  const userDataResources = UserDataResourceCollection.from([
    userDataResource('orphan', { ...below('ud_gone'), linkedMasterResourceId: 'md_gone' }),
    userDataResource('items', {
      linkedMasterResourceId: 'md_shop',
      projectionBindings: [keyProjection, keyProjection],
    }),
  ])
  const pkg = Package.createLocal(PackageId.trusted('base'), PackageName.trusted('Base')).withFields({
    masterDataResources: Result.unwrap(masterDataResources),
    userDataResources: Result.unwrap(userDataResources),
  })
  const diagnostics = collectPackageResourceStructuralErrors(pkg.structure).map((error) =>
    packageResourceDiagnostic(pkg, error),
  )
  // The last two entries share code and resource but differ in severity, because that depends on
  // the single structural error.
  expect(diagnostics.map(({ code, severity, anchor }) => [code, severity, anchor.resourceId])).toEqual([
    ['hierarchyCycle', 'error', 'md_loop'],
    ['hierarchyOrphanParent', 'warning', 'md_orphan'],
    ['hierarchyArrayElementIndexCollision', 'error', 'md_shop'],
    ['actionListAuthoredTwice', 'error', 'md_shop'],
    ['hierarchyOrphanParent', 'warning', 'ud_orphan'],
    ['danglingUserDataMasterLink', 'warning', 'ud_orphan'],
    ['duplicateKeyProjection', 'error', 'ud_items'],
    ['resourceStructure', 'error', 'md_shop'],
    ['resourceStructure', 'warning', 'md_shop'],
  ])
  // A collision is anchored to the parent whose element is claimed; the children that claim it are
  // listed in the diagnostic.
  const anchor = { packageId: 'base', resourceKind: 'masterData', resourceId: 'md_shop' }
  expect(diagnostics[2]).toEqual({
    code: 'hierarchyArrayElementIndexCollision',
    severity: 'error',
    anchor,
    arrayProperty: 'offers',
    index: 0,
    childResources: ['local:masterData:md_a', 'local:masterData:md_b'],
  })
  expect(diagnostics.at(-1)).toMatchObject({ source: { error: { cause: { code: 'actionProgramMissing' } } } })
})
