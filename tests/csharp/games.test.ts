import { GAMES } from './all-games.ts'
import { testGames } from './game-tests.ts'

await testGames(GAMES)
