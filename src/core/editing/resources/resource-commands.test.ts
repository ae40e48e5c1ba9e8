import fc from 'fast-check'
import { expect, test } from 'vitest'
import { EMPTY_PROJECT_EDIT_JOURNAL, ProjectEditJournal } from '#core/editing/journal/project-edit-journal.ts'
import type { Project } from '#core/model/project/project.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { replayed } from '#fixtures/replayed-journal.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { masterDataResource } from '#fixtures/stored-resources.ts'
import { applyResourceEdit, replayOfResourceEdit, type StoredResourceEdit } from './resource-commands.ts'

const game = PackageId.trusted('game')
const itemsId = MasterDataResourceId.trusted('md_items')

type Values = Readonly<Record<string, number>>

const resourceOf = (values: Values): MasterDataResource =>
  masterDataResource('items', {
    declaredBindings: Object.entries(values).map(([parameterName, value]) => ({
      kind: 'static',
      parameterName,
      value,
    })),
  })

const projectOf = (values: Values): Project =>
  buildProject({ game: { masterDataResources: [JSON.parse(JSON.stringify(storedItems(values)))] } })

const storedItems = (values: Values) => ({
  id: itemsId,
  location: { service: 'shop', modelName: 'ItemModel' },
  parent: { kind: 'root' },
  declaredBindings: resourceOf(values).declaredBindings.toArray(),
})

const valuesIn = (project: Project) =>
  Object.fromEntries(
    (project.getPackage(game)?.masterDataResources.get(itemsId)?.declaredBindings.toArray() ?? []).map((binding) => [
      binding.parameterName,
      binding.kind === 'static' ? binding.value : undefined,
    ]),
  )

type Held = { readonly project: Project; readonly journal: ProjectEditJournal }

const applied = (start: Values, drafts: readonly Values[]): Held =>
  withDrafts({ project: projectOf(start), journal: EMPTY_PROJECT_EDIT_JOURNAL }, drafts)

/** Applies drafts one after the other, as the window does, and keeps them in the journal. */
function withDrafts({ project, journal }: Held, drafts: readonly Values[]): Held {
  const made = journal.at(-1)?.dirtyVersion ?? 0
  for (const [index, draft] of drafts.entries()) {
    const before = project
    const pkg = before.getPackage(game)
    const base = pkg?.masterDataResources.get(itemsId)
    if (pkg === undefined || base === undefined) throw new Error('the package holds the resource')
    const command = applyResourceEdit({ base, edited: resourceOf(draft) })
    const resource: StoredResourceEdit = Result.unwrap(command({ project, pkg, catalog: smallCatalog })).result
    const replay = replayOfResourceEdit(resource)
    project = Result.unwrap(replay(before))
    journal = ProjectEditJournal.append(journal, { dirtyVersion: made + index + 1, before, replay, resource }, true)
  }
  return { project, journal }
}

test.each<[string, Values, readonly Values[], Values, Values, boolean]>([
  ['another field', { price: 1 }, [{ price: 2 }], { price: 1, stack: 5 }, { price: 2, stack: 5 }, false],
  ['the same field', { price: 1 }, [{ price: 2 }], { price: 3 }, { price: 2 }, true],
  [
    'a value that was changed and taken back',
    { price: 1 },
    [{ price: 2 }, { price: 1 }],
    { price: 3 },
    { price: 3 },
    false,
  ],
  [
    'a field that the second edit took away',
    { price: 1 },
    [{ price: 2 }, {}],
    { price: 1, stack: 5 },
    { stack: 5 },
    false,
  ],
])('others change %s on disk', (_, start, drafts, onDisk, expected, isMasked) => {
  const { project, journal } = applied(start, drafts)
  expect(valuesIn(project)).toEqual(drafts.at(-1))
  const merged = replayed({ journal, disk: projectOf(onDisk), catalog: smallCatalog })
  expect(valuesIn(merged.project)).toEqual(expected)
  expect(merged.masked.length > 0).toBe(isMasked)
})

test('what others change in other fields is there whenever the journal has run again', () => {
  const values = fc.dictionary(fc.constantFrom('price', 'stack', 'name'), fc.integer({ min: 1, max: 3 }))
  const round = fc.record({ drafts: fc.array(values, { maxLength: 3 }), onDisk: values })
  fc.assert(
    fc.property(values, fc.array(round, { maxLength: 4 }), (start, rounds) => {
      let held: Held = { project: projectOf(start), journal: EMPTY_PROJECT_EDIT_JOURNAL }
      let read = start
      for (const { drafts, onDisk } of rounds) {
        held = withDrafts(held, drafts)
        const last = valuesIn(held.project)
        held = replayed({ ...held, disk: projectOf(onDisk), catalog: smallCatalog })
        const merged = valuesIn(held.project)
        for (const name of ['price', 'stack', 'name']) {
          expect(merged[name]).toBe(last[name] === read[name] ? onDisk[name] : last[name])
        }
        read = onDisk
      }
    }),
  )
})

test('edits of one resource are one entry of the journal, which keeps the project before the first', () => {
  const { journal } = applied({ price: 1 }, [{ price: 2 }, { price: 3 }, { price: 4 }])
  expect(journal).toMatchObject([{ dirtyVersion: 3, before: expect.anything() }])
  const [edit] = journal
  const second = { dirtyVersion: 4, before: projectOf({}), replay: null, resource: edit?.resource }
  // A save is writing the first one.
  expect(ProjectEditJournal.append(journal, second, false)).toHaveLength(2)
})

test('an edit of a resource that is gone is refused', () => {
  const edit = { base: resourceOf({}), edited: resourceOf({ price: 1 }) }
  expect(replayOfResourceEdit({ ...edit, packageId: game })(buildProject({ game: {} })).kind).toBe('failure')
})

test('a value that is chosen once more leaves the project as it is', () => {
  const project = projectOf({ price: 1 })
  const held = { project, journal: EMPTY_PROJECT_EDIT_JOURNAL }
  expect(withDrafts(held, [{ price: 1 }]).project).toBe(project)
})
