/*
 * Times saving and loading a stored project of 30,000 rows against plain file work on the same
 * files. Whichever run comes first writes the project into a temporary folder, and later runs
 * reuse it along with one KnownState that saves and loads share. The runs return their own
 * milliseconds, so that this preparation stays out of them. The folder is made on import and stays
 * until removeBenchedProject is called.
 */
import { linkSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { Project } from '#core/model/project/project.ts'
import { largeProject, largeProjectType, withPriceInFirstRow } from '#fixtures/large-project.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { loadProjectFolder } from '#host/project-store/load/load-project-folder.ts'
import { KnownState } from '#host/project-store/save/known-state.ts'
import { saveProjectFolder } from '#host/project-store/save/save-project-folder.ts'
import type { Bench } from './ratio.ts'

const CHANGED = largeProjectType(1, 1)

const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-bench-')))
const projectDir = join(folder, 'project')
const knownState = new KnownState()
let project: Project | undefined
let price = 0

/** The stored files, below the project folder. */
let files: readonly string[] = []

/** Made with the first run, whose time does not count. */
async function storedProject(): Promise<Project> {
  if (project !== undefined) return project
  mkdirSync(projectDir)
  // Set before the save has ended, so runs must follow one another: an overlapping call would
  // return while the list of files is still empty.
  project = largeProject({ packages: 40, types: 400, rows: 30_000 })
  await save(project)
  // The list is taken once, and the floors rely on later saves keeping these files. The added 1
  // drops the separator, so "project/a/b.json" becomes "a/b.json".
  files = readdirSync(projectDir, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(projectDir.length + 1))
  return project
}

async function save(saved: Project): Promise<void> {
  const outcome = await saveProjectFolder({
    project: saved,
    projectDir,
    lockEntries: [],
    assertAuthorized() {},
    knownState,
  })
  // Failures come back as values; thrown here, they cannot pass for a fast save.
  if (outcome.kind === 'failure') throw new Error(outcome.error.error.message)
}

export const projectFolder: readonly Bench[] = [
  {
    name: 'a project of 30,000 rows saved after one changed cell',
    floorName: 'reading every stored file, linking it into a new folder and deleting that',
    bar: 3,
    rounds: 7,
    async floor() {
      await storedProject()
      const begin = performance.now()
      const copy = join(folder, 'copy')
      // The set makes a folder with many files just once, and a file at the top gives ".", which
      // is the copy itself.
      for (const path of new Set(files.map(dirname))) mkdirSync(join(copy, path), { recursive: true })
      for (const file of files) {
        readFileSync(join(projectDir, file))
        // A hard link needs both names on one file system, hence a copy beside the project.
        // Deleting the copy later removes only the second names.
        linkSync(join(projectDir, file), join(copy, file))
      }
      rmSync(copy, { recursive: true })
      return performance.now() - begin
    },
    async measured() {
      // Another price each time, so the save has a real change to write. The edit itself is made
      // before the clock starts.
      price += 1
      project = withPriceInFirstRow(await storedProject(), CHANGED, price)
      const begin = performance.now()
      await save(project)
      return performance.now() - begin
    },
  },
  {
    name: 'the same project loaded',
    floorName: 'reading every stored file and JSON.parse',
    bar: 6,
    rounds: 7,
    async floor() {
      await storedProject()
      const begin = performance.now()
      for (const file of files) JSON.parse(readFileSync(join(projectDir, file), 'utf8'))
      return performance.now() - begin
    },
    async measured() {
      await storedProject()
      const begin = performance.now()
      const loaded = await loadProjectFolder(projectDir, smallCatalog, { knownState })
      if (loaded.kind === 'failure') throw new Error(loaded.error.error.errors[0]?.message)
      return performance.now() - begin
    },
  },
]

export const removeBenchedProject = (): void => rmSync(folder, { recursive: true, force: true })
