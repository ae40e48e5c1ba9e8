/*
 * Runs the Unity host functions against real files in a temporary folder: inspecting a project,
 * updating its packages, and writing the environment asset. Before each test a new folder is made,
 * and it is deleted afterwards, so no test sees the files of another. The registry is played by
 * functions that are passed in, so no test needs a network. The parser of verification records is
 * checked on plain objects, without files.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { writeFilesIn } from '#fixtures/project-folders.ts'
import { ENVIRONMENT_FILE, writeUnityEnvironmentAsset } from './environment-file.ts'
import { inspectUnityProject } from './unity-project.ts'
import { fetchUpmLatestVersion } from './unity-registry.ts'
import { updateUnityProjectInDirectory } from './update-project.ts'
import { parseUnityVerificationRecord } from './verification-record.ts'

let folder = ''
beforeEach(() => {
  // The temporary folder may lie behind a link, as on macOS. Resolving it first lets returned
  // paths be compared with ones joined from this folder.
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-unity-')))
})
afterEach(() => rmSync(folder, { recursive: true }))

const VERSION = 'ProjectSettings/ProjectVersion.txt'
const MANIFEST = 'Packages/manifest.json'
/**
 * The least that an inspection accepts. Tests spread it and override single files, so a refusal
 * comes from the one thing they changed.
 */
const PROJECT = { [VERSION]: 'm_EditorVersion: 2021.3.5f1\n', [MANIFEST]: '{ "dependencies": {} }' }

// The order of the checks shows here: an empty version file beside a missing manifest is reported
// as a missing file, since the version is parsed only once both are read. In the merge case the
// line with the revision must not stand in for the empty one. 2021.1 is refused because its major
// number equals that of 2021.2 and its minor number is lower.
test.each<[string, Readonly<Record<string, string>>, object]>([
  ['another folder', { 'a.txt': '' }, { kind: 'filesMissing', files: [VERSION, MANIFEST] }],
  ['a project without its list of packages', { [VERSION]: '' }, { kind: 'filesMissing', files: [MANIFEST] }],
  [
    'a project whose version was lost in a merge',
    { ...PROJECT, [VERSION]: 'm_EditorVersion:\nm_EditorVersionWithRevision: 2021.3.5f1 (e1)\n' },
    { kind: 'versionMissing' },
  ],
  [
    'a project of an old Unity',
    { ...PROJECT, [VERSION]: 'm_EditorVersion: 2021.1.9f1' },
    { kind: 'versionTooOld', version: '2021.1.9f1', lowest: '2021.2' },
  ],
  [
    'a damaged list of packages',
    { ...PROJECT, [MANIFEST]: '{' },
    { kind: 'manifestInvalid', problem: { kind: 'notJson' } },
  ],
])('%s takes no generated code', async (_, files, refusal) => {
  writeFilesIn(folder, files)
  expect(await inspectUnityProject(folder)).toMatchObject({ kind: 'failure', error: refusal })
})

test.skipIf(process.platform === 'win32')('a version that leads to a device without end is not read', async () => {
  writeFilesIn(folder, PROJECT)
  // A link cannot be made where a file already exists. The status check follows the link, finds no
  // regular file and throws before any read, which would never end on this device.
  rmSync(join(folder, VERSION))
  symlinkSync('/dev/zero', join(folder, VERSION))
  expect(await inspectUnityProject(folder)).toMatchObject({ kind: 'failure', error: { kind: 'fileUnreadable' } })
})

