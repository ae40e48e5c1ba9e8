// Compiles the program and its window into dist/.
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'vite'
import { root } from './setup.mjs'

// The test runner sets another one, with which the window would ship the libraries' slow development versions.
process.env.NODE_ENV = 'production'

rmSync(join(root, 'dist'), { recursive: true, force: true })
await Promise.all([
  build({ root, configFile: join(root, 'vite.config.ts'), logLevel: 'warn' }),
  build({ root, configFile: join(root, 'tools/build/vite.program.config.ts'), logLevel: 'warn' }),
])
