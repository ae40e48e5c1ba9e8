import { testGames } from './game-tests.ts'
import { plannedGame, sampleProject } from './planned-games.ts'

await testGames({
  'in the editor': async () => ({
    ...plannedGame(await sampleProject()),
    program: 'planned/Editor.cs',
    symbols: ['UNITY_EDITOR', 'KVX_ADDRESSABLES', 'UNITY_2022_2_OR_NEWER'],
  }),
})
