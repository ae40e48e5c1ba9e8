import { ChevronRight } from 'lucide-react'
import { Link } from 'react-router'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { classNames } from '#ui/kit/class-names.ts'
import { useCollapsible } from '#ui/kit/tree/use-collapsible.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'

export type Candidate = {
  readonly name: string
  readonly packageIds: readonly PackageId[]
  readonly to: string | undefined
}

/** Things among which nobody can decide. They may all have one name, so that each is told with its packages. */
export function CandidateRowsDisclosure({ rows, count }: { rows: readonly Candidate[]; count: number }) {
  const t = useTranslate()
  const packageName = usePackageDisplayNameLookup()
  const { isExpanded, toggle, contentId } = useCollapsible({ defaultCollapsed: true })
  return (
    <>
      <button
        type="button"
        aria-expanded={isExpanded}
        aria-controls={isExpanded ? contentId : undefined}
        onClick={toggle}
        className="-ml-1 flex items-center gap-1 rounded-sm text-muted hover:text-foreground"
      >
        <ChevronRight aria-hidden="true" className={classNames('size-4 shrink-0', isExpanded && 'rotate-90')} />
        {t('pages:economy.details.candidates', { count })}
      </button>
      {isExpanded && (
        <ul id={contentId} className="pl-4">
          {rows.map(({ name, packageIds, to }) => (
            <li key={`${to} ${name}`} className="break-words">
              {to === undefined ? (
                name
              ) : (
                <Link to={to} className="text-accent-hover hover:underline">
                  {name}
                </Link>
              )}{' '}
              <span className="text-muted text-sm">{packageIds.map((id) => packageName(id) ?? id).join(', ')}</span>
            </li>
          ))}
          {count > rows.length && (
            <li className="text-muted">{t('common:label.nameListMore', { count: count - rows.length })}</li>
          )}
        </ul>
      )}
    </>
  )
}
