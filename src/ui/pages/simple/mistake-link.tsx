import { type ReactNode, useMemo } from 'react'
import { Link, type LinkProps } from 'react-router'
import { toSimpleRoute } from '#core/contract/simple-routes.ts'
import type { SimpleTable } from '#core/editing/simple-mode/simple-tables.ts'
import type { TableMistake } from '#core/editing/simple-mode/table-mistakes.ts'
import { findingUrl } from '#core/messages/findings/finding-fields.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { placeUrl } from '#core/messages/findings/finding-places.ts'
import { tableAddress } from '#ui/pages/simple/tables/table-urls.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import type { ShownGame } from './use-simple-game.ts'

/** The mistakes as they stood when one of them was shown last. */
type Shown = { readonly keys: readonly string[]; readonly at: number }

const NOTHING_SHOWN: Shown = { keys: [], at: -1 }
const NO_MISTAKES: readonly TableMistake[] = []

type Judged = Pick<ShownGame, 'game' | 'judged' | 'isCurrent'>

type MistakeLinkProps = {
  readonly shown: Judged
  /** A table that has mistakes. */
  readonly table: SimpleTable
  /** Leads through the mistakes of this table alone. */
  readonly staysInTable?: boolean
  readonly className?: string
  readonly testId?: string
  readonly children: ReactNode
}

export function MistakeLink({ shown, table, staysInTable, className, testId, children }: MistakeLinkProps) {
  const wayTo = useWayToMistake(shown, staysInTable === true ? table.key : undefined)
  return (
    <Link {...wayTo(table)} data-testid={testId} className={className}>
      {children}
    </Link>
  )
}

type WayToMistake = Pick<LinkProps, 'to' | 'aria-disabled' | 'onClick'>

/**
 * The way to the very cell or column of the mistake behind the one that was shown last, in one table or in all. It waits
 * while the game is judged anew: the mistake may be corrected by now, and the next word typed would stand in place of the
 * right one.
 */
export function useWayToMistake(shown: Judged | undefined, key?: string): (table: SimpleTable) => WayToMistake {
  const names = useFindingNames(useProjectPage().project)
  const [last, setLast] = usePageState('simple.mistake', NOTHING_SHOWN)
  const mistakes = shown?.judged?.mistakesInOrder ?? NO_MISTAKES
  const next = useMemo(() => {
    const own = key === undefined ? mistakes : mistakes.filter((mistake) => mistake.key === key)
    const left = new Map(own.map((mistake) => [mistake.finding.key, mistake]))
    // What was corrected since is no longer there, so that the way goes on from its place.
    const behind = last.keys.slice(last.at + 1).find((one) => left.has(one))
    return behind === undefined ? own[0] : left.get(behind)
  }, [mistakes, key, last])
  const url = next && names && mistakeUrl(next, names)
  return (table) => {
    const isInColumns = shown?.game.wrongColumns.has(table.key) === true && !shown.game.mistakes.get(table.key)
    const to = (url && toSimpleRoute(url)) ?? tableAddress(table.target, {}, isInColumns ? 'structure' : undefined)
    if (shown?.isCurrent !== true) return { to, 'aria-disabled': true, onClick: (event) => event.preventDefault() }
    const keys = mistakes.map(({ finding }) => finding.key)
    return { to, onClick: () => next && setLast({ keys, at: keys.indexOf(next.finding.key) }) }
  }
}

/** Where the finding stands in the package of a feature, the row of the team leads there. */
const mistakeUrl = ({ finding, row }: TableMistake, names: FindingNames): string | undefined =>
  row === undefined || finding.subject.packageId === row.subject.packageId ? findingUrl(finding, names) : placeUrl(row)
