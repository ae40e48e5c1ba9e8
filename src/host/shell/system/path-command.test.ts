/*
 * Runs the installation of the command against a real temporary folder and starts the script that
 * it writes, so that quoting is tested by a shell and not by comparing text. The first group goes
 * through the dialogs with a scripted answer, the second calls the writing step alone with a
 * simulated refusal of access. Each test gets a new folder and an empty list of boxes. Windows
 * skips both groups, as the scripts need a POSIX shell.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createTranslator } from '#core/messages/translator.ts'
import type { MessageBox } from '#host/shell/desktop-shell.ts'
import { type PathCommandInstall, runPathCommandInstall } from './path-command.ts'
import { writePathShim } from './path-shim.ts'

// With `spy` the real functions still run. They are only wrapped, so that one call of `mkdir` can
// be made to fail further down.
vi.mock('node:fs/promises', { spy: true })

let folder: string
let boxes: Omit<MessageBox, 'window'>[]

beforeEach(() => {
  // The space, the apostrophe and the dollar sign are deliberate: a path that is left unquoted
  // anywhere breaks the tests.
  folder = mkdtempSync(join(tmpdir(), "varn it's $HOME "))
  boxes = []
})
afterEach(() => rmSync(folder, { recursive: true }))

describe.skipIf(process.platform === 'win32')('the command on the PATH', () => {
  // `answer` is the index of the pressed button for every box, so 0 agrees to the question and 1
  // cancels it.
  const install = (environment: Partial<PathCommandInstall['environment']> = {}, answer = 0) =>
    runPathCommandInstall({
      translate: createTranslator('en'),
      environment: {
        platform: 'linux',
        translocated: false,
        homeFolder: folder,
        tempFolder: folder,
        pathVariable: '/usr/bin',
        commandLine: ['/usr/bin/printf', '%s|', "it's $HOME"],
        ...environment,
      },
      messageBox: async (box) => {
        boxes.push(box)
        return answer
      },
      // Fails a test in which the user's own folder unexpectedly leads to the administrator's
      // path.
      runAsAdministrator: async () => {
        throw new Error('Nobody asked for an administrator')
      },
    })

  test('starts the program with its words and those of the caller as they are', async () => {
    expect(await install()).toBe(true)
    const file = join(folder, '.local/bin/kvxvarn')
    // `printf` repeats its format for each argument, so the three words come out as three parts. A
    // lost quote would show as "two" and "words" apart, an expanded `*`, or the value of HOME.
    expect(execFileSync(file, ['two words', '*'], { encoding: 'utf8' })).toBe("it's $HOME|two words|*|")
    expect(boxes).toMatchObject([
      { type: 'question', buttons: ['Install', 'Cancel'], defaultButton: 0, cancelButton: 1 },
      { type: 'info', detail: expect.stringContaining(`${join(folder, '.local/bin')} is not on your PATH`) },
    ])
    expect(boxes[0]?.detail).toContain(file)
    expect(boxes[0]?.detail).toContain(String.raw`/usr/bin/printf '%s|' 'it'\''s $HOME'`)
  })

  test('a folder on the PATH is not called missing', async () => {
    // The slash at the end is part of the case: entries are normalised before they are compared.
    await install({ pathVariable: `/usr/bin:${folder}/.local/bin/` })
    expect(boxes[1]?.detail).not.toContain('PATH')
  })

  test('a link in its place is replaced, and the linked file stays as it was', async () => {
    const linked = join(folder, 'tool')
    writeFileSync(linked, 'mine')
    mkdirSync(join(folder, '.local/bin'), { recursive: true })
    symlinkSync(linked, join(folder, '.local/bin/kvxvarn'))
    expect(await install()).toBe(true)
    expect(readFileSync(linked, 'utf8')).toBe('mine')
  })

  test('nothing is written without consent, from a temporary place or where no folder is known', async () => {
    expect(await install({}, 1)).toBe(false)
    expect(await install({ translocated: true })).toBe(false)
    expect(await install({ platform: 'win32' })).toBe(false)
    // The first call asks and is declined, the second reports the temporary place without asking,
    // and the third shows nothing at all.
    expect(boxes.map(({ type }) => type)).toEqual(['question', 'error'])
    expect(readdirSync(folder)).toEqual([])
  })

  test('a file that cannot be written is told with the reason', async () => {
    // A file stands where a folder is needed, so creating `.local/bin` fails.
    writeFileSync(join(folder, '.local'), '')
    expect(await install()).toBe(false)
    expect(boxes[1]).toMatchObject({ type: 'error', detail: expect.stringMatching(/kvxvarn could not be written: E/) })
  })
})

describe.skipIf(process.platform === 'win32')('a command in a folder that only administrators write', () => {
  const write = (platform: 'darwin' | 'linux', runAsAdministrator: (command: string) => Promise<void>) => {
    // Only the next call of `mkdir` is refused, which is the one for the target. The later one for
    // the temporary folder works again.
    vi.mocked(mkdir).mockRejectedValueOnce(Object.assign(new Error('EACCES: denied'), { code: 'EACCES' }))
    return writePathShim({
      path: join(folder, "system's folder/kvxvarn"),
      content: '#!/bin/sh\necho installed\n',
      environment: { platform, tempFolder: folder },
      runAsAdministrator,
    })
  }

  test('macOS has an administrator install it', async () => {
    // A plain shell stands in for the administrator and really runs the command, with the
    // apostrophe in its path.
    const outcome = await write('darwin', async (command) => void execFileSync('/bin/sh', ['-c', command]))
    expect(outcome).toEqual({ kind: 'installed' })
    expect(execFileSync(join(folder, "system's folder/kvxvarn"), { encoding: 'utf8' })).toBe('installed\n')
    // The temporary folder with the source file has to be gone by now.
    expect(readdirSync(folder)).toEqual(["system's folder"])
  })

  test.each([
    ['darwin', 'execution error: User canceled. (-128)', { kind: 'cancelled' }],
    ['darwin', 'execution error: no terminal (1)', { kind: 'failed', message: 'execution error: no terminal (1)' }],
    ['linux', '', { kind: 'failed', message: 'EACCES: denied' }],
  ] as const)('on %s, "%s" leaves nothing behind', async (platform, message, outcome) => {
    // On linux the callback is not reached, so the message is that of the refused `mkdir`, not the
    // empty one.
    expect(await write(platform, () => Promise.reject(new Error(message)))).toEqual(outcome)
    expect(readdirSync(folder)).toEqual([])
  })
})
