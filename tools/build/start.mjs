// npm start: opens the window; with arguments it is the command line.
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { ensureBuilt, ensureInstalled, nodeProgram, root } from './setup.mjs'

ensureInstalled()
ensureBuilt()

const args = process.argv.slice(2)
const run = spawnSync(nodeProgram, [join(root, 'dist/program/main.js'), ...(args.length > 0 ? ['cli', ...args] : [])], {
  stdio: 'inherit',
  // npm runs scripts in the project folder; paths among the arguments mean the caller's.
  cwd: process.env.INIT_CWD ?? process.cwd(),
})
process.exit(run.status ?? 1)
