import { Check, Circle, CircleAlert, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { forecastCounts } from '#core/messages/forecast/forecast-lines.ts'
import type { Operation } from '#core/project-report/forecast.ts'
import { buttonClassName } from '#ui/kit/button.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { SimpleWords } from '#ui/pages/simple/simple-words.ts'
import type { ShownGame } from '#ui/pages/simple/use-simple-game.ts'
import { useForecast } from '#ui/shell/hooks/project-judgement.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { simpleForecastOf } from '#ui/shell/simple/simple-forecast.ts'
import { ACROSS_MODES } from '#ui/shell/workspace/tab-history.ts'

export type BoxProps = { readonly shown: ShownGame; readonly words: SimpleWords }

export const nextStepOf = ({ steps }: ShownGame) => steps.find(({ state }) => state === 'next')?.id

export const momentOf = (at: string | undefined, { t, moment }: SimpleWords): ReactNode =>
  at === undefined ? <span className="text-muted">{t('pages:simple.publish.notYet')}</span> : moment(at)

/** As the sidebar marks them. */
export function useWarningCount(operation: Operation): number {
  const { project } = useProjectPage()
  const names = useFindingNames(project)
  const last = useForecast(operation)
  const told = operation === 'deploy' && last !== undefined ? simpleForecastOf(project, last) : last
  return names === undefined || told === undefined ? 0 : forecastCounts(told.forecast, names).warnings
}

const MARKS = {
  passed: <Check aria-hidden="true" className="size-4 shrink-0 text-success" />,
  failed: <CircleAlert aria-hidden="true" className="size-4 shrink-0 text-destructive" />,
  warned: <TriangleAlert aria-hidden="true" className="size-4 shrink-0 text-warning" />,
  open: <Circle aria-hidden="true" className="size-4 shrink-0 text-muted" />,
} as const

export const Marked = ({ mark, children }: { readonly mark: keyof typeof MARKS; readonly children: ReactNode }) => (
  <span className="flex items-center gap-1.5">
    {MARKS[mark]}
    <span className="min-w-0">{children}</span>
  </span>
)

type ShowInAdvancedModeProps = { readonly to: string; readonly variant?: 'plain' | 'primary' }

export function ShowInAdvancedMode({ to, variant = 'plain' }: ShowInAdvancedModeProps) {
  const t = useTranslate()
  return (
    <Link
      to={to}
      state={ACROSS_MODES}
      className={buttonClassName(variant, 'small')}
      data-testid="show-in-advanced-mode"
    >
      {t('common:mode.showAdvanced')}
    </Link>
  )
}
