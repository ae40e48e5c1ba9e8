/*
 * Runs the built command line program in child processes and times its project check against two
 * floors: both generate commands in turn, and parsing the project's files in this process. The
 * runs work on one saved project folder, made on first use and passed to the program with --dir.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { savedProjectFolder } from '#fixtures/project-folders.ts'
import { root } from '../build/setup.mjs'
import type { Bench } from './ratio.ts'
import { soundProject } from './sound-project.ts'

let folder: Promise<string> | undefined
const openFolder = (): Promise<string> => {
  // Keeps the promise rather than its result, so that overlapping calls still share one folder.
  folder ??= savedProjectFolder(soundProject({ typesInPackage: 1 }))
  return folder
}

async function run(...args: readonly string[]): Promise<void> {
  const command = [join(root, 'dist/program/main.js'), 'cli', ...args, '--dir', await openFolder()]
  // Blocks until the child process has ended, so starting Node.js is part of the time. A failed
  // command throws, as its short run would otherwise count as a fast one.
  const { status, stderr } = spawnSync(process.execPath, command, { encoding: 'utf8' })
  if (status !== 0) throw new Error(`${args.join(' ')} ended with ${status}: ${stderr}`)
}

async function writeAll(): Promise<void> {
  const out = mkdtempSync(join(tmpdir(), 'varn-bench-'))
  await run('deploy', 'generate', '--out', join(out, 'templates'))
  await run('code', 'generate', '--out', join(out, 'code'))
  rmSync(out, { recursive: true })
}

async function parseAll(): Promise<void> {
  const entries = readdirSync(await openFolder(), { recursive: true, withFileTypes: true })
  for (const entry of entries) {
    if (entry.isFile()) JSON.parse(readFileSync(join(entry.parentPath, entry.name), 'utf8'))
  }
}

const projectCheck = { name: 'kvxvarn project check', rounds: 3, measured: () => run('project', 'check') }

export const projectChecks: readonly Bench[] = [
  { ...projectCheck, floorName: 'deploy generate and code generate, one after the other', bar: 1, floor: writeAll },
  { ...projectCheck, floorName: "parsing the project's files", bar: 14, floor: parseAll },
]
