/*
 * Checks in a temporary directory how removeOldTemplates tells an old template from a new one
 * whose name differs only in letter case. The three calls share the same two files and their order
 * matters: the first two must leave both in place, so that the last can remove one.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { filesIn } from '#fixtures/project-folders.ts'
import { removeOldTemplates, type TemplateFileEntry } from './template-targets.ts'

const outDir = mkdtempSync(join(tmpdir(), 'varn-templates-'))
afterAll(() => rmSync(outDir, { recursive: true }))

const entry = (fileName: string, packageId: string): TemplateFileEntry => ({
  fileName,
  packageId: PackageId.trusted(packageId),
})
/**
 * Two packages share one file name, so a single message has to name both.
 */
const old = [entry('shop.yaml', 'shop'), entry('shop.yaml', 'SHOP')]

test('a file may be a new template under its old name, which only its identity tells', async () => {
  const files = { 'shop.yaml': 'KVXTemplateFormatVersion: "2019-05-01"\n', 'Shop.yaml': '' }
  for (const [name, text] of Object.entries(files)) writeFileSync(join(outDir, name), text)
  const written = [entry('Shop.yaml', 'Shop')]
  // As where the letter case of names does not count: both names lead to one file.
  expect(await removeOldTemplates(outDir, written, old, () => ({ dev: 1n, ino: 1n }))).toEqual([])
  // Without any identity nothing proves that the old file is not the new one, so it stays and a
  // warning is given.
  const [kept, ...others] = await removeOldTemplates(outDir, written, old, () => undefined)
  expect(others).toEqual([])
  expect(kept).toMatchObject({
    severity: 'warning',
    message: expect.stringMatching(/the template of shop, SHOP, .* it was kept\. If those packages no longer produce/),
  })
  expect(filesIn(outDir)).toEqual(files)

  // With the real identities the names are two files, and the old one opens like a template, so it
  // goes.
  const removed = await removeOldTemplates(outDir, written, old)
  expect(removed.map(({ severity }) => severity)).toEqual(['info'])
  expect(filesIn(outDir)).toEqual({ 'Shop.yaml': '' })
})
