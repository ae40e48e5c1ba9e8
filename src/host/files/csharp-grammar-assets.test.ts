/*
 * Checks both places that the parser modules come from: the installed packages, which must yield a
 * parser that really starts, and a made-up folder of window files, where the search by name is put
 * to the test.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createCSharpSyntaxReader } from '#codegen/csharp-reader/syntax-reader.ts'
import { loadCSharpGrammarAssets } from './csharp-grammar-assets.ts'

test('the installed packages hold a working parser', async () => {
  const assets = await loadCSharpGrammarAssets({ applicationRoot: process.cwd(), packaged: false })
  expect(await createCSharpSyntaxReader(assets)).toMatchObject({ kind: 'success' })
})

test('a shipped program has each module once among its window files', async () => {
  const applicationRoot = mkdtempSync(join(tmpdir(), 'varn-grammar-'))
  onTestFinished(() => rmSync(applicationRoot, { recursive: true }))
  const folder = join(applicationRoot, 'dist/window/assets')
  mkdirSync(folder, { recursive: true })
  // Each file holds its own name, so the loaded bytes tell which file was read.
  const write = (name: string) => writeFileSync(join(folder, name), name)
  const load = () => loadCSharpGrammarAssets({ applicationRoot, packaged: true })

  // The hash contains `_` and `-`, which the name pattern must admit, while the `.js` twin must
  // not count.
  write('web-tree-sitter-D_a-1.wasm')
  write('web-tree-sitter-D_a-1.js')
  await expect(load()).rejects.toThrow(
    `${folder} holds 0 files named tree-sitter-c_sharp-<hash>.wasm where KVX Varn ships one; reinstall KVX Varn`,
  )
  write('tree-sitter-c_sharp-Xyz.wasm')
  expect(await load()).toEqual({
    runtime: Buffer.from('web-tree-sitter-D_a-1.wasm'),
    grammar: Buffer.from('tree-sitter-c_sharp-Xyz.wasm'),
  })
  // A second match is refused, since nothing tells which of the two belongs to the program.
  write('web-tree-sitter-other.wasm')
  await expect(load()).rejects.toThrow('holds 2 files named web-tree-sitter-<hash>.wasm')
})
