import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, relative } from 'node:path'
import type { Project } from '#core/model/project/project.ts'
import { toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { filesIn } from '#fixtures/project-folders.ts'
import { KnownState } from '#host/project-store/save/known-state.ts'
import { saveProjectFolder } from '#host/project-store/save/save-project-folder.ts'
import { pricedRowsOf, randomFrom, requireOneState, withPriceEverywhere } from './priced-project.ts'

/** What another program does at a random moment of a save. */
type Disturbance = {
  readonly name: string
  /** For the shell, in the folder of the project. */
  readonly script: string
  /**
   * It stands in the folder of the file, or in that of its package, from before the save on, and keeps standing there when
   * others take its place.
   */
  readonly standsIn?: 'folder' | 'package'
  /** It may take away what was saved, if it keeps it. */
  readonly stashes?: true
  /** Puts the text of $TEXT into $FILE. */
  readonly writes: boolean
}

export const DISTURBANCES: readonly Disturbance[] = [
  { name: 'the project folder is cleaned', script: 'git clean -fdxq', writes: false },
  {
    name: 'everything is committed',
    script: 'git add --all && git -c user.name=a -c user.email=a@b commit -qm all',
    writes: false,
  },
  { name: 'a file is written in place', script: 'cat "$TEXT" > "$FILE"', writes: true },
  { name: 'a file is replaced', script: 'cp "$TEXT" "$FILE.tmp" && mv "$FILE.tmp" "$FILE"', writes: true },
  {
    name: 'a formatter goes on in a folder of the project',
    script: 'cp "$TEXT" "$FILE.tmp" && mv "$FILE.tmp" "$FILE"',
    writes: true,
    standsIn: 'folder',
  },
  {
    name: 'a formatter goes on inside a package',
    script: 'cp "$TEXT" "$FILE.tmp" && mv "$FILE.tmp" "$FILE"',
    writes: true,
    standsIn: 'package',
  },
  {
    name: 'everything is stashed',
    script: 'git -c user.name=a -c user.email=a@b stash --quiet',
    writes: false,
    stashes: true,
  },
]

type DisturbedRounds = {
  /** Its rows have a price. */
  readonly project: Project
  readonly disturbance: Disturbance
  readonly rounds: number
  /** The same number disturbs after the same times, as far as the machine allows. */
  readonly seed: number
  /** Called after each round. */
  onRound?(outcome: string): void
}

/**
 * Saves while another program cleans the folder or writes a file of the project. Each time the project must open with
 * all rows of one save, and what the other program wrote must be in its place, or where the save says that it is. Gives
 * how often which outcome was met.
 */
export async function disturbSaves(given: DisturbedRounds): Promise<ReadonlyMap<string, number>> {
  const { project, disturbance, rounds, seed, onRound } = given
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-disturb-')))
  const projectDir = join(folder, 'project')
  const snapshotFile = join(folder, 'snapshot.json')
  const random = randomFrom(seed)
  const knownState = new KnownState()
  const met = new Map<string, number>()
  const save = (saved: Project) =>
    saveProjectFolder({ project: saved, projectDir, lockEntries: [], assertAuthorized() {}, knownState })
  try {
    execFileSync('git', ['init', '--quiet', projectDir])
    writeFileSync(snapshotFile, JSON.stringify(toProjectSnapshotDto(project)))
    const states = [withPriceEverywhere(snapshotFile, 1), withPriceEverywhere(snapshotFile, 2)] as const
    const rows = pricedRowsOf(states[0])?.rows ?? 0
    const begin = performance.now()
    await save(states[0])
    const saveMs = performance.now() - begin
    execFileSync('git', ['add', '--all'], { cwd: projectDir })
    if (disturbance.stashes) {
      execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', 'commit', '--quiet', '-m', 'all'], {
        cwd: projectDir,
      })
    }
    const files = Object.keys(filesIn(join(projectDir, 'packages'))).filter((path) => path.includes('/instances/'))

    for (let round = 1; round <= rounds; round += 1) {
      // Every other save changes nothing, so that it shares all files with the state before.
      const state = round % 4 < 2 ? states[0] : states[1]
      const file = join('packages', files[Math.floor(random() * files.length)] ?? '')
      const text = `${readFileSync(join(projectDir, file), 'utf8').trimEnd()}${' '.repeat(round)}\n`
      writeFileSync(join(folder, 'text'), text)
      const waitSeconds = (random() * saveMs * 1.2) / 1000
      const place = placeOf(disturbance, file)
      const other = spawn('sh', ['-c', `sleep ${waitSeconds}; ${disturbance.script}`], {
        cwd: join(projectDir, place),
        env: { ...process.env, FILE: relative(place, file), TEXT: join(folder, 'text') },
        stdio: 'ignore',
      })
      const [saved, [status]] = await Promise.all([save(state), once(other, 'exit')])

      const [warning] = saved.kind === 'success' ? saved.value.diagnostics : []
      const outcome = saved.kind === 'failure' ? saved.error.error.kind : (warning?.code ?? 'saved')
      met.set(outcome, (met.get(outcome) ?? 0) + 1)
      const places = [projectDir, warning?.metadata?.folder ?? projectDir]
      const isWritten = disturbance.writes && status === 0
      if (isWritten && !places.some((place) => hasText(join(place, file), text))) {
        throw new Error(`Round ${round}, seed ${seed}: what was written into ${file} is gone (${outcome})`)
      }
      // The next save knows what stands there now.
      const price = await requireOneState(projectDir, rows, { knownState, foreignRows: isWritten ? 1 : 0 })
      const savedPrice = saved.kind === 'success' ? pricedRowsOf(state)?.price : price
      if (disturbance.stashes && price !== savedPrice) {
        const stashed = mkdtempSync(join(folder, 'stashed-'))
        execFileSync('sh', ['-c', 'git archive "stash@{0}" | tar -x -C "$1"', 'sh', stashed], { cwd: projectDir })
        if ((await requireOneState(stashed, rows)) !== savedPrice) {
          throw new Error(`Round ${round}, seed ${seed}: what was saved is neither in the folder nor in the stash`)
        }
      }
      onRound?.(outcome)
    }
    return met
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

function placeOf({ standsIn }: Disturbance, file: string): string {
  if (standsIn === 'folder') return dirname(file)
  return standsIn === 'package' ? file.split('/').slice(0, 2).join('/') : '.'
}

const hasText = (path: string, text: string): boolean => existsSync(path) && readFileSync(path, 'utf8') === text
