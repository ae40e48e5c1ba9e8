import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { readGitHubAddress, readGitHubRepository, readGitHubVersion } from './github-address.ts'
import { suggestedPackageId } from './suggested-package-id.ts'

test.each([
  ['Season Pass', 'season-pass-3'],
  ['Été & l’Hiver 2', 'ete-lhiver-2'],
  ['guilds.eu', 'guilds-eu-2'],
  ['ギルド', 'package'],
])('the name %s suggests the free id %s', (name, id) => {
  const taken = ['season-pass', 'Season_Pass', 'season-pass-2', 'guilds.eu'].map(PackageId.trusted)
  expect(suggestedPackageId(name, taken)).toBe(id)
})

const commit = 'A1b2'.repeat(10)

test.each([
  ['https://github.com/studio/guilds', 'studio/guilds', '', ''],
  ['github.com/studio/guilds.git', 'studio/guilds', '', ''],
  [' https://github.com/studio/kit/tree/main/packages/loot%20box/ ', 'studio/kit', 'packages/loot box', ''],
  ['https://github.com/studio/kit/tree/v1.4.0/loot', 'studio/kit', 'loot', 'v1.4.0'],
  [`https://github.com/studio/kit/commit/${commit}`, 'studio/kit', '', commit],
])('the address %s fills the fields', (text, repository, folder, ref) => {
  expect(readGitHubAddress(text)).toEqual({ repository, folder, ref })
})

test.each(['studio/guilds', 'https://github.com/studio', 'https://gitlab.com/studio/guilds', 'http://github.com/a/b'])(
  '%s is no address of a repository',
  (text) => expect(readGitHubAddress(text)).toBeUndefined(),
)

test('a repository has two names; a version is a range, a whole commit or nothing', () => {
  expect(readGitHubRepository(' studio/guilds ')).toEqual({ kind: 'github', owner: 'studio', repo: 'guilds' })
  for (const text of ['studio', 'studio/', 'studio/kit/loot', 'stu dio/kit']) {
    expect(readGitHubRepository(text), text).toBeUndefined()
  }
  expect([' ', '^1.4.0', 'v1.4.0', commit].map(readGitHubVersion)).toEqual([
    {},
    { versionRange: '^1.4.0' },
    { versionRange: 'v1.4.0' },
    { commitSha: commit },
  ])
  for (const text of ['develop', commit.slice(0, 7)]) expect(readGitHubVersion(text), text).toBeUndefined()
})
