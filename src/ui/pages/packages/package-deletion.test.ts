import { expect, test } from 'vitest'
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
  ['guilds', { kind: 'possible', isOwn: true, alsoRemoved: [], usedBy: refs('game') }],
  [
    'season-pass',
    { kind: 'possible', isOwn: false, alsoRemoved: refs('chat', 'emoji'), usedBy: refs('game', 'guilds') },
  ],
  ['emoji', { kind: 'needed', neededBy: refs('chat'), deleteFirst: refs('season-pass') }],
  ['gone', undefined],
])('what deleting %s does is known before', (id, expected) => {
  const deletion = packageDeletion(project, PackageId.trusted(id))
  expect(deletion).toEqual(expected && { pkg: refs(id)[0], ...expected })
})
