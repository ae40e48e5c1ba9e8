import { Link } from 'react-router'
import type { MasterDataIndexEntry } from '#core/editing/master-index/index-entries.ts'
import { tableUrl } from '#core/editing/master-index/table-target.ts'
import { DiagnosticBadge } from '#ui/kit/status/diagnostic-badge.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import type { NameOf } from './listed-groups.ts'

/** More would fill the window. */
const MOST_LINES = 5

/** Who has written the rows, and on which of them packages disagree. */
export function MasterDataIndexRowComposition({ entry, nameOf }: { entry: MasterDataIndexEntry; nameOf: NameOf }) {
  const t = useTranslate()
  const { rowConflictLine } = useFindingWording()
  const { rowAuthors, rowConflicts } = entry
  if (rowAuthors.length === 0 && rowConflicts.length === 0) return null
  const conflicted = new Set(rowConflicts.map(({ rowId }) => rowId))
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-1 px-4 pb-1.5 text-muted text-sm">
      {rowAuthors.length > 0 && <span>{t('pages:masterDataIndex.rowAuthorsLabel')}</span>}
      {rowAuthors.map(({ packageId, count, isReached, target }) => {
        const packageName = nameOf(packageId)
        return (
          <Link
            key={packageId}
            to={tableUrl(target)}
            title={isReached ? undefined : t('pages:masterDataIndex.rowAuthorOutsideClosure', { packageName })}
            className="rounded-sm text-accent-hover hover:underline"
          >
            {t('pages:masterDataIndex.rowAuthorCount', { packageName, count })}
          </Link>
        )
      })}
      {conflicted.size > 0 && (
        <DiagnosticBadge
          severity="error"
          count={conflicted.size}
          summary={t('pages:masterDataIndex.rowConflicts', { count: conflicted.size })}
          details={rowConflicts
            .slice(0, MOST_LINES)
            .map((conflict) =>
              t('pages:masterDataIndex.rowConflict', { row: conflict.rowId, cause: rowConflictLine(conflict) }),
            )}
        />
      )}
    </div>
  )
}
