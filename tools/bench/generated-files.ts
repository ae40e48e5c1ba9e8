/*
 * Times how long a generated folder takes to update when it already holds the same 30,000 files,
 * against writing them into an empty folder. The list of files and their texts is made once at
 * load and serves both sides. Each folder is a temporary one, noted in `made` and removed when the
 * process ends.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { generatedTextHash } from '#codegen/emit/layout/file-layout.ts'
import { folderGuid } from '#codegen/emit/layout/unity-guids.ts'
import { updateGeneratedFolder } from '#host/unity/update-folder.ts'
import type { Bench } from './ratio.ts'

/** As many as a large game has, most of them assets. */
const FILES = 30_000

/**
 * The files carry only a hash, and the update asks for a text through it, so each hash in `files`
 * needs its entry here.
 */
const texts = new Map<string, string>()
const files = Array.from({ length: FILES }, (_, index) => {
  const text = `asset ${index}\n`.repeat(60)
  const hash = generatedTextHash(text)
  texts.set(hash, text)
  // Spreads the files over folders: index 401 becomes `p1/Resources/Overlays/T1/row401.asset`. The
  // full index at the end keeps the names distinct.
  const name = `p${index % 40}/Resources/Overlays/T${index % 400}/row${index}.asset`
  return { fileName: `Assets/VarnGenerated/${name}`, guid: folderGuid(name), hash }
})

/** Gives the milliseconds. */
async function update(folder: string): Promise<number> {
  const start = performance.now()
  const reply = await updateGeneratedFolder({ folder, files, textOf: (hash) => texts.get(hash) })
  if (reply.kind !== 'success') throw new Error(`The files were not written: ${reply.kind}`)
  return performance.now() - start
}

const made: string[] = []
// Handlers of `exit` cannot wait for promises, hence the synchronous removal.
process.on('exit', () => {
  for (const folder of made) rmSync(folder, { recursive: true, force: true })
})

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'varn-bench-files-'))
  made.push(folder)
  return folder
}

let updated: string | undefined

export const generatedFiles: Bench = {
  name: 'update a Unity project in which nothing differs',
  floorName: 'writing the same files into an empty one',
  bar: 1,
  rounds: 3,
  // A new folder for each call, because after one update it is no longer empty.
  floor: () => update(newFolder()),
  async measured() {
    // The first call fills the folder and drops that time; later calls find it filled.
    if (updated === undefined) {
      updated = newFolder()
      await update(updated)
    }
    return update(updated)
  },
}
