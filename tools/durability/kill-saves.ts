import { fork } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { Project } from '#core/model/project/project.ts'
import { toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { openAsTold } from '#fixtures/follow-save-recovery.ts'
import { lockFileOf } from '#host/files/folder-lock.ts'
import { judgeSaveBackup } from '#host/project-store/save/save-backup-state.ts'
import { saveProjectFolder } from '#host/project-store/save/save-project-folder.ts'
import { pricedRowsOf, randomFrom, requireOneState, withPriceEverywhere } from './priced-project.ts'

type KillRounds = {
  /** Its rows have a price. */
  readonly project: Project
  readonly rounds: number
  /** The same number kills after the same times, as far as the machine allows. */
  readonly seed: number
  /** Called after each round. */
  onRound?(found: string): void
}

/**
 * Kills a process at random moments while it saves and another one loads. After each kill the project must open with
 * all rows of one save, at most after a person has done what the texts say. Gives how often which state was met.
 */
export async function killSaves({ project, rounds, seed, onRound }: KillRounds): Promise<ReadonlyMap<string, number>> {
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-kill-')))
  const projectDir = join(folder, 'project')
  const snapshotFile = join(folder, 'snapshot.json')
  mkdirSync(projectDir)
  writeFileSync(snapshotFile, JSON.stringify(toProjectSnapshotDto(project)))
  const random = randomFrom(seed)
  const met = new Map<string, number>()
  const loader = startWorker('loading-process.ts', projectDir)
  let saver = startWorker('saving-process.ts', projectDir, snapshotFile)
  try {
    const { rows, saveMs } = await saveFirst(projectDir, snapshotFile)
    for (let round = 1; round <= rounds; round += 1) {
      await Promise.all([saver.answer('ready'), loader.answer('ready')])
      loader.tell('begin')
      saver.tell('begin')
      await setTimeout(random() * saveMs * 3)
      await saver.kill()
      loader.tell('pause')
      await loader.answer('paused')
      const problems = [...saver.problems, ...loader.problems]
      if (problems.length > 0) throw new Error(`Round ${round}, seed ${seed}: ${problems.join('; ')}`)
      // It gets ready while the folder is looked at.
      if (round < rounds) saver = startWorker('saving-process.ts', projectDir, snapshotFile)

      const found = judgeSaveBackup(projectDir)?.state ?? (existsSync(lockFileOf(projectDir)) ? 'locked' : 'free')
      met.set(found, (met.get(found) ?? 0) + 1)
      await openAsTold(projectDir)
      await requireOneState(projectDir, rows)
      onRound?.(found)
    }
    return met
  } finally {
    await Promise.all([saver.kill(), loader.kill()])
    rmSync(folder, { recursive: true, force: true })
  }
}

async function saveFirst(
  projectDir: string,
  snapshotFile: string,
): Promise<{ readonly rows: number; readonly saveMs: number }> {
  const project = withPriceEverywhere(snapshotFile, 1)
  const begin = performance.now()
  const saved = await saveProjectFolder({ project, projectDir, lockEntries: [], assertAuthorized() {} })
  if (saved.kind === 'failure') throw new Error(saved.error.error.message)
  return { rows: pricedRowsOf(project)?.rows ?? 0, saveMs: performance.now() - begin }
}

type Worker = {
  /** What it has told that must not happen. */
  readonly problems: readonly string[]
  tell(message: string): void
  /** Waits until it has said so since it was asked last. Throws when it ends before, as one does that cannot start. */
  answer(message: string): Promise<void>
  kill(): Promise<void>
}

function startWorker(script: string, ...args: readonly string[]): Worker {
  const path = join(import.meta.dirname, script)
  const child = fork(path, args, { execArgv: [], stdio: ['ignore', 'ignore', 'pipe', 'ipc'] })
  let errors = ''
  child.stderr?.on('data', (text) => {
    errors += text
  })
  let isRunning = true
  // Only then all is read that it has written.
  const ended = once(child, 'close').then(() => {
    isRunning = false
  })
  const problems: string[] = []
  const said = new Set<string>()
  child.on('message', (message) => {
    if (typeof message === 'string') said.add(message)
    else problems.push(JSON.stringify(message))
  })
  return {
    problems,
    tell(message) {
      // Whoever waits for the answer hears that it has ended.
      child.send(message, () => {})
    },
    async answer(message) {
      while (!said.has(message)) {
        if (!isRunning) throw new Error(`${script} has ended by itself: ${errors}`)
        await Promise.race([once(child, 'message'), ended])
      }
      if (message !== 'ready') said.delete(message)
    },
    async kill() {
      child.kill('SIGKILL')
      await ended
    },
  }
}
