#!/usr/bin/env node
// The installed command: the command line of the program as its sources are now.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { ensureBuilt, ensureInstalled, root, runProgram } from './setup.mjs'

ensureInstalled()
ensureBuilt()

const args = ['cli', ...process.argv.slice(2)]
if (Number.parseInt(process.versions.node, 10) >= 24) {
  const program = join(root, 'dist/program/main.js')
  process.argv = [process.argv[0], program, ...args]
  await import(pathToFileURL(program).href)
} else {
  runProgram(args)
}
