import {
  chmodSync,
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { generatedTextHash } from '#codegen/emit/layout/file-layout.ts'
import { guidInMeta, metaText } from '#codegen/emit/layout/meta-text.ts'
import { folderGuid } from '#codegen/emit/layout/unity-guids.ts'
import type { UnityRefusal } from '#core/contract/unity-channels.ts'
import { nativeTextHash } from './generated-folder.ts'
import { missingTexts, writeManagedFiles } from './managed-files.ts'
import { planManagedFiles } from './plan-files.ts'

let root = ''
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'varn-unity-'))
})
afterEach(() => rmSync(root, { recursive: true }))

const GENERATED = 'Assets/VarnGenerated'
/** A GUID that follows from a name, as each thing of a project has one. */
const guidOf = folderGuid

type Generated = Readonly<Record<string, { readonly of: string; readonly text: string }>>

type Done = { readonly changed: string[]; readonly removed: string[]; readonly failed?: readonly string[] }

/**
 * Generates the files, by their names below the folder of generated ones. Others do `meanwhile` when all texts are
 * written and none is in its place.
 */
async function update(files: Generated, meanwhile?: () => void): Promise<Done | UnityRefusal> {
  const texts = new Map(Object.values(files).map(({ text }) => [generatedTextHash(text), text]))
  const entries = Object.entries(files).map(([name, { of, text }]) => ({
    fileName: `${GENERATED}/${name}`,
    guid: guidOf(of),
    hash: generatedTextHash(text),
  }))
  const steps = planManagedFiles(root, entries)
  let step = steps.next()
  while (!step.done) step = steps.next()
  if (step.value.kind === 'failure') return step.value.error
  const plan = step.value.value
  expect(missingTexts(plan, (hash) => texts.get(hash))).toEqual([])
  const written = await writeManagedFiles(plan, (hash) => texts.get(hash), meanwhile)
  if (written.kind === 'failure') return written.error
  const below = ({ path }: { readonly path: string }) => path.slice(GENERATED.length + 1)
  const failed = written.value.map(({ fileName }) => below({ path: fileName }))
  return { changed: plan.changed.map(below), removed: plan.removed.map(below), ...(failed.length > 0 && { failed }) }
}

