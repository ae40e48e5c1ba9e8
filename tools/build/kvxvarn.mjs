#!/usr/bin/env node
// The installed command: the command line of the built program.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

const program = join(import.meta.dirname, '../../dist/program/main.js')
const args = ['cli', ...process.argv.slice(2)]

if (!existsSync(program)) {
  const { ensureInstalled, ensureBuilt } = await import('./setup.mjs')
  ensureInstalled()
  ensureBuilt()
}
if (Number.parseInt(process.versions.node, 10) >= 24) {
  process.argv = [process.argv[0], program, ...args]
  await import(pathToFileURL(program).href)
} else {
  const { runProgram } = await import('./setup.mjs')
  runProgram(args)
}
