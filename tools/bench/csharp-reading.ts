import { readDocumentFacts } from '#codegen/csharp-reader/document-facts.ts'
import { syntax } from '#fixtures/csharp-syntax.ts'
import { GAMES } from '../../tests/csharp/all-games.ts'
import { filesOf } from '../../tests/csharp-reader/games.ts'
import type { Bench } from './ratio.ts'

const games = await Promise.all(Object.values(GAMES).map((game) => game()))
const files = games.flatMap((game) => filesOf(game.files))

export const csharpReading: Bench = {
  name: 'what the C# files of the tested games write and read',
  floorName: 'parsing them',
  bar: 1.6,
  rounds: 9,
  floor() {
    for (const { content } of files) syntax.read(content, () => undefined)
  },
  measured() {
    for (const file of files) readDocumentFacts(file, syntax)
  },
}
