import fc from 'fast-check'
import { catalogServices } from '#fixtures/loaded-models.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { randomBindings } from '#fixtures/random-bindings.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { testGames } from './game-tests.ts'
import { nestedRecords } from './nested-records.ts'
import { projectFiles } from './project-files.ts'
import { sdkText } from './sdk-classes.ts'
import { sentGames } from './sent-games.ts'

/** All in one project, since the compiler takes most of its time to begin. */
function manyProjects(): ShortProject {
  const all = fc.sample(randomBindings, { numRuns: 20, seed: 33 })
  const numbered = (project: ShortProject, index: number): ShortProject =>
    JSON.parse(JSON.stringify(project).replace(/\b(dt_)?(Hero|Weapon|Gift|base|event)\b/g, `$&${index}`))
  return Object.assign({}, ...all.map(numbered))
}

await testGames({
  'resources that are bound at random': () => ({
    ...projectFiles(buildProject(manyProjects(), 'Game')),
    sdk: [
      sdkText(
        realCatalog,
        catalogServices.map(({ serviceName }) => serviceName),
      ),
    ],
  }),
  'rows that only their actions tell': () => sentGames(33),
  'values of records inside records': () => nestedRecords(34),
})
