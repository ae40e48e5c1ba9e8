import { rmSync } from 'node:fs'
import { expect, onTestFinished, test } from 'vitest'
import { isAppRoutePath } from '#core/contract/app-routes.ts'
import { isSimpleModeRoute, toSimpleRoute } from '#core/contract/simple-routes.ts'
import { packageMasterDataAnalysis } from '#core/deploy/rows/package-analysis.ts'
import { findingUrl } from '#core/messages/findings/finding-fields.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { Result } from '#core/values/result.ts'
import { filesIn } from '#fixtures/project-folders.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { copySampleProject, SAMPLE_PROJECT_DIR } from '#fixtures/sample-project.ts'
import { poorlyToldCellsOf, unequalBlankCellsOf } from '#fixtures/spoilt-cells.ts'
import { forgottenBy, triedDeletions } from '#fixtures/tried-deletions.ts'
import { createProjectFolderRepository } from './load/project-folder-repository.ts'

test('the sample project loads without a diagnostic, and a save changes none of its bytes', async () => {
  const projectDir = copySampleProject()
  onTestFinished(() => rmSync(projectDir, { recursive: true }))
  const files = filesIn(projectDir)
  const repository = createProjectFolderRepository()
  const { data, diagnostics } = Result.unwrap(await repository.load(projectDir, realCatalog))
  expect(diagnostics).toEqual([])
  const saved = await repository.save(projectDir, data.project, data.lockEntries)
  expect(saved).toMatchObject({ kind: 'success', value: { diagnostics: [] } })
  expect(filesIn(projectDir)).toEqual(files)
})

test('no resource of the sample project has an error', async () => {
  const { data } = Result.unwrap(await createProjectFolderRepository().load(SAMPLE_PROJECT_DIR, realCatalog))
  const errors = Array.from(data.project, (pkg) => {
    const { errorIds } = packageMasterDataAnalysis({ project: data.project, pkg, catalog: realCatalog })
    return [...errorIds]
  })
  expect(errors.flat()).toEqual([])
})

test('whatever of the sample project gets an error by a deletion is named by its impact', async () => {
  const { data } = Result.unwrap(await createProjectFolderRepository().load(SAMPLE_PROJECT_DIR, realCatalog))
  const forgotten = Array.from(triedDeletions(data.project), (deletion) => [
    deletion.name,
    ...forgottenBy(data.project, deletion),
  ])
  expect(forgotten.filter(([, ...things]) => things.length > 0)).toEqual([])
  expect(forgotten.length).toBeGreaterThan(20)
})

test('of the sample project exactly that is marked for which a deployment refuses it, and values for assets', async () => {
  const { data } = Result.unwrap(await createProjectFolderRepository().load(SAMPLE_PROJECT_DIR, realCatalog))
  expect(poorlyToldCellsOf(data.project)).toEqual([])
})

test('an emptied cell of the sample project is told and sent like one that was never filled', async () => {
  const { data } = Result.unwrap(await createProjectFolderRepository().load(SAMPLE_PROJECT_DIR, realCatalog))
  expect(unequalBlankCellsOf(data.project)).toEqual([])
})

test('from simple mode, what a deletion spoils of the sample project leads to a simple page, or to programmers', async () => {
  const { data } = Result.unwrap(await createProjectFolderRepository().load(SAMPLE_PROJECT_DIR, realCatalog))
  const links = Array.from(triedDeletions(data.project), ({ after: project }) =>
    Array.from(project, (pkg) => {
      const { subjects, findingsOf } = collectPackageValidationDetails({ project, pkg, catalog: realCatalog })
      return subjects.flatMap(findingsOf).map((finding) => findingUrl(finding, { isAdded: () => false }))
    }),
  ).flat(2)
  const pages = new Set(links.map((url) => (url === undefined ? undefined : toSimpleRoute(url))))
  expect(pages.size).toBeGreaterThan(10)
  for (const url of pages) {
    if (url !== undefined)
      expect([url, isSimpleModeRoute(url) && isAppRoutePath(url.replace(/\?.*/, ''))]).toEqual([url, true])
  }
})
