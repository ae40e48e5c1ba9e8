/*
 * Runs a load against real folders on disk while the project header keeps changing under it. The
 * test rewrites the header from inside the boundary callback and counts the calls to it.
 */
import { mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { copySampleProject } from '#fixtures/sample-project.ts'
import { createProjectFolderRepository } from './project-folder-repository.ts'

test('a project that others change while a command reads it is read once more', async () => {
  const projectDir = copySampleProject()
  const remoteCacheRoot = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-cache-')))
  onTestFinished(() => {
    for (const folder of [projectDir, remoteCacheRoot]) rmSync(folder, { recursive: true })
  })
  const header = join(projectDir, 'project.json')
  let reads = 0
  const assertReadBoundary = () => {
    // Calls 1 and 2 each append a line break to the header and call 3 leaves it alone, so the load
    // can succeed and the count ends at 3.
    reads += 1
    // As when Git switches to another branch, file by file.
    if (reads < 3) writeFileSync(header, `${readFileSync(header, 'utf8')}\n`)
  }
  const repository = createProjectFolderRepository({ remoteCacheRoot, assertReadBoundary })
  expect(await repository.load(projectDir, realCatalog)).toMatchObject({ kind: 'success' })
  expect(reads).toBe(3)
})
