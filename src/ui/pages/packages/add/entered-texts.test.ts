/*
 * Checks how texts typed or pasted into the fields are read: names into package ids, GitHub
 * addresses into repository, folder and version, and registry pages into package names. The
 * readers give undefined for what they cannot read, whereas withAddressTakenApart hands back its
 * input.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { readGitHubRepository, readGitHubVersion, withAddressTakenApart } from './github-address.ts'
import { readRegistryPackage } from './registry-package.ts'
import { suggestedPackageId } from './suggested-package-id.ts'

// Season Pass becomes season-pass; that and season-pass-2 are taken, so it gets 3. The id
// guilds.eu blocks guilds-eu although it is spelled differently, hence guilds-eu-2. A name without
// usable letters falls back to package.
test.each([
  ['Season Pass', 'season-pass-3'],
  ['Été & l’Hiver 2', 'ete-lhiver-2'],
  ['guilds.eu', 'guilds-eu-2'],
  ['ギルド', 'package'],
])('the name %s suggests the free id %s', (name, id) => {
  const taken = ['season-pass', 'Season_Pass', 'season-pass-2', 'guilds.eu'].map(PackageId.trusted)
  expect(suggestedPackageId(name, taken)).toBe(id)
})

/**
 * Four characters ten times make the 40 of a whole commit hash; the mixed case has to survive
 * reading.
 */
const commit = 'A1b2'.repeat(10)

// A branch such as main gives no version, while a tag or a whole commit does. A link to a
// package.json stands for the folder that holds it.
test.each([
  ['https://github.com/studio/guilds', 'studio/guilds', '', ''],
  ['github.com/studio/guilds.git', 'studio/guilds', '', ''],
  [' https://github.com/studio/kit/tree/main/packages/loot%20box/ ', 'studio/kit', 'packages/loot box', ''],
  ['https://github.com/studio/kit/tree/v1.4.0/loot', 'studio/kit', 'loot', 'v1.4.0'],
  ['https://github.com/studio/kit/releases/tag/v1.2.0', 'studio/kit', '', 'v1.2.0'],
  ['https://github.com/studio/kit/releases', 'studio/kit', '', ''],
  ['https://github.com/studio/kit/blob/main/packages/core/package.json', 'studio/kit', 'packages/core', ''],
  [`https://github.com/studio/kit/commit/${commit}`, 'studio/kit', '', commit],
])('the address %s fills the fields', (text, repository, folder, version) => {
  const fields = { repository: text, folder: '', version: '' }
  expect(withAddressTakenApart(fields)).toEqual({ repository, folder, version })
})

// Expects the very same object back, so folder and version already entered stay as they are.
test.each(['studio/guilds', 'https://github.com/studio', 'https://gitlab.com/studio/guilds', 'http://github.com/a/b'])(
  '%s is no address of a repository',
  (text) => {
    const fields = { repository: text, folder: 'loot', version: '1.4.0' }
    expect(withAddressTakenApart(fields)).toBe(fields)
  },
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
  // A branch name and a commit cut to seven characters are both refused.
  for (const text of ['develop', commit.slice(0, 7)]) expect(readGitHubVersion(text), text).toBeUndefined()
})

// The host may differ, but the path must be /package/ and the name, with nothing behind it but a
// slash.
test.each([
  ['season-pass', 'season-pass'],
  ['https://www.npmjs.com/package/season-pass', 'season-pass'],
  ['https://registry.studio.example/package/@studio/season-pass/', '@studio/season-pass'],
  ['https://www.npmjs.com/package/season-pass/v/1.4.0', undefined],
  ['https://www.npmjs.com/season-pass', undefined],
])('%s names the package %s of the registry', (text, packageName) => {
  expect(readRegistryPackage(text)?.packageName).toBe(packageName)
})
