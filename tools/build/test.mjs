// npm test: everything that must hold, with one closing line over all runners.

import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { ensureInstalled, nodeProgram, root } from './setup.mjs'

ensureInstalled()
const run = spawnSync(nodeProgram, [join(root, 'tools/build/run-tests.ts'), ...process.argv.slice(2)], {
  cwd: root,
  stdio: 'inherit',
})
process.exit(run.status ?? 1)
