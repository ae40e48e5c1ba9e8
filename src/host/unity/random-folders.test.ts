import {
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import fc from 'fast-check'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { generatedTextHash, UNITY_GENERATED_DIRECTORY } from '#codegen/emit/layout/file-layout.ts'
import { guidInMeta, metaText } from '#codegen/emit/layout/meta-text.ts'
import { folderGuid, isGeneratedGuid } from '#codegen/emit/layout/unity-guids.ts'
import { writeManagedFiles } from './managed-files.ts'
import { planManagedFiles } from './plan-files.ts'

/** How many changes the process may still make before it is killed; then nothing of it works any more. */
const life = vi.hoisted(() => ({ left: Number.POSITIVE_INFINITY }))
/** Whether no file can be renamed out of the folder in which a run prepares them. */
const mounts = vi.hoisted(() => ({ areApart: false }))

vi.mock('node:fs', async (importOriginal) => {
  const files = await importOriginal<typeof import('node:fs')>()
  const mortal = <Args extends unknown[], Value>(change: (...args: Args) => Value) =>
    ((...args: Args) => {
      life.left -= 1
      if (life.left < 0) throw new Error('killed')
      return change(...args)
    }) as never
  const { writeFileSync, renameSync, unlinkSync, mkdirSync, rmdirSync, rmSync, copyFileSync } = files
  return {
    ...files,
    writeFileSync: mortal(writeFileSync),
    renameSync: mortal((from: string, to: string) => {
      if (mounts.areApart && from.includes('.varn-writing/')) throw Object.assign(new Error(), { code: 'EXDEV' })
      renameSync(from, to)
    }),
    unlinkSync: mortal(unlinkSync),
    mkdirSync: mortal(mkdirSync),
    rmdirSync: mortal(rmdirSync),
    rmSync: mortal(rmSync),
    copyFileSync: mortal(copyFileSync),
  }
})

let root = ''
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'varn-unity-'))
})
afterEach(() => {
  life.left = Number.POSITIVE_INFINITY
  mounts.areApart = false
  rmSync(root, { recursive: true })
})

const FOLDERS = ['hero', 'shop', 'hero/Resources/Overlays/A', 'Mine', 'Mine/Inner']
const NAMES = ['Guild', 'Clan', 'Item', 'Rank']

/** A type or a row of the project under the name that it has now. */
type Thing = { readonly id: number; readonly name: string; readonly isAsset: boolean; readonly text: string }

const things = fc
  .uniqueArray(fc.record({ id: fc.nat(5), place: fc.nat(7), isAsset: fc.boolean(), text: fc.nat(2) }), {
    selector: ({ id }) => id,
  })
  .map((list) =>
    list.map(({ id, place, isAsset, text }): Thing => {
      const name = NAMES[place % 4] ?? ''
      return {
        id,
        isAsset,
        name: isAsset ? `hero/Resources/Overlays/A/${name}.asset` : `${place < 4 ? 'hero' : 'shop'}/${name}.cs`,
        text: `text ${text}`,
      }
    }),
  )
  .map((list) => [...new Map(list.map((thing) => [thing.name, thing])).values()])

const guidOf = ({ id }: Thing): string => folderGuid(`thing ${id}`)

async function update(generated: readonly Thing[]): Promise<boolean> {
  const texts = new Map(generated.map(({ text }) => [generatedTextHash(text), text]))
  const entries = generated.map((thing) => ({
    fileName: `${UNITY_GENERATED_DIRECTORY}/${thing.name}`,
    guid: guidOf(thing),
    hash: generatedTextHash(thing.text),
  }))
  const steps = planManagedFiles(root, entries)
  let step = steps.next()
  while (!step.done) step = steps.next()
  if (step.value.kind === 'failure') return false
  const written = await writeManagedFiles(step.value.value, (hash) => texts.get(hash))
  return written.kind === 'success' && written.value.length === 0
}

const at = (path: string): string => join(root, UNITY_GENERATED_DIRECTORY, path)

function pathsBelow(folder: string): readonly string[] {
  const names = lstatSync(folder, { throwIfNoEntry: false })?.isDirectory() ? readdirSync(folder) : []
  return names.flatMap((name) => [join(folder, name), ...pathsBelow(join(folder, name))])
}

const isFile = (path: string): boolean => lstatSync(path, { throwIfNoEntry: false })?.isFile() ?? false
const guidBeside = (path: string): string =>
  isFile(`${path}.meta`) ? (guidInMeta(readFileSync(`${path}.meta`, 'utf8')) ?? '') : ''

const isFree = (path: string): boolean => lstatSync(path, { throwIfNoEntry: false }) === undefined

function put(path: string, text: string, guid: string): void {
  if (!isFree(path) || !isFree(`${path}.meta`)) return
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
  writeFileSync(`${path}.meta`, metaText(path, guid))
}

function move(from: string, to: string): void {
  if (isFree(from) || !isFree(to) || !isFree(`${to}.meta`)) return
  mkdirSync(dirname(to), { recursive: true })
  renameSync(from, to)
  if (!isFree(`${from}.meta`)) renameSync(`${from}.meta`, `${to}.meta`)
}

type Place = { readonly of: number; readonly folder: string; readonly name: string }

