import { forecastLine } from '#core/messages/forecast/forecast-lines.ts'
import { useForecast } from '#ui/shell/hooks/project-judgement.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'

/** What "Deploy all…" would say. */
export function DeployForecast() {
  const names = useFindingNames(useProjectPage().project)
  const last = useForecast('deploy')
  if (names === undefined) return null
  const operation = names.t('common:sidebar.forecast.simpleDeploy')
  return (
    <p data-testid="deploy-forecast" className="shrink-0 px-3 pt-2 text-muted text-sm">
      {forecastLine(last ?? { forecast: undefined, isCurrent: false }, { operation }, names)}
    </p>
  )
}
