import { expect, test } from 'vitest'
import { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { EditedRows } from '#fixtures/grid-edits.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { cellLockOf } from './cell-lock.ts'
import { resolveGridEditingContext } from './editing-context.ts'
import { gridColumnsOf } from './grid-columns.ts'

test('a cell takes a value when its row names what the condition names, by whichever id', () => {
  const condition = { kind: 'eq', propertyName: 'kind', value: 'gold' }
  const requirement = { kind: 'conditional', condition, requiredWhenMet: false }
  const project = buildProject({
    base: {
      types: {
        Kind: { properties: { word: 'string' } },
        Item: { properties: { kind: 'ref Kind', power: { type: 'int32', requirement } } },
      },
      rows: {
        Kind: { gold: { word: 'au' }, iron: { word: 'fe' } },
        Item: { sword: { kind: 'gold' }, shield: { kind: 'au' }, axe: { kind: 'iron' } },
      },
    },
    event: { on: ['base'], overlays: { Kind: { of: 'base.Kind', key: ['word'] } } },
  })
  const context = resolveGridEditingContext({
    project,
    editPkg: project.getPackage(PackageId.trusted('base')) ?? expect.fail('The project has the package'),
    definitionSource: { kind: 'editPackage' },
    urlDomainTypeId: new EditedRows('base.Item', 'base').type.domainTypeId,
  })
  if (context.kind === 'unresolved') return expect.unreachable(context.reason)
  const power = gridColumnsOf(context).find(({ key }) => key === PropertyId.trusted('prop_power'))
  const locks = Array.from(context.rows.values(), (row) => [row.id, power && cellLockOf(power, row)])
  expect(Object.fromEntries(locks)).toEqual({ sword: undefined, shield: undefined, axe: 'conditionNotMet' })
})
