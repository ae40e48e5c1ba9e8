/*
 * Checks the bind data of the real catalog against rules that tie SDK methods, loaders, models and
 * operation actions together. The lists at the top are built once, at import: loaders come from
 * the loaded catalog, the remaining facts from the shipped JSON files. Most tests filter such a
 * list for entries that break a rule and compare what is left with the known exceptions, so a
 * failure prints the names concerned. The expected lists are ordered, which means a new exception
 * belongs where the order of the catalog puts it.
 */
import { expect, test } from 'vitest'
import { z } from 'zod'
import { type BindLoader, BindLoaderKey } from '#core/catalog/bind/bind-surface.ts'
import type { ServiceCatalog } from '#core/catalog/models/service-catalog.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { shippedCatalogJson } from '#fixtures/shipped-catalog-files.ts'

/** Facts of the bind files that the application does not keep. */
const storedBindSchema = z.object({
  actions: z.record(
    z.string(),
    z.object({
      ezName: z.string(),
      stampSheet: z.boolean(),
      varnModel: z.string().optional(),
      loader: z.string().nullish(),
      params: z.array(z.string()).optional(),
    }),
  ),
  loaders: z.record(z.string(), z.object({ parent: z.string().optional() })),
  unhostedActions: z.array(z.string()),
})
/**
 * Zod strips keys that a schema does not mention, so other facts in the files may change without
 * breaking these tests.
 */
const storedOperationsSchema = z.record(z.string(), z.object({ model: z.string() }))

const services = [...realCatalog]
/**
 * A service without a bind file adds nothing. A file of the wrong shape makes `parse` throw during
 * import, which fails the whole test file.
 */
const storedBinds = services.flatMap(({ serviceName }) => {
  const json = shippedCatalogJson(`${serviceName}/bind.json`)
  return json === undefined ? [] : [{ serviceName, ...storedBindSchema.parse(json) }]
})
/**
 * Flattened over all services, so a lookup needs the full action name with its prefix, as in
 * `KvxInbox:ReadMessage`.
 */
const storedActions = new Map(storedBinds.flatMap(({ actions }) => Object.entries(actions)))
/** The model that the file of operation actions names for each. */
const operationModels = new Map(
  services.flatMap(({ serviceName }) =>
    Object.entries(storedOperationsSchema.parse(shippedCatalogJson(`${serviceName}/actions.json`))).map(
      ([name, { model }]) => [name, model] as const,
    ),
  ),
)
/**
 * The service stays with its loader because a key alone is ambiguous: `Ballot` occurs in both
 * matchmaking and seasonRating.
 */
const loaders = services.flatMap((service) => service.bind.getLoaders().map((loader) => ({ service, loader })))
const modelLoaders = loaders.filter(({ loader }) => loader.embedded === undefined)
/**
 * Uses `flatMap` instead of a filter so that `element` is typed as present in the tests below.
 */
const elementLoaders = loaders.flatMap(({ service, loader }) =>
  loader.embedded === undefined ? [] : [{ service, loader, element: loader.embedded.element }],
)

const labels = (found: readonly { readonly service: ServiceCatalog; readonly loader: BindLoader }[]): string[] =>
  found.map(({ service, loader }) => `${service.serviceName} ${loader.key}`)

test('an SDK method has a list of parameters exactly when a loader hosts it', () => {
  // Compares two booleans. A missing, null or empty loader must go with absent `params`; an empty
  // list still counts as a list, so a hosted method without parameters has `[]`.
  const deviating = [...storedActions].filter(([, { loader, params }]) => !loader !== (params === undefined))
  expect(deviating).toEqual([])
})

test('exactly the methods of operation actions run transactions, and they name their model', () => {
  // For a method that is no operation action, `get` yields undefined, so `varnModel` must be
  // absent there too.
  const deviating = [...storedActions].filter(
    ([name, { stampSheet, varnModel }]) =>
      stampSheet !== operationModels.has(name) || varnModel !== operationModels.get(name),
  )
  expect(deviating).toEqual([])
})

test('the loader that hosts an operation action loads its model, but for the messages of the inbox', () => {
  // Operation actions without an SDK method are passed over.
  const deviating = [...operationModels].filter(([name, model]) => {
    const method = storedActions.get(name)
    return method !== undefined && method.loader !== model
  })
  expect(deviating).toEqual([
    ['KvxInbox:ReadMessage', 'Namespace'],
    ['KvxInbox:BatchReadMessages', 'Namespace'],
  ])
})

test('an SDK method takes every required parameter that its loaded record lacks, and none that it has', () => {
  const deviating = services.flatMap(({ operations, models, bind }) =>
    operations.flatMap(({ action, model, parameters }) => {
      const method = bind.getAction(action)
      if (method?.loader === undefined) return []
      // What the caller need not pass: the access token and the keys of the record that the loader
      // has already loaded.
      const supplied = new Set<string>(['accessToken', ...(models.get(model)?.keyChain.orderedExternalNames ?? [])])
      const taken = new Set<string>(method.params)
      // `speculativeExecute` is accepted although an action need not declare it as a parameter.
      const known = new Set<string>([...parameters.keys(), 'speculativeExecute'])
      const lacking = [...parameters].filter(
        ([name, { requirement }]) => Requirement.mayBeRequired(requirement) && !supplied.has(name) && !taken.has(name),
      )
      // Needless is a parameter that the record supplies already, or one that the action does not
      // know.
      const needless = method.params.filter((name) => supplied.has(name) || !known.has(name))
      return [...lacking.map(([name]) => name), ...needless].map((name) => `${action}.${name}`)
    }),
  )
  expect(deviating).toEqual([])
})

