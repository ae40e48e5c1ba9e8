/** What a person gives to a tool of this folder. Ends the program when it is no number. */
export function roundsAndSeed(usualRounds: number): { readonly rounds: number; readonly seed: number } {
  const [rounds = usualRounds, seed = Date.now() % 2 ** 32] = process.argv.slice(2).map(Number)
  if (!Number.isInteger(rounds) || rounds < 1 || !Number.isInteger(seed)) {
    console.error('Give the number of rounds and the seed as whole numbers, or nothing.')
    process.exit(1)
  }
  console.log(`${rounds} rounds, seed ${seed}`)
  return { rounds, seed }
}
