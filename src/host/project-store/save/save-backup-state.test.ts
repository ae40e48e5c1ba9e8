/*
 * Checks how the leftovers of an interrupted save are judged and put into words. The table lays
 * out a project folder and judges it directly, the next test runs the detection against a folder
 * lock that is really held, and the last one renders texts for hand-written states without
 * touching the disk. The disk tests share one temporary folder, made anew before each test and
 * removed after it.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { SaveBackupState } from '#core/contract/project-channels.ts'
import { interruptedSaveKey, restoreFailureKey } from '#core/messages/errors/save-recovery.ts'
import { LANGUAGES } from '#core/messages/language.ts'
import { Result } from '#core/values/result.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { FolderLock } from '#host/files/folder-lock.ts'
import { detectInterruptedSave, judgeSaveBackup, saveRecoveryParams } from './save-backup-state.ts'
import { saveFoldersOf } from './save-folders.ts'

let folder = ''

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-backup-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

function write(...paths: readonly string[]): void {
  for (const path of paths) {
    // Parent folders are made on the way, so a list of paths is enough to lay out a whole case.
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), '')
  }
}

const BACKUP = 'varn-save-backup'

test.each<[string, readonly string[], object | undefined]>([
  ['nothing is left', ['packages/a/package.json', 'project.json', 'varn-save-staging/project.json'], undefined],
  ['only the system has been in the backup folder', [`${BACKUP}/.DS_Store`], { state: 'empty' }],
  [
    'the old packages are only in the backup folder',
    [`${BACKUP}/packages/a/package.json`, 'project-lock.json', 'project.json'],
    { state: 'swapIncomplete', backupEntries: ['packages'], strayEntries: [] },
  ],
  [
    'the packages have no older version',
    [`${BACKUP}/project.json`, 'packages/a/package.json'],
    { state: 'swapIncomplete', backupEntries: ['project.json'], strayEntries: ['packages'] },
  ],
  [
    'somebody keeps something else in the backup folder',
    [`${BACKUP}/notes.txt`, `${BACKUP}/project.json`, 'packages/a/package.json', 'project.json'],
    { state: 'undetermined' },
  ],
])('the state of an interrupted save when %s', (_, paths, expected) => {
  write(...paths)
  // Where no state is expected, `expected && …` stays undefined: without a backup folder no save
  // counts as interrupted, even if a staging folder is left.
  expect(judgeSaveBackup(folder)).toEqual(expected && { dirs: [saveFoldersOf(folder).backupDir], ...expected })
})

test('a save that is swapping its files in is waited for', async () => {
  write(`${BACKUP}/project.json`)
  const lock = Result.unwrap(await FolderLock.acquire(folder, 'save'))
  // Not awaited here, so that the detection runs while the lock is held. It polls every 50 ms and
  // gives up after 3000 ms; the backup goes after about 100 ms, so a later poll finds nothing.
  const swap = lock.hold(async () => {
    await setTimeout(100)
    rmSync(saveFoldersOf(folder).backupDir, { recursive: true })
  })
  expect(await detectInterruptedSave(folder)).toBeUndefined()
  await swap
})

const dirs = ['/games/duel/varn-save-backup']
/**
 * swapIncomplete stands here twice because its parameters differ: saveRecoveryParams leaves
 * strayEntries out when the list is empty.
 */
const STATES: readonly SaveBackupState[] = [
  { state: 'empty', dirs },
  { state: 'swapResumable', dirs, stagingDir: '/games/duel/varn-save-staging', stagedEntries: ['project.json'] },
  { state: 'swapIncomplete', dirs, backupEntries: ['project.json'], strayEntries: [] },
  { state: 'swapIncomplete', dirs, backupEntries: ['project.json'], strayEntries: ['packages'] },
  { state: 'swapComplete', dirs },
  { state: 'undetermined', dirs },
]

test.each(LANGUAGES)('every state has its steps in the language "%s"', async (language) => {
  const t = await strictTranslator(language)
  for (const state of STATES) {
    for (const key of [interruptedSaveKey(state), restoreFailureKey(state)]) {
      expect(t(key, saveRecoveryParams(state))).toContain(dirs[0])
    }
  }
})
