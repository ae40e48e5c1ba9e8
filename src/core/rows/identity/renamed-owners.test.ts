import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { renamedOwnerOf } from './renamed-owners.ts'

const ITEMS: ShortPackage = { types: { Item: {} } }
const row = { id: 'axe', rowKey: 'row_axe', values: {} }
const rowOf = (typeId: string) => ({ ...row, type: { packageId: 'former', domainTypeId: typeId } })

test.each<[string, string | undefined, Record<string, ShortPackage>, string?]>([
  ['the only package with the type', 'items', { items: ITEMS, other: {}, event: {} }],
  ['the one of two copies that is used', 'items', { copy: ITEMS, items: ITEMS, event: { on: ['items'] } }],
  ['neither of two that are used', undefined, { copy: ITEMS, items: ITEMS, event: { on: ['copy', 'items'] } }],
  ['no package for a type that exists nowhere', undefined, { items: ITEMS, event: {} }, 'dt_Gone'],
  ['no package that others maintain', undefined, { items: { ...ITEMS, from: 'npm' }, event: {} }],
])('rows under a lost ID belong to %s', (_, owner, packages, typeId = 'dt_Item') => {
  const event = { ...packages.event, authoredInstances: [rowOf(typeId)] }
  const project = buildProject({ ...packages, event })
  expect(
    renamedOwnerOf(requirePackage(project, PackageId.trusted('event')), PackageId.trusted('former'))?.packageId,
  ).toBe(owner)
})
