/*
 * Runs the link store against a real file in a temporary folder, which is deleted when the test
 * finishes. The three links are remembered in sequence, because replacement depends on which came
 * last.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createUnityProjectLinks } from './unity-project-links.ts'

test('a project folder has one Unity project, the one linked last', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'varn-links-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const links = createUnityProjectLinks({ getFilePath: () => join(folder, 'links.json') })

  await links.remember({ varnProjectPath: '/varn', unityProjectPath: '/old' })
  // A link of another folder stands between the two, to show that replacing and removing leave it
  // alone.
  await links.remember({ varnProjectPath: '/other', unityProjectPath: '/shared' })
  await links.remember({ varnProjectPath: '/varn', unityProjectPath: '/new' })
  expect(await links.find('/varn')).toEqual({ varnProjectPath: '/varn', unityProjectPath: '/new' })

  await links.remove('/varn')
  expect(await links.find('/varn')).toBeNull()
  expect(await links.find('/other')).not.toBeNull()
})
