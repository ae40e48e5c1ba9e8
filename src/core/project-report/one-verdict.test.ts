import fc from 'fast-check'
import { expect, test } from 'vitest'
import { loadTemplateParser } from '#codegen/emit/authored/template-nodes.ts'
import { executeGeneration } from '#codegen/emit/run/generation-run.ts'
import { syntax } from '#fixtures/csharp-syntax.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { randomBindings } from '#fixtures/random-bindings.ts'
import { randomGame } from '#fixtures/random-games.ts'
import { sendingGames } from '#fixtures/random-transforms.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { forecastOf } from './forecast.ts'
import { projectReport } from './project-report.ts'

const templateParser = await loadTemplateParser()

const games: readonly [string, fc.Arbitrary<ShortProject>][] = [
  ['with conditions', randomGame],
  ['with prices of other packages', sendingGames.map(({ project }) => project)],
  ['with bindings of all kinds', randomBindings],
]

test.each(games)('games %s have errors exactly when they cannot be sent or generated', (_, arbitrary) => {
  for (const packages of fc.sample(arbitrary, { numRuns: 12, seed: 22 })) {
    const project = buildProject(packages)
    const run = executeGeneration({ project, catalog, syntax, templateParser })
    const reported = { project, catalog, load: [], run }
    const isRefused = (['deploy', 'generation'] as const).some(
      (operation) => forecastOf({ ...reported, operation })?.outcome === 'refused',
    )
    expect(projectReport(reported).total > 0, JSON.stringify(packages)).toBe(isRefused)
  }
})