const write = (name: string, text: string): void => {
  const path = join(root, GENERATED, name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
}
const read = (name: string): string => readFileSync(join(root, GENERATED, name), 'utf8')
const metaOf = (name: string): string => read(`${name}.meta`)
const allFiles = (): string[] =>
  existsSync(join(root, GENERATED))
    ? readdirSync(join(root, GENERATED), { recursive: true, encoding: 'utf8' }).sort()
    : []

const GUILD = { of: 'guild', text: 'class Guild' }

test('a second update with the same texts touches nothing, whatever line ends Git has made', async () => {
  expect(await update({ 'social/Guild.cs': GUILD, 'README.md': { of: 'guide', text: 'a\nb\n' } })).toEqual({
    changed: ['social/Guild.cs', 'README.md'],
    removed: [],
  })
  expect(allFiles()).toEqual([
    'README.md',
    'README.md.meta',
    'social',
    'social.meta',
    'social/Guild.cs',
    'social/Guild.cs.meta',
  ])
  expect(readdirSync(root)).toEqual(['Assets'])
  write('README.md', 'a\r\nb\r\n')
  const times = () => allFiles().map((name) => lstatSync(join(root, GENERATED, name)).mtimeMs)
  const before = times()
  const again = await update({ 'social/Guild.cs': GUILD, 'README.md': { of: 'guide', text: 'a\nb\n' } })
  expect(again).toEqual({ changed: [], removed: [] })
  expect(times()).toEqual(before)
})

test('a file keeps its GUID and what people have set beside it when its name changes', async () => {
  await update({ 'social/Guild.cs': GUILD, 'social/Clan.cs': { of: 'clan', text: 'class Clan' } })
  const settings = metaOf('social/Guild.cs').replace('executionOrder: 0', 'executionOrder: 7')
  write('social/Guild.cs.meta', settings)
  // The two types swap their names.
  await update({
    'social/Clan.cs': { of: 'guild', text: 'class Clan' },
    'social/Guild.cs': { of: 'clan', text: 'class Guild' },
  })
  expect(metaOf('social/Clan.cs')).toBe(settings)
  expect(guidInMeta(metaOf('social/Guild.cs'))).toBe(guidOf('clan'))
  expect([read('social/Clan.cs'), read('social/Guild.cs')]).toEqual(['class Clan', 'class Guild'])
})

test('a renamed file keeps what people have set beside it when the run is killed between the two', async () => {
  await update({ 'social/Guild.cs': GUILD })
  write('social/Guild.cs.meta', metaOf('social/Guild.cs').replace('executionOrder: 0', 'executionOrder: 77'))
  const renamed = { 'social/Clan.cs': { of: 'guild', text: 'class Clan' } }
  // A killed process cleans up nothing: the folder with the prepared texts is there afterwards.
  const prepared = join(root, '.varn-writing')
  const killed = join(root, 'killed')
  await update(renamed, () => cpSync(prepared, killed, { recursive: true }))
  rmSync(join(root, GENERATED), { recursive: true })
  renameSync(killed, prepared)
  await update(renamed)
  expect(metaOf('social/Clan.cs')).toContain('executionOrder: 77')
  expect(existsSync(prepared)).toBe(false)
})

test('a script that was moved stays there, also with another name; an asset goes where the game looks for it', async () => {
  const asset = { of: 'red', text: 'red' }
  await update({ 'social/Guild.cs': GUILD, 'social/Resources/red.asset': asset })
  for (const name of ['Guild.cs', 'Guild.cs.meta', 'Resources/red.asset', 'Resources/red.asset.meta']) {
    write(`Mine/${name}`, read(`social/${name}`))
    rmSync(join(root, GENERATED, 'social', name))
  }
  await update({ 'social/Clan.cs': { of: 'guild', text: 'class Clan' }, 'social/Resources/red.asset': asset })
  expect(allFiles().filter((name) => /\.(?:cs|asset)$/.test(name))).toEqual([
    'Mine/Clan.cs',
    'social/Resources/red.asset',
  ])
})

test('assets that Unity has moved out of "Resources" stay there, and new ones of their class go beside them', async () => {
  const asset = (row: string, type = 'Item') => ({
    [`shop/Resources/Overlays/${type}Entry/${row}.asset`]: { of: `${type} ${row}`, text: row },
  })
  await update({ ...asset('horn'), ...asset('red', 'Guild') })
  renameSync(join(root, GENERATED, 'shop/Resources/Overlays/ItemEntry.meta'), join(root, 'ItemEntry.meta'))
  mkdirSync(join(root, GENERATED, 'shop/Resources_moved/Overlays'), { recursive: true })
  const [from, to] = ['Resources', 'Resources_moved'].map((name) =>
    join(root, GENERATED, `shop/${name}/Overlays/ItemEntry`),
  )
  renameSync(from ?? '', to ?? '')
  const assets = () => allFiles().filter((name) => name.endsWith('.asset'))
  expect(await update({ ...asset('horn'), ...asset('red', 'Guild') })).toEqual({ changed: [], removed: [] })
  await update({ ...asset('horn'), ...asset('sword'), ...asset('red', 'Guild'), ...asset('blue', 'Guild') })
  expect(assets()).toEqual([
    'shop/Resources/Overlays/GuildEntry/blue.asset',
    'shop/Resources/Overlays/GuildEntry/red.asset',
    'shop/Resources_moved/Overlays/ItemEntry/horn.asset',
    'shop/Resources_moved/Overlays/ItemEntry/sword.asset',
  ])
  // Also when all rows are new ones.
  await update(asset('bow'))
  expect(assets()).toEqual(['shop/Resources_moved/Overlays/ItemEntry/bow.asset'])
})

test('the folder of a package is called as the package is', async () => {
  await update({ 'social/Guild.cs': GUILD })
  await update({ 'clans/Guild.cs': GUILD })
  expect(allFiles()).toEqual(['clans', 'clans.meta', 'clans/Guild.cs', 'clans/Guild.cs.meta'])
})

test('what is no longer generated goes with its folder, and files of people keep theirs', async () => {
  await update({
    'social/Guild.cs': GUILD,
    'shop/Item.cs': { of: 'item', text: 'class Item' },
    'shop/Resources/a.asset': { of: 'a', text: 'a' },
  })
  write('social/Helper.cs', 'class Helper')
  write('shop/.DS_Store', '')
  expect(await update({ 'README.md': { of: 'guide', text: 'guide' } })).toEqual({
    changed: ['README.md'],
    removed: ['shop/Item.cs', 'shop/Resources/a.asset', 'social/Guild.cs'],
  })
  expect(allFiles()).toEqual(['README.md', 'README.md.meta', 'social', 'social.meta', 'social/Helper.cs'])
})

test.each<[string, () => void, string[]]>([
  ['a script', () => write('social/Guild.cs', 'mine'), ['social/Guild.cs']],
  [
    'a copy with changes',
    () => {
      write('social/Guild.cs', 'class Guild // mine')
      write('social/Guild.cs.meta', metaText('Guild.cs', '0123456789abcdef0123456789abcdef'))
    },
    ['social/Guild.cs'],
  ],
  [
    'a file beside the script that is too large to be read',
    () => {
      write('social/Guild.cs.meta', '')
      truncateSync(join(root, GENERATED, 'social/Guild.cs.meta'), 3 * 2 ** 30)
    },
    ['social/Guild.cs.meta'],
  ],
  ['a folder', () => write('social/Guild.cs/a.txt', ''), ['social/Guild.cs']],
  ['a file in place of a folder', () => write('social', ''), ['social']],
  ['a script that differs in letter case', () => write('social/guild.cs', 'mine'), ['social/guild.cs']],
  [
    'a link to another folder',
    () => {
      write('a.txt', '')
      symlinkSync(mkdtempSync(join(root, 'elsewhere-')), join(root, GENERATED, 'social'))
    },
    ['social'],
  ],
])('%s of other people is named and stays', async (_, make, names) => {
  make()
  const before = allFiles()
  expect(await update({ 'README.md': { of: 'guide', text: 'guide' }, 'social/Guild.cs': GUILD })).toEqual({
    kind: 'filesInTheWay',
    files: names.map((name) => `${GENERATED}/${name}`),
    generated: [],
    replacedGuids: [],
  })
  expect(allFiles()).toEqual(before)
})

test.each(['Assets/Scripts', 'Packages/com.studio.game'])(
  'a script that was moved to %s is asked back, since Unity would have it twice',
  async (folder) => {
    await update({ 'social/Guild.cs': GUILD })
    const place = join(root, folder)
    mkdirSync(place, { recursive: true })
    cpSync(join(root, GENERATED, 'social'), join(place, 'Backup~'), { recursive: true })
    for (const name of ['Guild.cs', 'Guild.cs.meta'])
      renameSync(join(root, GENERATED, 'social', name), join(place, name))
    const before = allFiles()
    expect(await update({ 'social/Guild.cs': GUILD })).toEqual({
      kind: 'movedOut',
      folder: GENERATED,
      files: [`${folder}/Guild.cs`],
    })
    expect(allFiles()).toEqual(before)
    // Unity has given a copy a GUID of its own.
    writeFileSync(join(place, 'Guild.cs.meta'), metaText('Guild.cs', '0123456789abcdef0123456789abcdef'))
    expect(await update({ 'social/Guild.cs': GUILD })).toMatchObject({ changed: ['social/Guild.cs'] })
  },
)

test('files that have lost what stands beside them are taken over while nobody has changed them', async () => {
  await update({ 'social/Guild.cs': GUILD })
  rmSync(join(root, GENERATED, 'social/Guild.cs.meta'))
  expect(await update({ 'social/Guild.cs': GUILD })).toEqual({ changed: ['social/Guild.cs'], removed: [] })
  expect(guidInMeta(metaOf('social/Guild.cs'))).toBe(guidOf('guild'))
})

test.each(['', '\0\0'])(
  'files of which a power cut has left %j are generated again, with their GUIDs',
  async (nothing) => {
    await update({ 'social/Guild.cs': GUILD, 'social/Clan.cs': { of: 'clan', text: 'class Clan' } })
    const before = allFiles()
    for (const name of ['Guild.cs', 'Guild.cs.meta', 'Clan.cs.meta']) write(`social/${name}`, nothing)
    rmSync(join(root, GENERATED, 'social/Clan.cs'))
    expect(
      await update({ 'social/Guild.cs': GUILD, 'social/Clan.cs': { of: 'clan', text: 'class Clan' } }),
    ).toMatchObject({
      removed: [],
    })
    expect(allFiles()).toEqual(before)
  },
)

test('a merge conflict beside a file is solved by generating again', async () => {
  await update({ 'social/Guild.cs': GUILD })
  const meta = metaOf('social/Guild.cs')
  write('social/Guild.cs.meta', meta.replace('MonoImporter', '<<<<<<< HEAD\nMonoImporter'))
  await update({ 'social/Guild.cs': GUILD })
  expect(metaOf('social/Guild.cs')).toBe(meta)
})

test('a write-protected file is neither replaced nor deleted', async () => {
  await update({ 'social/Guild.cs': GUILD, 'social/Clan.cs': { of: 'clan', text: 'class Clan' } })
  for (const name of ['Guild', 'Clan']) chmodSync(join(root, GENERATED, `social/${name}.cs`), 0o444)
  expect(await update({ 'social/Guild.cs': { of: 'guild', text: 'new' } })).toEqual({
    kind: 'writeProtected',
    files: [`${GENERATED}/social/Clan.cs`, `${GENERATED}/social/Guild.cs`],
  })
  expect(read('social/Guild.cs')).toBe('class Guild')
})

test('what others put in the place of a file while it is written stays', async () => {
  await update({ 'social/Guild.cs': GUILD, 'social/Clan.cs': { of: 'clan', text: 'class Clan' } })
  const switchBranch = () => {
    for (const name of ['Guild', 'Role']) {
      write(`social/${name}.cs`, 'mine')
      write(`social/${name}.cs.meta`, metaText(`${name}.cs`, '0123456789abcdef0123456789abcdef'))
    }
  }
  const next = { 'social/Guild.cs': { of: 'guild', text: 'new' }, 'social/Role.cs': { of: 'role', text: 'class Role' } }
  expect(await update(next, switchBranch)).toMatchObject({ failed: ['social/Guild.cs', 'social/Role.cs'] })
  expect([read('social/Guild.cs'), read('social/Role.cs')]).toEqual(['mine', 'mine'])
  expect(await update(next)).toMatchObject({ kind: 'filesInTheWay' })

  rmSync(join(root, GENERATED), { recursive: true })
  await update({ 'social/Guild.cs': GUILD })
  expect(await update({}, switchBranch)).toMatchObject({ failed: ['social/Guild.cs'] })
  expect(read('social/Guild.cs')).toBe('mine')
})

test.each(['', 'class A {}\r\n}\r', '体力 🎮', 'half \ud83c'])('window and host give %j the same hash', (text) => {
  expect(nativeTextHash(text)).toBe(generatedTextHash(text))
})
