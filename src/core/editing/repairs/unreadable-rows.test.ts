import { expect, test } from 'vitest'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { afterPackageCommands } from '#fixtures/run-package-command.ts'
import { deleteUnreadableRows, goneTypeOf } from './unreadable-rows.ts'

test('rows and changes of a type that is gone are told once, and go together', () => {
  const project = buildProject({
    game: { types: { Quest: {} }, rows: { Quest: { first: {} }, Item: { sword: {} } } },
    event: {
      on: ['game'],
      rows: { 'game.Item': { axe: {} } },
      changes: { 'game.Item': { sword: 'hidden' }, 'game.Quest': { first: 'hidden' } },
    },
  })
  const errorsIn = (present: typeof project) =>
    Array.from(present, (pkg) => collectPackageValidationDetails({ pkg, project: present, catalog })).map(
      ({ subjects, findingsOf }) => subjects.flatMap(findingsOf).filter(({ tier }) => tier === 'error'),
    )
  const told = errorsIn(project)
  expect(told).toMatchObject([[{ source: { kind: 'unhostedRow' } }], [{ source: { kind: 'unhostedRow' } }]])

  const mended = told.flat().reduce((edited, finding) => {
    const type = goneTypeOf(finding, edited)
    return type === undefined
      ? edited
      : afterPackageCommands(edited, finding.subject.packageId, deleteUnreadableRows(type))
  }, project)
  expect(errorsIn(mended)).toEqual([[], []])
  const [game, event] = mended
  expect(game?.authoredInstances.size).toBe(1)
  expect([event?.authoredInstances.size, event?.overlayInstances.size]).toEqual([0, 1])
})
