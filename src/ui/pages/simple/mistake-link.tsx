import { type ReactNode, useMemo } from 'react'
import { Link } from 'react-router'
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

type MistakeLinkProps = {
  readonly shown: Pick<ShownGame, 'game' | 'judged' | 'isCurrent'>
  /** A table that has mistakes. */
  readonly table: SimpleTable
  /** Leads through the mistakes of this table alone. */
  readonly staysInTable?: boolean
  readonly onFollow?: (() => void) | undefined
  readonly className?: string
  readonly testId?: string
  readonly children: ReactNode
}

/**
 * Leads to the very cell or column of the mistake behind the one that was shown last. It waits while the game is judged
 * anew: the mistake may be corrected by now, and the next word typed would stand in place of the right one.
 */
export function MistakeLink({
  shown: { game, judged, isCurrent },
  table,
  staysInTable = false,
  onFollow,
  className,
  testId,
  children,
}: MistakeLinkProps) {
  const names = useFindingNames(useProjectPage().project)
  const [last, setLast] = usePageState('simple.mistake', NOTHING_SHOWN)
  const mistakes = judged?.mistakesInOrder ?? NO_MISTAKES
  const next = useMemo(() => {
    const own = staysInTable ? mistakes.filter(({ key }) => key === table.key) : mistakes
    const left = new Map(own.map((mistake) => [mistake.finding.key, mistake]))
    // What was corrected since is no longer there, so that the way goes on from its place.
    const behind = last.keys.slice(last.at + 1).find((key) => left.has(key))
    return behind === undefined ? own[0] : left.get(behind)
  }, [mistakes, staysInTable, table.key, last])
  const url = next && names && mistakeUrl(next, names)
  const isInColumns = game.wrongColumns.has(table.key) && !game.mistakes.get(table.key)
  return (
    <Link
      to={(url && toSimpleRoute(url)) ?? tableAddress(table.target, {}, isInColumns ? 'structure' : undefined)}
      aria-disabled={!isCurrent}
      onClick={(event) => {
        if (!isCurrent) return event.preventDefault()
        const keys = mistakes.map(({ finding }) => finding.key)
        if (next !== undefined) setLast({ keys, at: keys.indexOf(next.finding.key) })
        onFollow?.()
      }}
      data-testid={testId}
      className={className}
    >
      {children}
    </Link>
  )
}

/** Where the finding stands in the package of a feature, the row of the team leads there. */
const mistakeUrl = ({ finding, row }: TableMistake, names: FindingNames): string | undefined =>
  row === undefined || finding.subject.packageId === row.subject.packageId ? findingUrl(finding, names) : placeUrl(row)
