import { NavLink } from 'react-router'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { NavItem } from './nav-items.ts'

/** Icon over word: a wide list would leave too little room for the pages, and icons alone must be learnt. */
export function Sidebar({ items }: { items: readonly NavItem[] }) {
  const t = useTranslate()
  return (
    <nav
      data-region="navigation"
      aria-label={t('common:nav.label')}
      className="flex w-17 shrink-0 flex-col gap-1 overflow-y-auto border-border border-r bg-frame p-1"
    >
      {items.map(({ to, icon: Icon, label, testId, end }) => (
        <NavLink
          key={to}
          to={to}
          end={end}
          data-testid={testId}
          className="flex min-h-13 select-none flex-col items-center justify-center gap-1 rounded-md px-0.5 py-1.5 text-center text-muted text-xs -outline-offset-2 transition-colors hover:bg-hover hover:text-foreground aria-[current=page]:bg-selected aria-[current=page]:text-foreground"
        >
          <Icon aria-hidden="true" className="size-5 shrink-0" />
          {label}
        </NavLink>
      ))}
    </nav>
  )
}
