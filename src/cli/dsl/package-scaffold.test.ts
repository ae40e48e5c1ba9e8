/*
 * Runs the real type checker over a temporary project of fixture scripts, the scaffold's
 * configuration and its first script, and expects it to print nothing.
 */
import { execFile } from 'node:child_process'
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { DSL_MODULE_NAME, DSL_TSCONFIG, firstScript } from './package-scaffold.ts'

const root = join(import.meta.dirname, '../../..')
const checker = join(root, 'node_modules/typescript/bin/tsc')

const MISSPELT = `import { defineDomainType, Prop, row, Source } from '${DSL_MODULE_NAME}'

const Item = defineDomainType('Item', { properties: { stack: Prop.int64() } })
// @ts-expect-error
defineDomainType('Item', { properties: {}, singleEntri: true })
// @ts-expect-error
Source.direct(Item, 'stak')
// @ts-expect-error
row(Item, 'gold', { stack: 'many' })
`

test('scripts pass the type checker with the configuration of the scaffold, and misspelt names do not', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'varn-types-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  cpSync(join(root, 'tests/fixtures/dsl-scripts'), folder, { recursive: true })
  // Placed where module resolution looks for the name, so nothing has to be installed.
  cpSync(join(root, DSL_MODULE_NAME), join(folder, 'node_modules', DSL_MODULE_NAME), { recursive: true })
  writeFileSync(join(folder, 'tsconfig.json'), DSL_TSCONFIG)
  writeFileSync(join(folder, 'index.ts'), firstScript('first'))
  writeFileSync(join(folder, 'misspelt.ts'), MISSPELT)
  // The checker exits with a non-zero code on errors, which rejects the promise; the catch keeps
  // stdout, so a failing test shows the messages.
  const told = await promisify(execFile)(process.execPath, [checker, '-p', folder]).catch(({ stdout }) => ({ stdout }))
  expect(told.stdout).toBe('')
})
