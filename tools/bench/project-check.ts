import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { savedProjectFolder } from '#fixtures/project-folders.ts'
import { root } from '../build/setup.mjs'
import type { Bench } from './ratio.ts'

const ROWS = 750

/** Without any fault, so that all commands go to their end. */
function soundPackage(id: string): readonly [string, ShortPackage] {
  const type = `Offer${id}`
  const rows = Array.from({ length: ROWS }, (_, index) => [`r${index}`, { wait: index, note: 'a' }])
  return [
    id,
    {
      types: { [type]: { properties: { wait: 'int32', note: 'string' } } },
      rows: { [type]: Object.fromEntries(rows) },
      masterData: {
        Exchange: { model: 'exchange/Namespace', bindings: { name: `static ${id}` } },
        Offers: {
          model: 'exchange/RateModel',
          parent: 'Exchange',
          mount: type,
          bindings: {
            name: `${type}.id`,
            timingType: 'static await',
            lockTime: `${type}.wait`,
            metadata: `${type}.note`,
          },
        },
      },
    },
  ]
}

let folder: Promise<string> | undefined
const openFolder = (): Promise<string> => {
  const packages = Array.from({ length: 40 }, (_, index) => soundPackage(`p${index + 1}`))
  folder ??= savedProjectFolder(buildProject(Object.fromEntries(packages)))
  return folder
}

async function run(...args: readonly string[]): Promise<void> {
  const command = [join(root, 'dist/program/main.js'), 'cli', ...args, '--dir', await openFolder()]
  const { status, stderr } = spawnSync(process.execPath, command, { encoding: 'utf8' })
  if (status !== 0) throw new Error(`${args.join(' ')} ended with ${status}: ${stderr}`)
}

async function writeAll(): Promise<void> {
  const out = mkdtempSync(join(tmpdir(), 'varn-bench-'))
  await run('deploy', 'generate', '--out', join(out, 'templates'))
  await run('code', 'generate', '--out', join(out, 'code'))
  rmSync(out, { recursive: true })
}

export const projectCheck: Bench = {
  name: 'kvxvarn project check',
  floorName: 'deploy generate and code generate, one after the other',
  bar: 1,
  rounds: 3,
  floor: writeAll,
  measured: () => run('project', 'check'),
}
