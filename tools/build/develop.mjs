// Runs a script of the developers, such as "tools/checks/run-checks.ts", with all that these need.

import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { ensureInstalled, nodeProgram, root } from './setup.mjs'

ensureInstalled({ withTools: true })

const [script, ...args] = process.argv.slice(2)
const run = spawn(nodeProgram, [join(root, script), ...args], { cwd: root, stdio: 'inherit' })
// A terminal sends Ctrl+C to both.
process.on('SIGINT', () => {})
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => run.kill(signal))
run.on('exit', (status) => {
  process.exitCode = status ?? 1
})
