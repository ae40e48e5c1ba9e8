import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { filesIn } from '#fixtures/project-folders.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { copySampleProject, SAMPLE_PROJECT_DIR } from '#fixtures/sample-project.ts'
import { createProjectFolderRepository } from './load/project-folder-repository.ts'

test('the sample project loads without a diagnostic, and a save changes none of its bytes', async () => {
  const projectDir = copySampleProject()
  const repository = createProjectFolderRepository()
  const { data, diagnostics } = Result.unwrap(await repository.load(projectDir, realCatalog))
  expect(diagnostics).toEqual([])
  const saved = await repository.save(projectDir, data.project, data.lockEntries)
  expect(saved).toMatchObject({ kind: 'success', value: { diagnostics: [] } })
  expect(filesIn(projectDir)).toEqual(filesIn(SAMPLE_PROJECT_DIR))
})