test('an update brings the packages that the code needs, and names those that nobody could find', async () => {
  const text = '{\n  "dependencies": {\n    "com.sdk.core": "1.2.0"\n  }\n}\n'
  writeFilesIn(folder, { ...PROJECT, [MANIFEST]: text, 'Packages/com.sdk.own/package.json': '{}' })
  // One package for each outcome: "core" is listed but too old, "own" lies in the project's
  // Packages folder, "new" is known to the registry, and "lost" is found nowhere.
  const required = ['core', 'own', 'new', 'lost'].map((name) => ({
    packageName: `com.sdk.${name}`,
    minimumVersion: '1.3.0',
  }))
  const update = (isAgreed: boolean) =>
    updateUnityProjectInDirectory({
      folder,
      files: [],
      textOf: () => undefined,
      required,
      versions: {
        registry: 'https://packages.sdk',
        latestVersion: async (name) => (name === 'com.sdk.new' ? '2.0.0' : undefined),
      },
      confirm: async () => isAgreed,
      assertCurrent() {},
    })
  // Without consent the manifest must stay the same to the character, so the text is compared and
  // not the parsed content.
  expect(await update(false)).toEqual({ kind: 'cancelled' })
  expect(readFileSync(join(folder, MANIFEST), 'utf8')).toBe(text)
  expect(await update(true)).toMatchObject({ kind: 'success', packagesToAdd: ['com.sdk.lost'] })
  // "own" is not added although the manifest lacks it, and "lost" is only named in the result. The
  // new registry's scopes hold just the package it has to give.
  expect(JSON.parse(readFileSync(join(folder, MANIFEST), 'utf8'))).toEqual({
    dependencies: { 'com.sdk.core': '1.3.0', 'com.sdk.new': '2.0.0' },
    scopedRegistries: [{ name: 'KVX', url: 'https://packages.sdk', scopes: ['com.sdk.new'] }],
  })
  // The manifest now satisfies "core" and "new", and its being read-only must not make a repeated
  // update fail.
  chmodSync(join(folder, MANIFEST), 0o444)
  expect(await update(true)).toMatchObject({ kind: 'success' })
})

test.each<[string, () => Response, object]>([
  ['a version', () => Response.json({ 'dist-tags': { latest: '1.4.0' } }), { kind: 'success', value: '1.4.0' }],
  [
    'no version',
    () => Response.json({ 'dist-tags': {} }),
    { error: { message: expect.stringContaining('no valid latest') } },
  ],
  [
    'an error',
    () => new Response('', { status: 404 }),
    { error: { message: 'KVX UPM registry returned HTTP 404 for @a/b' } },
  ],
])('a registry that answers with %s', async (_, answer, expected) => {
  const request: typeof fetch = async (address) => {
    // The slash of a scoped name is encoded, so that the name stays one segment of the path. A
    // mismatch here is thrown inside the fetching function, which turns it into a refusal; the
    // comparison below then fails.
    expect(address).toBe('https://packages.sdk/%40a%2Fb')
    return answer()
  }
  expect(await fetchUpmLatestVersion('https://packages.sdk', '@a/b', request)).toMatchObject(expected)
})

const revisions = { unityArtifactRevision: 'a'.repeat(64), deploymentArtifactRevision: 'b'.repeat(64) }
const record = { schemaVersion: 1, ...revisions, verifiedAt: '2026-01-05T10:00:00Z', message: 'CS0101' }

// "compiling" contradicts a compilation that has passed, and "completed" needs both stages passed.
// For "failed", the stage is derived: "compile" while compilation has not passed, otherwise
// "playMode".
test.each<[string, boolean, boolean, object | undefined]>([
  ['compiling', false, false, { phase: 'compiling' }],
  ['compiling', true, false, undefined],
  ['runningPlayMode', true, false, { phase: 'runningPlayMode' }],
  ['completed', true, false, undefined],
  ['completed', true, true, { phase: 'completed' }],
  ['failed', false, false, { phase: 'failed', failedStage: 'compile', message: 'CS0101' }],
  ['failed', true, false, { phase: 'failed', failedStage: 'playMode', message: 'CS0101' }],
  ['other', false, false, undefined],
])(
  'the record "%s" counts only where it fits what has passed (%s, %s)',
  (phase, compilationPassed, playModePassed, kept) => {
    // The message is stored with every phase, yet the expected results hold it only for "failed".
    const stored = { ...record, phase, compilationPassed, playModePassed }
    const { verifiedAt } = record
    expect(parseUnityVerificationRecord(stored)).toEqual(kept && { ...revisions, verifiedAt, ...kept })
    // Each damage alone must make the record void, even where its phase fits.
    for (const damage of [
      { schemaVersion: 2 },
      { message: 'x'.repeat(2001) },
      { unityArtifactRevision: 'a' },
      { verifiedAt: '' },
    ]) {
      expect(parseUnityVerificationRecord({ ...stored, ...damage })).toBeUndefined()
    }
  },
)

