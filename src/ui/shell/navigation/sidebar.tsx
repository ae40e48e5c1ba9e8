/*
 * Draws the column of page links from the items handed in and keeps no state of its own. Each item
 * becomes a link with a `ForecastDot` laid over its icon, which gets the marks of the item's check
 * and of its forecasts together. Below the links, pushed to the lower end, stand the mode toggle
 * and, while `onJudgeAgain` is given, a button that calls it.
 */
import { RotateCw } from 'lucide-react'
import { NavLink } from 'react-router'
import { Button } from '#ui/kit/button.tsx'
import { Tooltip } from '#ui/kit/popups/tooltip.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { ForecastDot } from './forecast-dot.tsx'
import { ModeToggle } from './mode-toggle.tsx'
import type { MarkedNavItem } from './shown-verdict.ts'

export type SidebarProps = {
  /**
   * Drawn in this order. `to` is also the React key, so two items must not share a target.
   */
  readonly items: readonly MarkedNavItem[]
  /** Only after a check of the project that has failed. */
  readonly onJudgeAgain?: (() => void) | undefined
}

/** Icon over word: a wide list would leave too little room for the pages, and icons alone must be learnt. */
export function Sidebar({ items, onJudgeAgain }: SidebarProps) {
  const t = useTranslate()
  // An absent mark turns into an empty list, which `flat` removes: no validation and two
  // forecasts, one of them undefined, give the dot one mark. The dot is a sibling of the link, not
  // a child, so it adds nothing to the link's text.
  return (
    <nav
      data-region="navigation"
      aria-label={t('common:nav.label')}
      className="flex w-17 shrink-0 flex-col gap-1 overflow-y-auto border-border border-r bg-frame p-1"
    >
      {items.map(({ to, icon: Icon, label, testId, end, validation, forecasts = [] }) => (
        <div key={to} className="relative flex flex-col">
          <NavLink
            to={to}
            end={end}
            data-testid={testId}
            className="flex min-h-13 select-none flex-col items-center justify-center gap-1 rounded-md px-0.5 py-1.5 text-center text-muted text-xs -outline-offset-2 transition-colors hover:bg-hover hover:text-foreground aria-[current=page]:bg-selected aria-[current=page]:text-foreground"
          >
            <Icon aria-hidden="true" className="size-5 shrink-0" />
            {label}
          </NavLink>
          <div className="absolute top-1 left-1/2 ml-1.5 flex">
            <ForecastDot
              marks={[validation ?? [], ...forecasts.map(({ forecast }) => forecast ?? [])].flat()}
              testId={testId}
            />
          </div>
        </div>
      ))}
      <div className="mt-auto flex shrink-0 flex-col items-stretch gap-1">
        {onJudgeAgain !== undefined && (
          <Tooltip content={t('common:forecast.checkFailed')} side="right">
            <Button
              variant="quiet"
              size="icon"
              aria-label={t('common:forecast.checkFailed')}
              onClick={onJudgeAgain}
              className="self-center"
              testId="judge-again"
            >
              <RotateCw aria-hidden="true" />
            </Button>
          </Tooltip>
        )}
        <ModeToggle />
      </div>
    </nav>
  )
}
