import { everyLoader } from './every-loader.ts'
import { testGames } from './game-tests.ts'

await testGames({ 'every loader': () => everyLoader })
