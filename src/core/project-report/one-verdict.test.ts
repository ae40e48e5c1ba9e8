import fc from 'fast-check'
import { expect, test } from 'vitest'
import { loadTemplateParser } from '#codegen/emit/authored/template-nodes.ts'
import type { GenerationOutcome } from '#codegen/emit/run/generation-outcome.ts'
import { executeGeneration } from '#codegen/emit/run/generation-run.ts'
import type { Project } from '#core/model/project/project.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { syntax } from '#fixtures/csharp-syntax.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { randomBindings } from '#fixtures/random-bindings.ts'
import { randomGame } from '#fixtures/random-games.ts'
import { sendingGames } from '#fixtures/random-transforms.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { directSourceOf } from '#fixtures/short-form/references.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'
import { effectsOf } from './effects.ts'
import { forecastOf } from './forecast.ts'
import { packageReport } from './package-report.ts'
import { type ProjectReport, projectReport } from './project-report.ts'

const templateParser = await loadTemplateParser()

/** The errors of a project that neither refuse a package nor stop the code. */
function idleErrorsOf(reported: { readonly project: Project; readonly run?: GenerationOutcome }): readonly Finding[] {
  const scope = { ...reported, catalog }
  const errors = Array.from(reported.project).flatMap((pkg) => {
    const { subjects, findingsOf } = packageReport({ ...scope, pkg })
    return subjects.flatMap(findingsOf).filter(({ tier }) => tier === 'error')
  })
  return errors.filter((error) => {
    const { refusedPackages, stopsCode } = effectsOf(error, scope)
    return refusedPackages.length === 0 && !stopsCode
  })
}

/** Errors and refusals go together, and each error stops something. */
function expectOneVerdict(packages: ShortProject): ProjectReport {
  const project = buildProject(packages)
  const run = executeGeneration({ project, catalog, syntax, templateParser })
  const reported = { project, catalog, load: [], run }
  const isRefused = (['deploy', 'generation'] as const).some(
    (operation) => forecastOf({ ...reported, operation })?.outcome === 'refused',
  )
  const report = projectReport(reported)
  expect(report.total > 0, JSON.stringify(packages)).toBe(isRefused)
  expect(idleErrorsOf(reported), JSON.stringify(packages)).toEqual([])
  return report
}

const games: readonly [string, fc.Arbitrary<ShortProject>][] = [
  ['with conditions', randomGame],
  ['with prices of other packages', sendingGames.map(({ project }) => project)],
  ['with bindings of all kinds', randomBindings],
]

test.each(games)(
  'games %s have errors exactly when they cannot be sent or generated, and each of them stops something',
  (_, arbitrary) => {
    for (const packages of fc.sample(arbitrary, { numRuns: 12, seed: 22 })) expectOneVerdict(packages)
  },
)

const ALWAYS = { requirement: { kind: 'always' } }

test.each<[string, ShortProject, number]>([
  [
    'whose properties name a type that is gone',
    { core: { types: { Guild: { properties: { master: 'ref Role', member: 'ref Role' } } } } },
    1,
  ],
  [
    'with required lists that no asset can hold, all of them empty',
    {
      core: {
        types: { Guild: { properties: { ranks: { type: 'int32[]', bindingHint: 'assetDelivery', ...ALWAYS } } } },
        rows: { Guild: { clan: {} } },
      },
    },
    0,
  ],
  [
    'with elements that get no assets, because they have no key',
    {
      core: {
        types: {
          Quest: {
            properties: { steps: { elements: { hint: { type: 'int32', bindingHint: 'assetDelivery', ...ALWAYS } } } },
          },
        },
        rows: { Quest: { first: { steps: [{}] } } },
      },
    },
    0,
  ],
])('a game %s is refused exactly when it has errors', (_, packages, errors) => {
  expect(expectOneVerdict(packages).total).toBe(errors)
})

const itemOfOffer = {
  kind: 'domainProperty',
  source: { ...directSourceOf('Offer.item'), scopes: [{ kind: 'parent', parentResourceId: 'md_Offers' }] },
}
const callOf = (transform: string, parameterName: string, source: unknown) => ({
  target: { kind: 'selected', transformPackageId: 'core', transformId: `at_${transform}` },
  arguments: [{ parameterName, source }],
})
const gift = callOf('give', 'item', itemOfOffer)

test.each([
  ['of the row above', gift],
  ['inside another call', callOf('multiply', 'gifts', { kind: 'actionTransformRef', invocation: gift })],
])('an empty cell that a transform needs %s keeps the package back', (_, invocation) => {
  const project = buildProject({
    core: {
      types: { Offer: { properties: { item: 'string' } } },
      rows: { Offer: { potion: { item: 'potion' }, nothing: {} } },
      transforms: {
        give: {
          parameters: { item: 'string' },
          outputs: [
            {
              action: 'KvxInventory:AcquireItemSetByUserId',
              request: {
                userId: 'static #{userId}',
                namespaceName: 'static items',
                inventoryName: 'static bag',
                itemName: 'item',
                acquireCount: 'static 1',
              },
            },
          ],
        },
        multiply: {
          parameters: { gifts: { type: { kind: 'list', elementType: { kind: 'acquireAction' } } } },
          outputs: [
            {
              action: 'KvxExperience:MultiplyAcquireActionsByUserId',
              request: {
                userId: 'static #{userId}',
                namespaceName: 'static levels',
                experienceName: 'static player',
                propertyId: 'static p',
                rateName: 'static r',
                acquireActions: 'gifts',
              },
            },
          ],
        },
      },
      masterData: {
        Market: namedResource('exchange/Namespace', 'market'),
        Offers: { model: 'exchange/RateModel', parent: 'Market', mount: 'Offer', bindings: { name: 'Offer.id' } },
        Gifts: {
          model: 'transaction/AcquireAction',
          parent: 'Offers.acquireActions.0',
          program: { kind: 'transform', invocation },
        },
      },
    },
  })
  expect(projectReport({ project, catalog, load: [] }).total).toBe(1)
  expect(idleErrorsOf({ project })).toEqual([])
})
