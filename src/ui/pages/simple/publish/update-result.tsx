import type { ShownGame } from '#ui/pages/simple/use-simple-game.ts'
import { RunResult } from '#ui/views/codegen/update/run-result.tsx'
import { EnvironmentSignIn } from './environment.tsx'

/** What an update of the Unity project tells and asks, on every page that starts one. */
export function UpdateResult({ updates }: Pick<ShownGame, 'updates'>) {
  return (
    <>
      <div className="flex max-w-160 flex-col gap-3 empty:hidden">
        <RunResult updates={updates} />
      </div>
      <EnvironmentSignIn />
    </>
  )
}
