/*
 * Runs the project lock against real Git repositories in a temporary folder. One group of tests
 * asks Git, while the lock is held, which files it would take in; the other makes sure that
 * locking succeeds where the exclude list cannot be used, and that a file of the user stays
 * untouched.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { lockProject } from './lock-project.ts'

let root = ''
beforeEach(() => {
  // The lock expects a canonical path, and the temporary folder of some systems lies behind a
  // link. A new folder each time also matters because a path is handled only once per process.
  root = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-lock-')))
})
afterEach(() => rmSync(root, { recursive: true }))

/**
 * The name and address are given here so that a commit works on a machine where Git has none
 * configured.
 */
const git = (folder: string, ...options: readonly string[]) =>
  execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...options], {
    cwd: folder,
    stdio: 'pipe',
  }).toString()

/** What a commit at this moment would take in. */
async function seenByGit(folder: string): Promise<readonly string[]> {
  const lock = Result.unwrap(await lockProject(folder, 'save'))
  // Git is asked inside the callback, while the lock is still held.
  const { value } = await lock.hold(async () => {
    mkdirSync(join(folder, 'varn-save-staging'))
    for (const path of ['varn-save-staging/row.json', 'varn-replaced']) writeFileSync(join(folder, path), '')
    return git(folder, 'status', '--porcelain', '--untracked-files=all', '.')
  })
  // Each line has two status characters and a space before the path: "?? varn-replaced" becomes
  // "varn-replaced".
  return value.split('\n').flatMap((line) => (line === '' ? [] : [line.slice(3)]))
}

test.each<[string, () => string]>([
  ['a repository', () => root],
  [
    'a folder below one',
    () => {
      mkdirSync(join(root, 'games/rpg'), { recursive: true })
      return join(root, 'games/rpg')
    },
  ],
  [
    'a worktree',
    () => {
      // The new worktree starts from a commit, so there must be one, even if empty.
      git(root, 'commit', '--allow-empty', '-m', 'first')
      git(root, 'worktree', 'add', '-q', 'other')
      return join(root, 'other')
    },
  ],
])('no commit in %s takes in the files of a save, but what is left for people is seen', async (_, folderOf) => {
  git(root, 'init', '-q')
  const list = join(root, '.git/info/exclude')
  // Without a line end, so that the added pattern must first begin a new line.
  writeFileSync(list, '*.psd')
  const folder = folderOf()
  // Git gives paths from the top of the repository, such as "games/rpg/varn-replaced", so only the
  // last part is compared.
  expect((await seenByGit(folder)).map((path) => path.split('/').at(-1))).toEqual(['varn-replaced'])
  expect(readFileSync(list, 'utf8')).toBe('*.psd\nvarn-save*\n')
})

test.each<[string, () => void]>([
  ['there is no repository', () => {}],
  ['".git" leads to something else', () => writeFileSync(join(root, '.git'), 'gitdir: /etc')],
  [
    'the list is a link',
    () => {
      git(root, 'init', '-q')
      rmSync(join(root, '.git/info/exclude'))
      symlinkSync(join(root, 'notes.txt'), join(root, '.git/info/exclude'))
    },
  ],
])('a project is locked all the same when %s', async (_, prepare) => {
  writeFileSync(join(root, 'notes.txt'), 'mine')
  prepare()
  const lock = await lockProject(root, 'save')
  expect(lock.kind).toBe('success')
  if (lock.kind === 'success') await lock.value.hold(async () => {})
  expect(readFileSync(join(root, 'notes.txt'), 'utf8')).toBe('mine')
})
