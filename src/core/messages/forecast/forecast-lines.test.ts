import { expect, test } from 'vitest'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { type Forecast, forecastOf } from '#core/project-report/forecast.ts'
import type { ProjectFault } from '#core/project-report/project-faults.ts'
import { projectReport } from '#core/project-report/project-report.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { bagResources } from '#fixtures/shop-resources.ts'
import { forecastCounts, forecastLine } from './forecast-lines.ts'

const names = findingNamesOf({
  project: buildProject({ core: {} }),
  t: translateFindings,
  language: 'en',
  reader: 'window',
  catalog: realCatalog,
})
const words = { operation: 'Deploy', page: 'Deploy' }

const gap = (message: string): ProjectFault => ({
  kind: 'gap',
  gap: { diagnostic: { code: 'gone', severity: 'warning', message } },
})
const passing: Forecast = { operation: 'deploy', outcome: 'passes', refusals: [], warnings: [] }
const refused: Forecast = { operation: 'deploy', outcome: 'refused', refusals: [gap('a'), gap('b')], warnings: [] }

test.each<[string, Forecast | undefined, boolean, string]>([
  ['nothing yet', undefined, false, 'Deploy: not checked yet'],
  ['nothing wrong', passing, true, 'Deploy: nothing to correct'],
  ['nothing to send', { ...passing, outcome: 'nothingToRun' }, true, 'Deploy: No package sends anything'],
  ['no packages', { ...refused, refusals: [{ kind: 'noPackages' }] }, true, 'Deploy: The project has no packages'],
  ['two reasons', refused, true, 'Deploy: 2 to correct first. "Deploy" lists them.'],
  ['a warning', { ...passing, warnings: [gap('a')] }, true, 'Deploy: possible, 1 warning'],
  [
    'an earlier refusal',
    { ...refused, warnings: [gap('c')] },
    false,
    'Deploy: being checked. Before: 2 to correct first, 1 warning',
  ],
])('of %s', (_, forecast, isCurrent, line) => {
  expect(forecastLine({ forecast, isCurrent }, words, names)).toBe(line)
})

test('a deployment counts rows with one mistake as the report does, though they share a line', () => {
  const price = { type: 'int32', requirement: { kind: 'always' } }
  const project = buildProject({
    game: {
      types: { Item: { properties: { price } } },
      rows: { Item: { horn: {}, dagger: {}, shield: { price: 3 } } },
      masterData: bagResources({ sortValue: 'Item.price' }),
    },
  })
  const reported = { project, catalog: realCatalog, load: [] }
  expect(projectReport(reported).total).toBe(2)
  expect(forecastCounts(forecastOf({ ...reported, operation: 'deploy' }), names).refusals).toBe(2)
})
