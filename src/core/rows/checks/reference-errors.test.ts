import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import type { RowView } from '#core/rows/identity/references/key-targets.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import type { ReadBy } from './cell-causes.ts'
import { collectRefProperties, referenceCellCauses } from './reference-errors.ts'

const GAME = PackageId.trusted('game')

/** The causes of a cell of `Drop` in the package `game`. */
function causesOf(
  project: Project,
  {
    value,
    name = 'item',
    view = 'package',
  }: { readonly value: unknown; readonly name?: string; readonly view?: RowView },
  readByOf: (refId: string) => ReadBy = () => 'deploy',
) {
  const bound = requirePackage(project, GAME)
  const { resolved } = bound.requireTypeResolution(bound.pkg, DomainTypeId.trusted('dt_Drop'))
  const property = collectRefProperties(resolved.effectiveProperties.ordered, ({ id }) =>
    resolved.properties.requireDeclaringType(id),
  ).find((found) => found.name === name)
  if (property === undefined) throw new Error(`The type has no reference ${name}`)
  return referenceCellCauses({
    property,
    value,
    context: CompositeIdentityContext.forPackage(bound.pkg, project, view),
    readByOf,
  })
}

const GAME_TYPES = { Item: {}, Drop: { properties: { item: 'ref Item', items: 'ref Item[]', count: 'int32' } } }
const withItems = (others: ShortProject = {}) =>
  buildProject({ game: { types: GAME_TYPES, rows: { Item: { sword: {}, axe: {} } } }, ...others })

const OTHER_ITEM = { event: { on: ['game'], rows: { 'game.Item': { bow: {} } } } }
const HIDDEN_ITEM = { event: { on: ['game'], changes: { 'game.Item': { sword: 'hidden' as const } } } }
const LABEL = { kind: 'resolved', name: 'Item' }

test.each<[string, Project, Parameters<typeof causesOf>[1], object | undefined]>([
  ['a row', withItems(), { value: 'sword' }, undefined],
  ['nothing yet', withItems(), { value: '' }, undefined],
  ['no row', withItems(), { value: 'bow' }, { kind: 'missingRef', refId: 'bow', targetType: LABEL, readBy: 'deploy' }],
  ['no id', withItems(), { value: 'a b' }, { kind: 'refIdInvalid', refId: 'a b' }],
  ['a number', withItems(), { value: 5 }, { kind: 'refIdInvalid', refId: '5' }],
  [
    'a row of a package that this one does not know',
    withItems(OTHER_ITEM),
    { value: 'bow' },
    { kind: 'refTargetOutsideDependencies', authorPackages: [{ packageId: 'event', packageName: 'event' }] },
  ],
  [
    'a row of a package that this one does not know, in the deployment',
    withItems(OTHER_ITEM),
    { value: 'bow', view: 'deploy' },
    { kind: 'refTargetOutsideDependencies' },
  ],
  ['a row that the deployment leaves out, for the package', withItems(HIDDEN_ITEM), { value: 'sword' }, undefined],
  [
    'a row that the deployment leaves out',
    withItems(HIDDEN_ITEM),
    { value: 'sword', view: 'deploy' },
    { kind: 'refTargetNotSent', withheldBy: [{ packageId: 'event', packageName: 'event', withholds: ['hides'] }] },
  ],
])('a reference to %s', (_, project, cell, cause) => {
  expect(causesOf(project, cell)?.cause).toEqual(cause && expect.objectContaining(cause))
})

test('a type whose rows have no settled ids takes no references in a deployment', () => {
  const overlay = (name: string) => ({
    on: ['game'],
    overlays: { Item: { of: 'game.Item', key: [name], properties: { [name]: 'string' } } },
  })
  const project = withItems({ summer: overlay('x'), spring: overlay('y') })
  expect(causesOf(project, { value: 'sword', view: 'deploy' })?.cause).toMatchObject({
    kind: 'dependencyTypeUncomposable',
    failure: { kind: 'identityDisabled', causes: [{ typeId: 'dt_Item' }, { typeId: 'dt_Item' }] },
  })
})

test('the worst reference of a list leads, the first among equals', () => {
  const readers: Readonly<Record<string, ReadBy>> = { a: 'none', b: 'unchecked', c: 'deploySendsAsAuthored' }
  const causes = causesOf(
    withItems(),
    { name: 'items', value: ['a', 'sword', 'b', 'c'] },
    (id) => readers[id] ?? 'deploy',
  )
  expect(causes).toMatchObject({ cause: { refId: 'b' }, otherCauses: [{ refId: 'a' }, { refId: 'c' }] })
})
