import { existsSync, mkdtempSync, readFileSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { generatedTextHash, UNITY_GENERATED_DIRECTORY } from '#codegen/emit/layout/file-layout.ts'
import { folderGuid } from '#codegen/emit/layout/unity-guids.ts'
import { whileHeld } from '#fixtures/held-file.ts'
import { updateGeneratedFolder } from './update-folder.ts'

const FILE = `${UNITY_GENERATED_DIRECTORY}/Guild.cs`

test('a generated file that another program holds is named, and no hold on the prepared texts fails an update', async () => {
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-held-')))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const update = (text: string) => {
    const files = [{ fileName: FILE, guid: folderGuid('guild'), hash: generatedTextHash(text) }]
    return updateGeneratedFolder({ folder, files, textOf: () => text })
  }
  await update('class Guild {}')
  const held = join(folder, FILE)
  expect(await whileHeld(held, () => update('class Clan {}'))).toEqual({
    kind: 'refused',
    refusal: { kind: 'fileUnreadable', file: held, reason: 'inUse' },
  })
  expect(readFileSync(held, 'utf8')).toBe('class Guild {}')

  const prepared = join(folder, '.varn-writing')
  expect(await whileHeld(prepared, () => update('class Clan {}'))).toMatchObject({ kind: 'success' })
  expect(readFileSync(held, 'utf8')).toBe('class Clan {}')
  expect(existsSync(prepared)).toBe(true)
  expect(await update('class Clan {}')).toMatchObject({ kind: 'success', changedFiles: [] })
  expect(existsSync(prepared)).toBe(false)
})
