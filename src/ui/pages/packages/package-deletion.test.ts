import { expect, test } from 'vitest'
import type { ProjectEditJournal } from '#core/editing/journal/project-edit-journal.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { packageDeletion } from './package-deletion.ts'

const project = buildProject({
  game: { on: ['guilds', 'season-pass'] },
  guilds: { on: ['season-pass'] },
  'season-pass': { from: 'npm', on: ['chat'] },
  chat: { from: 'npm', on: ['emoji'] },
  emoji: { from: 'npm' },
})
const refs = (...ids: readonly string[]) => ids.map((id) => ({ packageId: id, packageName: id }))

test.each([
  ['guilds', { kind: 'possible', isOwn: true, isOnDisk: true, alsoRemoved: [], usedBy: refs('game') }],
  [
    'season-pass',
    {
      kind: 'possible',
      isOwn: false,
      isOnDisk: true,
      alsoRemoved: refs('chat', 'emoji'),
      usedBy: refs('game', 'guilds'),
    },
  ],
  ['emoji', { kind: 'needed', neededBy: refs('chat'), deleteFirst: refs('season-pass') }],
  ['gone', undefined],
])('what deleting %s does is known before', (id, expected) => {
  const deletion = packageDeletion(project, PackageId.trusted(id), [])
  expect(deletion).toEqual(expected && { pkg: refs(id)[0], ...expected })
})

test('a package that was never saved is told apart, also under another id', () => {
  const [oldId, newId] = [PackageId.trusted('clans'), PackageId.trusted('guilds')]
  const edit = { dirtyVersion: 1, replay: null }
  const renamed = { ...edit, before: buildProject({ clans: {} }), rename: { oldId, newId } }
  const deletionWith = (unsaved: ProjectEditJournal) => packageDeletion(project, newId, unsaved)
  expect(deletionWith([renamed])).toMatchObject({ isOnDisk: true })
  expect(deletionWith([{ ...edit, before: buildProject({}) }, renamed])).toMatchObject({ isOnDisk: false })
})
