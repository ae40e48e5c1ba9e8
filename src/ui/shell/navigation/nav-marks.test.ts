import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { forecastOf } from '#core/project-report/forecast.ts'
import { projectReport } from '#core/project-report/project-report.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { FIRST_ROWS, gameWithFeatures, withOwnColumn } from '#fixtures/shipped-features.ts'
import { simpleVerdicts, type Verdicts } from './nav-marks.ts'

const load: readonly [] = []

const verdictsOf = (project: Project): Verdicts => ({
  report: { report: projectReport({ project, catalog, load }), isCurrent: true },
  deployment: { forecast: forecastOf({ project, catalog, load, operation: 'deploy' }), isCurrent: true },
  generation: undefined,
})

test('simple mode marks nothing while only empty tables stand in the way', async () => {
  const untouched = await gameWithFeatures({}, { features: ['items', 'stages'] })
  const found = verdictsOf(untouched)
  expect(found.report?.report.total).toBeGreaterThan(0)
  const told = simpleVerdicts(untouched, found)
  expect([told.report?.report.total, told.deployment]).toEqual([0, undefined])
  const halfDone = withOwnColumn(untouched, { name: 'rank', type: { kind: 'enum', values: [] } })
  expect(simpleVerdicts(halfDone, verdictsOf(halfDone)).report?.report.total).toBe(1)
})

test('simple mode warns of no table that may stay empty', async () => {
  const project = await gameWithFeatures({ rows: FIRST_ROWS }, { features: ['items', 'shop', 'start'] })
  const found = verdictsOf(project)
  expect(found.deployment?.forecast.warnings).toHaveLength(1)
  expect(simpleVerdicts(project, found).deployment?.forecast.warnings).toEqual([])
})

test('simple mode marks what somebody has to correct', async () => {
  const gold = { ...FIRST_ROWS['items.Item'].gold, bag: 'gone' }
  const project = await gameWithFeatures({ rows: { ...FIRST_ROWS, 'items.Item': { gold } } })
  const found = verdictsOf(project)
  expect(simpleVerdicts(project, found)).toBe(found)
})
