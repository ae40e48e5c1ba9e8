import { largeProject } from '#fixtures/large-project.ts'
import { killSaves } from './kill-saves.ts'

const [rounds = 300, seed = Date.now() % 2 ** 32] = process.argv.slice(2).map(Number)
if (!Number.isInteger(rounds) || rounds < 1 || !Number.isInteger(seed)) {
  console.error('Give the number of rounds and the seed as whole numbers, or nothing.')
  process.exit(1)
}
console.log(`${rounds} rounds, seed ${seed}`)
const project = largeProject({ packages: 40, types: 400, rows: 30_000 })
const met = await killSaves({
  project,
  rounds,
  seed,
  onRound: () => process.stdout.write('.'),
})
console.log(`\nEvery time all rows were of one save. After the kills the project folder was:`)
for (const [state, count] of met) console.log(`  ${String(count).padStart(4)} times ${state}`)
