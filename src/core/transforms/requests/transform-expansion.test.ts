import { expect, test } from 'vitest'
import { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { ActionTransformResolver } from './transform-expansion.ts'

const BUY = 'KvxShop:AcquirePurchaseByUserId'

type Packages = Readonly<Record<string, ShortPackage>>

/** The first transform of the package "game", as that package sees it. */
function expand(project: Packages, packageId = 'game', name = 'start') {
  const built = buildProject(project)
  const rootPkg = built.getPackage(PackageId.trusted('game'))
  if (rootPkg === undefined) throw new Error('The project has the package')
  const resolver = new ActionTransformResolver({ project: built, rootPkg, catalog: smallCatalog })
  const found = resolver.resolveCrossPackageRef(PackageId.trusted(packageId), ActionTransformId.trusted(`at_${name}`))
  if (found.kind === 'failure') throw new Error(`There is no transform ${name}`)
  return resolver.expand(found.target)
}

const gift = { parameters: { count: 'int32' }, outputs: [{ action: BUY, request: { count: 'count' } }] }

test('called transforms send their actions in the place of the call, with the arguments of the outermost', () => {
  const { entries, diagnostics } = expand({
    base: {
      transforms: {
        gift,
        twice: {
          parameters: { amount: 'int32' },
          outputs: [
            { transform: 'gift', arguments: { count: 'amount' } },
            { transform: 'gift', arguments: { count: 'static 7' } },
          ],
        },
      },
    },
    game: {
      on: ['base'],
      transforms: {
        start: {
          parameters: { level: 'int32' },
          outputs: [
            { action: BUY, request: { count: 'static 1' } },
            { transform: 'base.twice', arguments: { amount: 'level' } },
          ],
        },
      },
    },
  })
  expect(diagnostics).toEqual([])
  expect(entries.map(({ outputIndex, output }) => [outputIndex, output.parameterMappings[0]])).toMatchObject([
    [0, { value: 1 }],
    [1, { sourceParameter: 'level' }],
    [1, { value: 7 }],
  ])
})

test('an output that the call rules out disappears without a word, whatever else the call leaves open', () => {
  const guarded = {
    parameters: { count: 'int32', level: 'int32' },
    outputs: [
      {
        kind: 'direct',
        actionName: BUY,
        parameterMappings: [{ kind: 'parameter', parameterName: 'count', sourceParameter: 'count' }],
        conditions: [{ sourceParameter: 'level', operator: 'gt', value: 5 }],
      },
    ],
  }
  const calling = (level: number) => ({ outputs: [{ transform: 'guarded', arguments: { level: `static ${level}` } }] })
  expect(expand({ game: { transforms: { start: calling(1), guarded } } })).toMatchObject({
    entries: [],
    diagnostics: [],
  })
  expect(expand({ game: { transforms: { start: calling(9), guarded } } }).diagnostics).toMatchObject([
    { kind: 'requiredTargetParameterUnbound', parameterName: 'count' },
  ])
})

const unselected = { kind: 'delegation', invocation: { target: { kind: 'unselected' }, arguments: [] } }

test.each<[string, Packages, object]>([
  [
    'of a package that the caller does not depend on',
    { far: { transforms: { gift } }, game: { transforms: { start: { outputs: [{ transform: 'far.gift' }] } } } },
    { kind: 'targetPackageNotInClosure', targetPackageId: 'far' },
  ],
  [
    'that is gone',
    { game: { transforms: { start: { outputs: [{ transform: 'gone' }] } } } },
    { kind: 'targetNotFoundInPackage', targetTransformId: 'at_gone' },
  ],
  [
    'that leads back',
    {
      game: {
        transforms: { start: { outputs: [{ transform: 'back' }] }, back: { outputs: [{ transform: 'start' }] } },
      },
    },
    { kind: 'circularReference', delegatingTransformId: 'at_back', targetTransformId: 'at_start' },
  ],
  [
    'that calls nothing itself',
    {
      game: {
        transforms: { start: { outputs: [{ transform: 'open' }] }, open: { outputs: [unselected] } },
      },
    },
    { kind: 'invalidNestedDelegationTarget', delegatingTransformId: 'at_open', delegatingOutputIndex: 0 },
  ],
  [
    'without an argument that it requires',
    { game: { transforms: { start: { outputs: [{ transform: 'gift' }] }, gift } } },
    { kind: 'requiredTargetParameterUnbound', parameterName: 'count' },
  ],
])('a call of a transform %s sends nothing and is told', (_, project, diagnostic) => {
  expect(expand(project)).toMatchObject({ entries: [], diagnostics: [{ ...diagnostic, outputIndex: 0 }] })
})

test('resources of another package are named in full, and an output without its resource sends nothing', () => {
  const naming = (resourceId: string) => ({
    kind: 'direct',
    actionName: BUY,
    resourceRef: { kind: 'local', resourceKind: 'masterData', resourceId },
    parameterMappings: [{ kind: 'resourceKey', parameterName: 'itemName' }],
    conditions: [],
  })
  const project: Packages = {
    base: {
      masterData: { Items: { model: 'shop/ItemModel' } },
      transforms: { start: { outputs: [naming('md_Items'), naming('md_Gone')] } },
    },
    game: { on: ['base'], masterData: { Gone: { model: 'shop/ItemModel' } } },
  }
  expect(expand(project, 'base')).toMatchObject({
    entries: [{ output: { resourceRef: { kind: 'external', sourcePackageId: 'base', resourceId: 'md_Items' } } }],
    resourceRefRemapDiagnostics: [{ kind: 'resourceRefTargetUnresolvable', ownerPackageId: 'base', outputIndex: 1 }],
  })
})

test('a circle is told in good time, however many ways lead into it', () => {
  const calls = Array.from({ length: 40 }, (_, index) => {
    const transform = index === 39 ? 'start' : `call${index + 1}`
    return [`call${index}`, { outputs: [{ transform }, { transform }] }]
  })
  const { entries, diagnostics } = expand({
    game: { transforms: { start: { outputs: [{ transform: 'call0' }] }, ...Object.fromEntries(calls) } },
  })
  expect(entries).toEqual([])
  expect(new Set(diagnostics.map(({ kind }) => kind))).toEqual(new Set(['circularReference']))
})