test('the environment of the game is written once Unity has the SDK, and only its values change later', async () => {
  writeFilesIn(folder, { ...PROJECT, 'Assets/a.txt': '' })
  const environment = { name: 'hero', region: 'eu', clientId: 'id', clientSecret: 'secret' }
  expect(await writeUnityEnvironmentAsset(folder, environment)).toMatchObject({ error: { kind: 'neverOpened' } })
  const guid = 'c'.repeat(32)
  // The asset refers to the SDK's script by the GUID in this ".meta" file. Until it exists there
  // is nothing to refer to, hence the refusal above.
  writeFilesIn(folder, { 'Library/PackageCache/sdk@1.0.0/Runtime/KvxEnvironment.cs.meta': `guid: ${guid}\n` })
  const path = Result.unwrap(await writeUnityEnvironmentAsset(folder, environment))
  expect(path).toBe(join(folder, ENVIRONMENT_FILE))
  const written = readFileSync(path, 'utf8')
  expect(written).toContain(`guid: ${guid}, type: 3}`)
  await writeUnityEnvironmentAsset(folder, { ...environment, clientSecret: 'other' })
  // The quotes limit the replacement to the value, so the field name "clientSecret" is not
  // touched. All other text must equal the first writing.
  expect(readFileSync(path, 'utf8')).toBe(written.replace("'secret'", "'other'"))
})

test('the SDK is also found in a folder that the list of packages names', async () => {
  // Such paths start at the Packages folder: from "game/Packages", "../../sdk" leads to the folder
  // beside "game". The archive comes first and is a file, so the search has to get past it.
  const manifest = { dependencies: { 'com.kvx.archive': 'file:sdk.tgz', 'com.kvx.sdk': 'file:../../sdk' } }
  writeFilesIn(folder, {
    'sdk/Runtime/KvxEnvironment.cs.meta': `guid: ${'d'.repeat(32)}\n`,
    'game/Assets/a.txt': '',
    'game/Packages/sdk.tgz': '',
    [`game/${VERSION}`]: PROJECT[VERSION],
    [`game/${MANIFEST}`]: JSON.stringify(manifest),
  })
  const environment = { name: 'hero', region: 'eu', clientId: 'id', clientSecret: 'secret' }
  const path = Result.unwrap(await writeUnityEnvironmentAsset(join(folder, 'game'), environment))
  expect(readFileSync(path, 'utf8')).toContain(`guid: ${'d'.repeat(32)}, type: 3}`)
})

test('an environment that Unity has stored as bytes stays as it is', async () => {
  writeFilesIn(folder, { ...PROJECT, 'Packages/sdk/KvxEnvironment.cs.meta': `guid: ${'d'.repeat(32)}\n` })
  mkdirSync(join(folder, 'Assets'))
  const environment = { name: 'hero', region: 'eu', clientId: 'id', clientSecret: 'secret' }
  // The second sample begins like a text asset, but the byte 0xFF never occurs in UTF-8. Decoding
  // and rewriting it would lose that byte.
  for (const bytes of [Buffer.from([0, 0, 200, 255, 0, 17]), Buffer.from('%YAML 1.1\n\xff', 'latin1')]) {
    writeFileSync(join(folder, ENVIRONMENT_FILE), bytes)
    expect(await writeUnityEnvironmentAsset(folder, environment)).toEqual(
      Result.failure({ kind: 'notText', file: ENVIRONMENT_FILE }),
    )
    expect(readFileSync(join(folder, ENVIRONMENT_FILE))).toEqual(bytes)
  }
})
