import { withoutEmptyTables } from '#core/editing/simple-mode/publish-refusals.ts'
import type { Project } from '#core/model/project/project.ts'
import type { Forecast } from '#core/project-report/forecast.ts'
import type { LastForecast } from '#ui/shell/hooks/project-judgement.ts'

const told = new WeakMap<Forecast, { readonly forecast: Forecast | undefined }>()

/** What simple mode marks of the deployment of a project. */
export function simpleForecastOf(project: Project, last: LastForecast): LastForecast | undefined {
  const { forecast, isCurrent } = last
  // That of an earlier revision names what may be gone.
  if (isCurrent && !told.has(forecast)) told.set(forecast, { forecast: withoutEmptyTables(project, forecast) })
  const known = told.get(forecast)
  if (known === undefined || known.forecast === forecast) return last
  return known.forecast && { forecast: known.forecast, isCurrent }
}
