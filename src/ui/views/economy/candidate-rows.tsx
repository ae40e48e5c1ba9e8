import { ChevronRight } from 'lucide-react'
import { Link } from 'react-router'
import type { RowScopeCandidates } from '#core/rows/row-scopes/row-scope-issue.ts'
import { classNames } from '#ui/kit/class-names.ts'
import { useCollapsible } from '#ui/kit/tree/use-collapsible.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { rowUrl } from './details.tsx'

/** The rows among which nobody can decide. They may all have the same id, so that each is named with its package. */
export function CandidateRowsDisclosure({ candidateRows: rows, candidateCount: count }: RowScopeCandidates) {
  const t = useTranslate()
  const { project } = useProjectPage()
  const packageName = usePackageDisplayNameLookup()
  const { isExpanded, toggle, contentId } = useCollapsible({ defaultCollapsed: true })
  return (
    <>
      <button
        type="button"
        aria-expanded={isExpanded}
        aria-controls={isExpanded ? contentId : undefined}
        onClick={toggle}
        className="flex items-center gap-1 rounded-sm text-muted hover:text-foreground"
      >
        <ChevronRight aria-hidden="true" className={classNames('size-4 shrink-0', isExpanded && 'rotate-90')} />
        {t('pages:economy.details.candidateRows', { count })}
      </button>
      {isExpanded && (
        <ul id={contentId} className="pl-5">
          {rows.map(({ rowId, identity, ownerPackageIds }) => {
            const [authorPackageId] = ownerPackageIds
            const to = authorPackageId && rowUrl({ authorPackageId, identity }, project)
            const owners = ownerPackageIds.map((id) => packageName(id) ?? id).join(', ')
            return (
              <li key={JSON.stringify([identity, ownerPackageIds])} className="break-words">
                {to === undefined ? (
                  rowId
                ) : (
                  <Link to={to} className="text-accent-hover hover:underline">
                    {rowId}
                  </Link>
                )}{' '}
                <span className="text-muted text-sm">{owners}</span>
              </li>
            )
          })}
          {count > rows.length && <li>{t('common:label.nameListMore', { count: count - rows.length })}</li>}
        </ul>
      )}
    </>
  )
}