test('the list of methods without a loader is complete, but for matchmaking', () => {
  // The names are sorted before joining, so the stored list has to be in the default sort order as
  // well as complete.
  const deviating = storedBinds.filter(({ actions, unhostedActions }) => {
    const unhosted = Object.values(actions).filter(({ loader }) => !loader)
    return (
      unhosted
        .map(({ ezName }) => ezName)
        .toSorted()
        .join() !== unhostedActions.join()
    )
  })
  expect(deviating.map(({ serviceName }) => serviceName)).toEqual(['matchmaking'])
})

test('the loader of a model takes the keys of the model but the user ID, with twelve exceptions', () => {
  // Order counts, since the joined names are compared: keys `namespaceName, userId, name` demand
  // the constructor `namespaceName,name`. A loader without `standalone` yields undefined and
  // therefore deviates.
  const deviating = modelLoaders.filter(({ service, loader }) => {
    const keys = service.models.get(KvxModelName.trusted(loader.key))?.keyChain.orderedExternalNames ?? []
    return keys.filter((key) => key !== 'userId').join() !== loader.standalone?.ctor.join()
  })
  expect(labels(deviating)).toEqual([
    'account PlatformId',
    'chat Message',
    'friend FollowUser',
    'friend FriendUser',
    'friend PublicProfile',
    'friend ReceiveFriendRequest',
    'gateway WebSocketSession',
    'guild Guild',
    'guild IgnoreUser',
    'guild LastGuildMasterActivity',
    'guild ReceiveMemberRequest',
    'quest Progress',
  ])
})

test('the loader of an element names the record around it as its parent', () => {
  for (const { loaders: stored } of storedBinds) {
    for (const [key, { parent }] of Object.entries(stored)) expect(parent).toBe(recordAround(key))
  }
})

/**
 * Cuts at the last dot: `QuestModel.failedAcquireActions` gives `QuestModel`, and a key without a
 * dot gives undefined.
 */
const recordAround = (key: string): string | undefined =>
  key.includes('.') ? key.slice(0, key.lastIndexOf('.')) : undefined

test('the loader of an element takes what the nearest loader around it takes, and the key of the element', () => {
  const deviating = elementLoaders.filter(({ service, loader, element }) => {
    // If the loader around takes `namespaceName, doorName`, the list of `Door` elements takes the
    // same two, and the single element takes them plus its own key, such as `doorIndex`.
    const outerCtor = nearestLoaderAround(service, loader.key)?.standalone?.ctor ?? []
    // A missing `elementKey` fails the test, because joining undefined leaves a trailing comma
    // that `ctor` does not have.
    const { ctor = [], elementKey } = loader.standalone ?? {}
    const elementName = element.charAt(0).toLowerCase() + element.slice(1)
    // Joining the lists with `;` also rules out a second list class, since the constructor of the
    // outer loader contains no semicolon.
    return !(
      ctor.join() === [...outerCtor, elementKey?.name].join() &&
      loader.arrays.map((array) => array.ctor.join()).join(';') === outerCtor.join() &&
      (elementKey?.kind === 'index'
        ? elementKey.name === `${elementName}Index`
        : elementKey?.name.startsWith(elementName))
    )
  })
  expect(labels(deviating)).toEqual([])
})

/**
 * Walks outwards past records that have no loader. It ends because the key loses its last part at
 * each step, until no dot is left.
 */
function nearestLoaderAround(service: ServiceCatalog, key: string): BindLoader | undefined {
  const around = recordAround(key)
  if (around === undefined) return undefined
  return service.bind.getLoader(BindLoaderKey.trusted(around)) ?? nearestLoaderAround(service, around)
}

test('a loader yields the SDK type that is named after its model or element', () => {
  const deviating = loaders.filter(({ service, loader }) => {
    const name = loader.embedded?.element ?? loader.key
    // These three types are shared by the services and live in the `Core` namespace, as in
    // `Kvx.Unity.Core.Model.EzVerifyAction`.
    const isAction = ['VerifyAction', 'ConsumeAction', 'AcquireAction'].includes(name)
    const namespace = isAction ? 'Core' : KvxServiceName.sdkName(service.serviceName)
    return loader.standalone?.ezType !== `Kvx.Unity.${namespace}.Model.Ez${name}`
  })
  expect(labels(deviating)).toEqual([
    'friend ReceiveFriendRequest',
    'friend SendFriendRequest',
    'matchmaking Ballot',
    'quest Progress.failedRewards',
    'quest QuestModel.failedAcquireActions',
    'quest QuestModel.firstCompleteAcquireActions',
    'seasonRating Ballot',
  ])
})

test('the classes of a service have different names', () => {
  for (const { serviceName, bind } of services) {
    // `standalone` may be undefined; the inner `?? []` drops it, so it is not counted as a name.
    const names = bind
      .getLoaders()
      .flatMap(({ standalone, arrays }) => [standalone, ...arrays].flatMap((surface) => surface?.className ?? []))
    expect(new Set(names).size, serviceName).toBe(names.length)
  }
})
