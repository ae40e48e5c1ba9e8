import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { isInsidePackages } from './inside-packages.ts'

const folder = mkdtempSync(join(tmpdir(), 'varn-inside-'))
mkdirSync(join(folder, 'packages/guilds'), { recursive: true })
symlinkSync(join(folder, 'packages'), join(folder, 'link'))
afterAll(() => rmSync(folder, { recursive: true }))

test.each([
  ['packages', true],
  ['link/guilds/new/items.ts', true],
  ['packages/../dsl', false],
  ['packages-old', false],
  ['.', false],
])('%s', async (path, isInside) => {
  expect(await isInsidePackages(join(folder, path), folder)).toBe(isInside)
})
