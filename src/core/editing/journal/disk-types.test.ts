import { expect, test } from 'vitest'
import { updatePropertyInPackage } from '#core/editing/domain-type/commands/properties.ts'
import { gridCommand } from '#core/editing/grid/commands/execute-grid-command.ts'
import type { GridCommandPayload } from '#core/editing/grid/grid-payload.ts'
import type { PropertyTypeInput } from '#core/model/domain-types/properties/property-type-input.ts'
import { commitPackageMutation } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { EditedRows, storedRows } from '#fixtures/grid-edits.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { replayed } from '#fixtures/replayed-journal.ts'
import { afterPackageCommands } from '#fixtures/run-package-command.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import type { ProjectEditReplay } from './project-edit-journal.ts'

const items = new EditedRows('shop.Item', 'shop')
const itemsOfEvent = new EditedRows('shop.Item', 'event')

const start = buildProject({
  shop: {
    types: { Item: { properties: { name: 'string', level: 'string' } } },
    rows: { Item: { sword: { name: 'Sword', level: '1' }, bow: { name: 'Bow', level: 'two' } } },
  },
  event: { on: ['shop'], changes: { 'shop.Item': { bow: { level: '5' } } } },
})

const replayOf =
  (rows: EditedRows, payload: GridCommandPayload): ProjectEditReplay =>
  (project, catalog) => {
    const { packageId: definitionPackageId, domainTypeId: definitionDomainTypeId } = rows.type
    const { pkg } = requirePackage(project, rows.packageId)
    const run = gridCommand({ payload, definitionDomainTypeId, definitionPackageId })
    return Result.flatMap(run({ project, pkg, catalog }), (outcome) =>
      commitPackageMutation(project, rows.packageId, outcome),
    )
  }

const retyped = (project: Project, name: string, type: PropertyTypeInput): Project =>
  afterPackageCommands(
    project,
    'shop',
    updatePropertyInPackage({
      typeId: items.type.domainTypeId,
      propertyId: PropertyId.trusted(`prop_${name}`),
      update: { type },
    }),
  )

test('what was typed before others gave a property another type goes along into that type', () => {
  const edits: readonly (readonly [EditedRows, GridCommandPayload])[] = [
    [items, { type: 'BATCH_UPDATE', changes: items.set(start, 'sword', { name: 'Saber', level: '7' }) }],
    [items, { type: 'ADD_ROWS', destination: { type: items.type }, rows: [items.newRow('axe', { level: 'nine' })] }],
    [itemsOfEvent, { type: 'BATCH_UPDATE', changes: itemsOfEvent.set(start, 'sword', { level: '8' }) }],
  ]
  const journal = edits.map(([rows, payload], index) => ({
    dirtyVersion: index + 1,
    ...(index === 0 && { before: start }),
    replay: replayOf(rows, payload),
    rows: { packageId: rows.packageId, size: 1 },
  }))
  const withTexts = retyped(start, 'name', { kind: 'localizedString' })
  const disk = retyped(withTexts, 'level', { kind: 'primitive', primitiveType: 'int32' })
  const { project, dropped, masked, hidden } = replayed({ journal, disk, catalog: smallCatalog, language: 'en' })
  expect([dropped, masked, hidden]).toEqual([[], [], []])
  expect({ ...storedRows(project, 'shop'), ...storedRows(project, 'event') }).toEqual({
    sword: { name: { en: 'Saber' }, level: 7 },
    bow: { name: { en: 'Bow' }, level: 'two' },
    axe: { level: 'nine' },
    'change of sword': { level: 8 },
    'change of bow': { level: 5 },
  })
})
