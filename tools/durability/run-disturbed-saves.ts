/*
 * Puts one large project through disturbSaves for each disturbance in turn and prints how often
 * each outcome came up.
 */
import { largeProject } from '#fixtures/large-project.ts'
import { DISTURBANCES, disturbSaves } from './disturb-saves.ts'
import { roundsAndSeed } from './rounds-and-seed.ts'

const { rounds, seed } = roundsAndSeed(200)
const project = largeProject({ packages: 40, types: 400, rows: 30_000 })
for (const disturbance of DISTURBANCES) {
  const met = await disturbSaves({ project, disturbance, rounds, seed, onRound: () => process.stdout.write('.') })
  // Printed only once disturbSaves has resolved; a rejection ends the program first.
  console.log(`\nWhen ${disturbance.name}: whole each time, and nothing lost. The saves ended as:`)
  for (const [outcome, count] of met) console.log(`  ${String(count).padStart(4)} times ${outcome}`)
}
