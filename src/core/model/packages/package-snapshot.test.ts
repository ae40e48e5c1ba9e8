/*
 * Checks the round trip between a package and its snapshot, the order of the snapshot's keys, and
 * what restoring does with bad input. Bad input has two outcomes: a faulty request binding inside
 * a resource is dropped and listed in the rejections while the package still restores, whereas the
 * faults in the table at the end refuse the whole package and give the path of the fault.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { LocalizedDisplay } from '#core/values/types/localized-display.ts'
import { STORED_PACKAGE } from '#fixtures/stored-package.ts'
import { STORED_MASTER_DATA } from '#fixtures/stored-resources.ts'
import { Package } from './package.ts'
import { packageToSnapshotDto, restorePackage } from './package-snapshot.ts'

const created = Package.createLocal(PackageId.trusted('quests'), PackageName.trusted('Quests'))

test('a snapshot has its keys in a fixed order, the last only for a display', () => {
  // Object.keys follows the order in which keys were inserted, so this text pins the order of the
  // object literal in packageToSnapshotDto.
  const keys =
    'id, name, version, source, dependencies, domainTypes, authoredInstances, overlayInstances, masterDataResources, ' +
    'userDataResources, actionTransforms, codeTemplates, uiComponents'
  expect(Object.keys(packageToSnapshotDto(created)).join(', ')).toBe(keys)
  const display = Result.unwrap(LocalizedDisplay.create({ en: { label: 'Quests' } }))
  expect(Object.keys(packageToSnapshotDto(created.withFields({ display }))).join(', ')).toBe(`${keys}, display`)
})

test('a package survives its snapshot', () => {
  const restored = restorePackage(STORED_PACKAGE)
  expect(restored).toMatchObject({ kind: 'success', rejections: [] })
  const snapshot = packageToSnapshotDto(Result.unwrap(restored))
  expect(snapshot).toEqual(STORED_PACKAGE)
  // The second pass compares text because toEqual ignores the order of keys and passes over keys
  // that are undefined.
  const again = packageToSnapshotDto(Result.unwrap(restorePackage(snapshot)))
  expect(JSON.stringify(again)).toBe(JSON.stringify(snapshot))
})

test('one bad request binding does not lose a program', () => {
  // The hole skips the second binding. The faulty one takes its place, which is why the path below
  // ends in index 1.
  const [first, , third] = STORED_MASTER_DATA.actionProgram.requestBindings
  const faulty = { kind: 'skip', parameterName: 'price', note: 'later' }
  const actionProgram = { ...STORED_MASTER_DATA.actionProgram, requestBindings: [first, faulty, third] }
  const masterDataResources = [{ ...STORED_MASTER_DATA, actionProgram }]
  const restored = restorePackage({ ...STORED_PACKAGE, masterDataResources })
  const path = ['masterDataResources', 0, 'actionProgram', 'requestBindings', 1]
  // The path of the rejection stops at the dropped element; the path of its error goes one step
  // further, to the field at fault.
  expect(restored).toMatchObject({
    kind: 'success',
    rejections: [{ path, element: faulty, error: { path: [...path, 'note'] } }],
  })
  const [resource] = Result.unwrap(restored).masterDataResources
  expect(resource?.actionProgram).toMatchObject({ kind: 'concrete' })
  const program = resource?.actionProgram
  // The check of the kind narrows the union. For a program of another kind the expression is false
  // and the comparison fails.
  expect(program?.kind === 'concrete' && program.requestBindings.toArray()).toEqual([first, third])
})

/**
 * Its copy in the table gets another id, so the refusal there comes from the key that both rows
 * share and not from a repeated id.
 */
const [row] = STORED_PACKAGE.authoredInstances

test.each([
  ['a field that no package has', { author: 'me' }, ['author']],
  ['a version without a release', { version: '1' }, ['version']],
  [
    'a dependency of no known kind',
    { dependencies: [{ packageId: 'base', source: {} }] },
    ['dependencies', 0, 'source', 'kind'],
  ],
  ['rows that share a key', { authoredInstances: [row, { ...row, id: 'axe' }] }, ['authoredInstances']],
  ['a missing list', { userDataResources: undefined }, ['userDataResources']],
  ['a display without a language', { display: { '': { label: 'x' } } }, ['display']],
])('%s is refused at its place', (_, change, path) => {
  // The change is spread last and so overrides the stored field. An undefined value leaves the key
  // in place but without a list.
  expect(restorePackage({ ...STORED_PACKAGE, ...change })).toMatchObject({ kind: 'failure', error: { path } })
})
