/** The C# in the guide that lies beside the generated code, compiled and played as it stands there. */
import { guideFile } from '#codegen/emit/layout/guide-file.ts'
import { testGames } from './game-tests.ts'
import { plannedGame } from './planned-games.ts'
import { counterProject } from './projects/counter.ts'

const NAMESPACE = 'DuelData'

const { content } = guideFile({ namespacePrefix: NAMESPACE, hasAccount: true })
const [, screen = ''] = /^```csharp\n(.*?)^```$/ms.exec(content) ?? []

await testGames({
  'the screen of the guide': () => ({
    ...plannedGame(counterProject, NAMESPACE),
    namespacePrefix: NAMESPACE,
    scripts: { Screen: screen },
    program: 'planned/Counter.cs',
  }),
})