const DEEDS: Readonly<Record<string, (place: Place, guid: string, generated: string) => void>> = {
  create: ({ folder, name }, guid) => put(at(`${folder}/My${name}.asset`), 'mine', guid),
  bringDefinition: ({ folder }, guid) => put(at(`${folder}/Game.asmdef`), '{}', guid),
  copy: ({ folder, name }, guid, generated) =>
    put(at(`${folder}/${name}.cs`), `${readFileSync(generated, 'utf8')} changed`, guid),
  move: ({ folder }, _, generated) => move(generated, at(folder) + generated.slice(generated.lastIndexOf('/'))),
  moveFolder: () => move(at('hero'), at('Old')),
  set({ of }, _, generated) {
    const meta = readFileSync(`${generated}.meta`, 'utf8')
    writeFileSync(`${generated}.meta`, meta.replace('userData: ', `userData: ${of}`))
  },
  loseMeta: (_, __, generated) => rmSync(`${generated}.meta`),
  link({ folder }) {
    mkdirSync(at(folder), { recursive: true })
    if (isFree(at(`${folder}/Link`))) symlinkSync(join(root, 'Outside'), at(`${folder}/Link`))
  },
}

/** What people and other programs do between two updates. */
const deeds = fc.array(
  fc.record({
    kind: fc.constantFrom(...Object.keys(DEEDS)),
    of: fc.nat(9),
    folder: fc.constantFrom(...FOLDERS),
    name: fc.constantFrom(...NAMES),
  }),
  { maxLength: 4 },
)

let deedCount = 0

function doDeed({ kind, ...place }: Place & { readonly kind: string }): void {
  const generated = pathsBelow(at('')).filter((path) => isFile(path) && isGeneratedGuid(guidBeside(path)))
  deedCount += 1
  const guid = generatedTextHash(`deed ${deedCount}`).slice(0, 32)
  const source = generated[place.of % Math.max(1, generated.length)]
  if (source !== undefined) DEEDS[kind]?.(place, guid, source)
}

/** All that no generator may touch, with its bytes. */
const filesOfPeople = (): readonly (readonly [string, string])[] =>
  pathsBelow(root).flatMap((path) => {
    const isGenerated = path.includes('.varn-writing') || isGeneratedGuid(guidBeside(path.replace(/\.meta$/, '')))
    return isGenerated || lstatSync(path).isDirectory() ? [] : [[path, contentOf(path)] as const]
  })

const contentOf = (path: string): string =>
  isFree(path) ? 'gone' : lstatSync(path).isSymbolicLink() ? readlinkSync(path) : readFileSync(path, 'utf8')

/** Each generated file has something beside it that no run may lose. */
function setAll(): void {
  for (const path of pathsBelow(at('')).filter((one) => one.endsWith('.meta'))) {
    const guid = guidBeside(path.slice(0, -5))
    const text = readFileSync(path, 'utf8')
    if (isGeneratedGuid(guid)) writeFileSync(path, text.replace('userData: \n', `userData: ${guid.slice(0, 4)}\n`))
  }
}

const settingsByGuid = (): ReadonlyMap<string, string> =>
  new Map(
    pathsBelow(at(''))
      .filter((path) => isFile(path) && isGeneratedGuid(guidBeside(path)))
      .map((path) => [guidBeside(path), /userData: *(.*)/.exec(readFileSync(`${path}.meta`, 'utf8'))?.[1] ?? '']),
  )

/** Unity gives one of two files with one GUID another one, and scenes lose it. */
function expectDistinctGuids(): void {
  const metas = pathsBelow(at('')).filter((path) => path.endsWith('.meta'))
  expect(new Set(metas.map((path) => guidBeside(path.slice(0, -5)))).size).toBe(metas.length)
}

function expectInPlace(generated: readonly Thing[]): void {
  expectDistinctGuids()
  const paths = pathsBelow(at('')).filter((path) => !path.endsWith('.meta'))
  for (const path of pathsBelow(at('')).filter((one) => one.endsWith('.meta'))) {
    if (isGeneratedGuid(guidBeside(path.slice(0, -5)))) expect(paths).toContain(path.slice(0, -5))
  }
  const files = paths.filter((path) => isFile(path) && isGeneratedGuid(guidBeside(path)))
  const found = new Map(files.map((path) => [guidBeside(path), path]))
  expect(files).toHaveLength(generated.length)
  for (const thing of generated) {
    const path = found.get(guidOf(thing)) ?? ''
    expect(readFileSync(path, 'utf8')).toBe(thing.text)
    expect(path.slice(path.lastIndexOf('/'))).toBe(thing.name.slice(thing.name.lastIndexOf('/')))
    // Outside of "Resources" Addressables have it.
    if (thing.isAsset && path.includes('/Resources/')) expect(path).toBe(at(thing.name))
  }
}

const rounds = fc.array(fc.record({ deeds, generated: things, lives: fc.array(fc.nat(60), { maxLength: 2 }) }), {
  minLength: 1,
  maxLength: 4,
})

test.each([
  ['in one', false],
  ['in a mounted', true],
])(
  'whatever people do %s folder and whenever a run is killed, the next one brings all in place and no file of people changes',
  async (_, areApart) => {
    mounts.areApart = areApart
    let succeeded = 0
    await fc.assert(
      fc.asyncProperty(rounds, async (steps) => {
        rmSync(root, { recursive: true, force: true })
        mkdirSync(join(root, 'Outside'), { recursive: true })
        writeFileSync(join(root, 'Outside/Guild.cs'), 'outside')
        for (const { deeds: done, generated, lives } of steps) {
          setAll()
          done.forEach(doDeed)
          const before = filesOfPeople()
          const settings = settingsByGuid()
          for (const left of lives) {
            life.left = left
            await update(generated).catch(() => {})
            life.left = Number.POSITIVE_INFINITY
            expectDistinctGuids()
          }
          const isWritten = await update(generated)
          expect(before.map(([path]) => [path, contentOf(path)])).toEqual(before)
          if (!isWritten) continue
          succeeded += 1
          expectInPlace(generated)
          const kept = settingsByGuid()
          for (const [guid, setting] of settings) expect(kept.get(guid) ?? setting).toBe(setting)
        }
      }),
      { numRuns: 100 },
    )
    expect(succeeded).toBeGreaterThan(50)
  },
)
