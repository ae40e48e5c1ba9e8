/*
 * Shows the page of one UI component, inside the layout of its package, for a project written out
 * here. Small helpers build the items and their sources as plain objects, and PROJECT gathers them
 * under the package quests. ComponentPage sets up the answers of the host and the catalog, then
 * hands the project and the routes to ShownPackages.
 */
import { Route, Routes } from 'react-router'
import { APP_ROUTES, AppRoutes } from '#core/contract/app-routes.ts'
import { emptyUiComponentItem, type UiComponentItemKind } from '#core/model/ui-components/component-item.ts'
import { PackageId, UiComponentDefinitionId } from '#core/values/names/identifiers.ts'
import type { ShortProject } from '#fixtures/project-builder.ts'
import { PackageLayout } from '#ui/pages/package/package-layout.tsx'
import { UiComponentPage } from '#ui/pages/ui-component/page.tsx'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { ShownPackages } from './packages-page.tsx'
import { shownServices as catalog } from './shown-services.ts'
import { answerAsHost } from './start-page.tsx'

/**
 * Takes the name without its prefix: property('title') points to prop_title.
 */
const property = (name: string) => ({ kind: 'property', propertyId: `prop_${name}` })
const literal = (value: unknown) => ({ kind: 'literal', value })
/**
 * The members come last and replace what the empty item of that kind holds. With {} an item keeps
 * those empty values, as reward and start do, and so stays unfinished.
 */
const item = (kind: UiComponentItemKind, name: string, componentClassName: string, members: object) => ({
  ...emptyUiComponentItem(kind),
  name,
  componentClassName,
  ...members,
})
const truthy = (source: object) => ({ kind: 'truthy', source })
/**
 * comparison(property('staminaCost'), 'lt', literal(100)) reads as staminaCost < 100.
 */
const comparison = (lhs: object, operator: string, rhs: object) => ({ kind: 'comparison', operator, lhs, rhs })

/**
 * References are written with prefixes, so the type Season is dt_Season and its property open is
 * prop_open; a new name has to be changed in both places. The mistake in the condition is that
 * stage, an int32, is compared with the text "soon". The label below rewards reads prop_gone,
 * while an element there has only count.
 */
const PROJECT: ShortProject = {
  quests: {
    types: {
      Quest: {
        properties: {
          title: 'localizedString',
          icon: 'string',
          staminaCost: 'int32',
          difficulty: 'enum easy hard',
          completed: 'bool',
          stage: 'int32',
          ends: 'timestamp',
          rewards: { elements: { count: 'int32' } },
        },
      },
      Season: { singleEntry: true, properties: { open: 'bool', stages: 'int32[]' } },
    },
    rows: { Season: { Season: { open: true } } },
    components: {
      Quest: [
        item('label', 'title', 'TitleText', { source: property('title') }),
        item('image', 'icon', 'IconImage', { source: property('icon') }),
        item('templateLabel', 'cost', 'CostText', {
          template: 'Costs {staminaCost}',
          sources: [{ key: 'staminaCost', source: property('staminaCost') }],
        }),
        item('value', 'reward', 'RewardValue', {}),
        item('gauge', 'stage', 'StageGauge', {
          current: property('stage'),
          max: {
            kind: 'tableBand',
            sourceDomainTypeId: 'dt_Season',
            table: property('stages'),
            position: property('stage'),
            edge: 'upper',
          },
        }),
        item('buttonAction', 'start', 'StartButton', {}),
        item('interactable', 'startable', 'StartableInteractable', {
          condition: {
            kind: 'and',
            children: [
              { kind: 'not', child: truthy(property('completed')) },
              truthy({ kind: 'foreignRow', sourceDomainTypeId: 'dt_Season', rowId: 'Season', propertyId: 'prop_open' }),
              comparison(property('staminaCost'), 'lt', literal(100)),
              {
                kind: 'or',
                children: [
                  comparison(property('difficulty'), 'eq', literal('easy')),
                  comparison(property('stage'), 'lt', literal('soon')),
                ],
              },
            ],
          },
        }),
      ],
      'Quest/rewards': [item('label', 'count', 'CountText', { source: property('gone') })],
    },
  },
}

/**
 * Has to name a package and a component of PROJECT: the key quests, and Quest as ui_Quest.
 */
const address = AppRoutes.uiComponentUrl(PackageId.trusted('quests'), UiComponentDefinitionId.trusted('ui_Quest'))

/** An unfinished item, and a condition with a mistake. */
function ComponentPage() {
  // This and the next call run during the render and not in an effect, so they are done before
  // anything below renders.
  answerAsHost({})
  initializeCatalogStore(catalog)
  // With a location of their own the routes match this address and not that of the browser, which
  // belongs to the sheet.
  const page = (
    <Routes location={address}>
      <Route element={<PackageLayout />}>
        <Route path={APP_ROUTES.uiComponent} element={<UiComponentPage />} />
      </Route>
    </Routes>
  )
  return <ShownPackages project={PROJECT} page={page} />
}

export const COMPONENT_SHEETS = { component: ComponentPage }
