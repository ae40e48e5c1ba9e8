import { ChartNetwork, CodeXml, Coins, Database, House, type LucideIcon, Package, Rocket } from 'lucide-react'
import { APP_ROUTES } from '#core/contract/app-routes.ts'
import {
  SIMPLE_CATALOG_ROUTE,
  SIMPLE_HOME_ROUTE,
  SIMPLE_PUBLISH_ROUTE,
  SIMPLE_TABLES_ROUTE,
} from '#core/contract/simple-routes.ts'
import type { Translate } from '#core/messages/translator.ts'

/** An entry of the sidebar; a page that shows verdicts gives them as `Validation` and `Forecast`. */
export type NavItem<Validation = never, Forecast = never> = {
  readonly to: string
  readonly icon: LucideIcon
  readonly label: string
  readonly testId: string
  /** Current only on exactly its route. */
  readonly end?: true
  readonly validation?: Validation
  readonly forecasts?: readonly ForecastMark<Forecast>[]
}

type ForecastMark<Forecast> = { readonly operation: string; readonly forecast: Forecast }

type Forecasts<Forecast> = { readonly deploy: Forecast; readonly generation: Forecast }

/** Without verdict and forecasts the entries are plain links. */
export function buildAdvancedNavItems<Validation = never, Forecast = never>(
  t: Translate,
  validation?: Validation,
  forecasts?: Forecasts<Forecast>,
): readonly NavItem<Validation, Forecast>[] {
  const forecast = (operation: string, of: keyof Forecasts<Forecast>) =>
    forecasts && { forecasts: [{ operation, forecast: forecasts[of] }] }
  const [deploy, codegen] = [t('common:nav.deploy'), t('common:nav.codegen')]
  return [
    {
      to: APP_ROUTES.packages,
      icon: Package,
      label: t('common:nav.packages'),
      testId: 'nav-packages',
      ...marked(validation),
    },
    { to: APP_ROUTES.masterData, icon: Database, label: t('common:nav.masterData'), testId: 'nav-master-data' },
    { to: APP_ROUTES.relations, icon: ChartNetwork, label: t('common:nav.relations'), testId: 'nav-relations' },
    { to: APP_ROUTES.economy, icon: Coins, label: t('common:nav.economy'), testId: 'nav-economy' },
    { to: '/deploy', icon: Rocket, label: deploy, testId: 'nav-deploy', ...forecast(deploy, 'deploy') },
    { to: '/codegen', icon: CodeXml, label: codegen, testId: 'nav-codegen', ...forecast(codegen, 'generation') },
  ]
}

export function buildSimpleNavItems<Validation = never, Forecast = never>(
  t: Translate,
  validation?: Validation,
  forecasts?: Forecasts<Forecast>,
): readonly NavItem<Validation, Forecast>[] {
  return [
    { to: SIMPLE_HOME_ROUTE, icon: House, label: t('common:nav.simpleHome'), testId: 'nav-simple-home', end: true },
    { to: SIMPLE_CATALOG_ROUTE, icon: Package, label: t('common:nav.simpleCatalog'), testId: 'nav-simple-catalog' },
    {
      to: SIMPLE_TABLES_ROUTE,
      icon: Database,
      label: t('common:nav.simpleTables'),
      testId: 'nav-simple-tables',
      ...marked(validation),
    },
    {
      to: SIMPLE_PUBLISH_ROUTE,
      icon: Rocket,
      label: t('common:nav.simplePublish'),
      testId: 'nav-simple-publish',
      ...(forecasts && {
        forecasts: [
          { operation: t('common:sidebar.forecast.simpleDeploy'), forecast: forecasts.deploy },
          { operation: t('common:sidebar.forecast.simpleUnity'), forecast: forecasts.generation },
        ],
      }),
    },
  ]
}

const marked = <Validation>(validation: Validation | undefined) => (validation === undefined ? {} : { validation })
