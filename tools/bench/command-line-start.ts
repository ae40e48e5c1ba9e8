import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { root } from '../build/setup.mjs'
import type { Bench } from './ratio.ts'

const node = (...args: string[]): void => {
  const { status } = spawnSync(process.execPath, args, { stdio: 'ignore' })
  if (status !== 0) throw new Error(`${args.join(' ')} ended with ${status}`)
}

export const commandLineStart: Bench = {
  name: 'kvxvarn --version',
  floorName: 'node -e 0',
  bar: 2,
  rounds: 15,
  floor: () => node('-e', '0'),
  measured: () => node(join(root, 'dist/program/main.js'), 'cli', '--version'),
}
