import { expect, test } from 'vitest'
import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { DomainTypeInstanceId, PackageId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { EditablePackage, validateEditableTargetPackage } from './editable-package.ts'

const project = buildProject({
  base: { types: { Item: {} }, rows: { Item: { sword: { price: 5 } } } },
  event: { on: ['base'], changes: { 'base.Item': { sword: { price: 3 } } } },
  shipped: { from: 'bundled' },
})
const base = PackageId.trusted('base')
const event = PackageId.trusted('event')
const shipped = PackageId.trusted('shipped')
const other = PackageId.trusted('other')

test('only packages of the project folder are edited', () => {
  expect(validateEditableTargetPackage(project, shipped)).toEqual(
    Result.failure({ kind: 'packageNotEditable', packageId: 'shipped' }),
  )
  expect(validateEditableTargetPackage(project, other)).toEqual(
    Result.failure({ kind: 'notFound', entity: 'Package', key: 'other' }),
  )
  expect(Result.unwrap(validateEditableTargetPackage(project, base))).toBe(project.packages.get(base))
})

const editedBase = Result.unwrap(validateEditableTargetPackage(project, base))
const editedEvent = Result.unwrap(validateEditableTargetPackage(project, event))
const dependencyOn = (id: PackageId) => PackageDependency.unranged(id, PackageSource.project())

test('a package never depends on itself', () => {
  const refused = Result.failure({ kind: 'packageDependsOnItself', packageId: 'base' })
  expect(EditablePackage.addDependency(editedBase, dependencyOn(base))).toEqual(refused)
  expect(EditablePackage.upsertDependency(editedBase, dependencyOn(base))).toEqual(refused)
})

test('a dependency is declared once, and changed in its place', () => {
  expect(EditablePackage.addDependency(editedEvent, dependencyOn(base))).toMatchObject({ error: { kind: 'duplicate' } })
  const added = Result.unwrap(EditablePackage.addDependency(editedEvent, dependencyOn(other)))
  const ranged = { ...dependencyOn(base), versionRange: '^1.0.0' }
  const changed = Result.unwrap(EditablePackage.upsertDependency(added, ranged))
  expect(changed.dependencies.toArray()).toEqual([ranged, dependencyOn(other)])
  expect(Result.unwrap(EditablePackage.removeDependency(changed, other)).dependencies.toArray()).toEqual([ranged])
})

test('edits of rows leave the structure, and equal values the package', () => {
  const [row] = editedBase.authoredInstances
  if (row === undefined) throw new Error('the base has a row')
  expect(
    Result.unwrap(
      EditablePackage.updateInstanceValuesByRowKey(editedBase, new Map([[row.rowKey, new Map(row.values)]])),
    ),
  ).toBe(editedBase)
  const emptied = Result.unwrap(
    EditablePackage.updateInstanceValuesByRowKey(editedBase, new Map([[row.rowKey, new Map()]])),
  )
  expect(emptied.structure).toBe(editedBase.structure)
  const [propertyId] = row.values.keys()
  if (propertyId === undefined) throw new Error('the row has a value')
  const sword = DomainTypeInstanceId.trusted('sword')
  const restored = EditablePackage.removeOverlayInstanceOverride(editedEvent, [
    { type: row.type, sourceInstanceId: sword, propertyId },
  ])
  expect(restored.overlayInstances.isEmpty).toBe(true)
})

test('changes in rows of others are kept while a row is hidden, and go with their last effect', () => {
  const [record] = editedEvent.overlayInstances
  if (record === undefined) throw new Error('the event changes a row')
  const [propertyId = RESERVED_ID] = record.overrides.keys()
  const hidden = EditablePackage.setOverlaySuppressed(editedEvent, [record], true)
  expect(hidden.overlayInstances.toArray()).toEqual([{ ...record, suppressed: true }])
  expect(EditablePackage.setOverlaySuppressed(hidden, [record], true)).toBe(hidden)
  const shown = EditablePackage.setOverlaySuppressed(hidden, [record], false)
  expect(shown.overlayInstances.toArray()).toEqual([record])
  const bow = { ...record, sourceInstanceId: DomainTypeInstanceId.trusted('bow') }
  const written = EditablePackage.setOverlayInstanceOverride(shown, [
    { ...bow, propertyId, value: 7 },
    { ...bow, propertyId, value: null },
  ])
  expect(Result.unwrap(written).overlayInstances.toArray()).toEqual([
    record,
    { ...bow, overrides: new Map([[propertyId, null]]) },
  ])
  expect(
    EditablePackage.setOverlayInstanceOverride(shown, [{ ...bow, propertyId: RESERVED_ID, value: 'x' }]),
  ).toMatchObject({
    error: { refusal: { code: 'ancestorRowIdNotWritable' } },
  })
  const [row] = editedBase.authoredInstances
  const restored = EditablePackage.restoreInstanceRows(hidden, {
    rows: row === undefined ? [] : [row],
    removed: [],
    overlays: [{ ...record, overrides: new Map(), suppressed: false }],
  })
  expect(restored.overlayInstances.isEmpty).toBe(true)
  expect(restored.authoredInstances.toArray()).toEqual([row])
})

test('absent metadata stays, and a version is normalised', () => {
  const edited = Result.unwrap(EditablePackage.updateMetadata(editedBase, { version: ' 2.0.0' }))
  expect([edited.name, edited.version]).toEqual(['base', '2.0.0'])
  expect(EditablePackage.updateMetadata(editedBase, { version: 'soon' })).toMatchObject({
    error: { kind: 'invalidPackageVersion', version: 'soon' },
  })
})
