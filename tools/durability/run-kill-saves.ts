/*
 * Runs killSaves on one large project and counts the states in which the kills left its folder.
 */
import { largeProject } from '#fixtures/large-project.ts'
import { killSaves } from './kill-saves.ts'
import { roundsAndSeed } from './rounds-and-seed.ts'

const { rounds, seed } = roundsAndSeed(300)
const project = largeProject({ packages: 40, types: 400, rows: 30_000 })
const met = await killSaves({
  project,
  rounds,
  seed,
  onRound: () => process.stdout.write('.'),
})
// A rejection of killSaves ends the program before this is printed.
console.log(`\nEvery time all rows were of one save. After the kills the project folder was:`)
for (const [state, count] of met) console.log(`  ${String(count).padStart(4)} times ${state}`)
