import { useMemo } from 'react'
import { toSimpleRoute } from '#core/contract/simple-routes.ts'
import type { JudgedGame } from '#core/editing/simple-mode/simple-game.ts'
import { findingUrl } from '#core/messages/findings/finding-fields.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'

/** The mistakes as they stood when one of them was shown last. */
type Shown = { readonly keys: readonly string[]; readonly at: number }

const NOTHING_SHOWN: Shown = { keys: [], at: -1 }

export type NextMistake = {
  /** Leads to the very cell. */
  readonly to: string
  /** For when somebody follows it. */
  readonly note: () => void
}

/** The mistake behind the one that was shown last, from table to table; nothing where there is none. */
export function useNextMistake(judged: JudgedGame | undefined): NextMistake | undefined {
  const names = useFindingNames(useProjectPage().project)
  const [shown, setShown] = usePageState('simple.mistake', NOTHING_SHOWN)
  const wrongCells = judged?.wrongCells
  return useMemo(() => {
    if (wrongCells === undefined || names === undefined) return undefined
    const keys = wrongCells.map(({ key }) => key)
    const left = new Set(keys)
    // What was corrected since is no longer there, so that the way goes on from its place.
    const next = shown.keys.slice(shown.at + 1).find((key) => left.has(key)) ?? keys[0]
    const finding = wrongCells.find(({ key }) => key === next)
    const url = finding && findingUrl(finding, names)
    const to = url && toSimpleRoute(url)
    return to === undefined || next === undefined
      ? undefined
      : { to, note: () => setShown({ keys, at: keys.indexOf(next) }) }
  }, [wrongCells, names, shown, setShown])
}
