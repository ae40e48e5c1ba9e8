import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { findingText } from '#core/messages/findings/finding-text.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { CELLS, cellFinding } from '#fixtures/findings/cell-samples.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import type { Bench } from './ratio.ts'

const COUNT = 10_000
const project = buildProject({ quests: { types: { Quest: { properties: { next: 'ref Quest' } } } } })
const names = findingNamesOf({ project, t: translateFindings, reader: 'commands' })
const causes = Object.values(CELLS)

/** Words are remembered by the finding, so that each round has new ones. */
const newFindings = () =>
  Array.from({ length: COUNT }, (_, index) => cellFinding(causes[index % causes.length] ?? CELLS.required))

export const findingWords: Bench = {
  name: `${COUNT} findings of rows worded`,
  floorName: `${COUNT} texts with two parameters`,
  bar: 5,
  rounds: 9,
  floor() {
    for (let row = 0; row < COUNT; row += 1) translateFindings('findings:cell.missingRef', { row, type: 'Quest' })
  },
  measured() {
    const findings = newFindings()
    const start = performance.now()
    for (const finding of findings) findingText(finding, names)
    return Promise.resolve(performance.now() - start)
  },
}
