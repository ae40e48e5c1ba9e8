import { z } from 'zod'
import type { BindLoader } from '#core/catalog/bind/bind-surface.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ServiceCatalog } from '#core/catalog/models/service-catalog.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import { KvxActionName, KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { FolderFiles } from './catalog-source.ts'
import type { Problem } from './problem.ts'

const ACTIONS_WITHOUT_METHOD: ReadonlySet<string> = new Set(['KvxEnhance:Unleash'])

/** Loaders whose key leads to no list of their element. */
const ODD_ELEMENT_LOADERS: ReadonlySet<string> = new Set([
  'quest Progress.failedRewards',
  'quest QuestModel.failedAcquireActions',
  'quest QuestModel.firstCompleteAcquireActions',
  'skillTree NodeModel.returnAcquireActions',
])

/** By what a list is searched, besides the keys and properties of its records. */
const SEARCH_PARAMETERS: ReadonlySet<string> = new Set([
  'chat roomNamePrefix',
  'friend withProfile',
  'guild attributes1',
  'guild attributes2',
  'guild attributes3',
  'guild attributes4',
  'guild attributes5',
  'guild includeFullMembersGuild',
  'guild joinPolicies',
  'guild orderBy',
])

/** Objects of the client SDK that have methods and stand for no model. Every service can have a "User". */
const SDK_OBJECTS: ReadonlySet<string> = new Set([
  'buff Buff',
  'distributor Distribute',
  'enhance Enhance',
  'exchange Exchange',
  'loginReward Bonus',
  'ranking2 ClusterRankingSeason',
  'ranking2 GlobalRankingSeason',
  'ranking2 SubscribeRankingSeason',
  'version Checker',
])

/** The one method that no object has. */
const METHOD_WITHOUT_OBJECT = 'KvxRealtime:Now'

/** Members of the bind files that the application does not keep. */
const storedActionsSchema = z.object({
  actions: z.record(
    z.string(),
    z.object({
      domainModel: z.string().nullish(),
      loader: z.string().nullish(),
      varnModel: z.string().optional(),
    }),
  ),
})

/** Names in the files of the client SDK that lead nowhere in the catalog. */
export function findClientSdkProblems(catalog: Catalog, files: FolderFiles): Problem[] {
  return [...catalog].flatMap((service) => {
    const file = `${service.serviceName}/bind.json`
    const text = files.get(file) ?? ''
    const lines = text.split('\n')
    return [...actionFaults(service), ...objectFaults(service, text), ...loaderFaults(catalog, service)].map(
      ({ name, message }) => {
        const line = lines.findIndex((text) => text.includes(`"${name}"`)) + 1
        return { at: `fixed/${file}${line === 0 ? '' : `:${line}`}`, message }
      },
    )
  })
}

type Fault = { readonly name: string; readonly message: string }

function actionFaults({ serviceName, bind, operations }: ServiceCatalog): Fault[] {
  const methods = bind.getActions()
  const foreign = methods
    .filter(({ action }) => KvxActionName.sdkServiceName(action) !== KvxServiceName.sdkName(serviceName))
    .map(({ action }) => ({ name: action, message: `${action} is an action of another service` }))
  const missing = operations
    .filter(({ action }) => bind.getAction(action) === undefined && !ACTIONS_WITHOUT_METHOD.has(action))
    .map(({ action }) => ({ name: action, message: `${action} has no SDK method` }))
  const unknown = operations.flatMap(({ action, parameters }) =>
    (bind.getAction(action)?.params ?? [])
      .filter((name) => !parameters.has(name) && name !== 'speculativeExecute')
      .map((name) => ({ name, message: `${action} has no parameter ${name}` })),
  )
  return [...foreign, ...missing, ...unknown]
}

/** Each method belongs to the object that its loader loads, or to another one of its service. */
function objectFaults({ serviceName, models }: ServiceCatalog, text: string): Fault[] {
  const { actions = {} } = storedActionsSchema.safeParse(parseJson(text)).data ?? {}
  return Object.entries(actions).flatMap(([name, { domainModel, loader, varnModel }]) => {
    const isObject =
      domainModel === 'User' ||
      SDK_OBJECTS.has(`${serviceName} ${domainModel}`) ||
      models.get(KvxModelName.trusted(domainModel ?? '')) !== undefined
    // Methods of operation actions may belong to what comes of the loaded record.
    const isRight = loader && varnModel === undefined ? domainModel === loader : isObject
    const isExpected = name === METHOD_WITHOUT_OBJECT ? domainModel === null : isRight
    return isExpected ? [] : [{ name, message: `${name} is no method of ${domainModel ?? 'nothing'}` }]
  })
}

function loaderFaults(catalog: Catalog, service: ServiceCatalog): Fault[] {
  const { serviceName, bind, models } = service
  return bind.getLoaders().flatMap((loader) => {
    const { key } = loader
    const [root = '', ...path] = key.split('.')
    const model = models.get(KvxModelName.trusted(root))
    if (model === undefined) return [{ name: key, message: `the loader ${key} loads no model` }]
    const isOdd = ODD_ELEMENT_LOADERS.has(`${serviceName} ${key}`)
    if (path.length > 0 && !isOdd && elementBelow(catalog, model, path) !== loader.embedded?.element) {
      return [{ name: key, message: `the loader ${key} leads to no list of ${loader.embedded?.element}` }]
    }
    return unknownParameters(service, loader, model).map((name) => ({
      name,
      message: `the loader ${key} takes ${name}, which its records do not have`,
    }))
  })
}

/** The model of the list at the end of the path. */
function elementBelow(catalog: Catalog, root: ModelCatalog, path: readonly string[]): string | undefined {
  let model: ModelCatalog | undefined = root
  let isList = false
  for (const property of path) {
    const found: ReturnType<ModelCatalog['getModelRef']> = model?.getModelRef(property)
    model = found && catalog.getModel(found.ref.targetService, found.ref.targetModel)
    isList = found !== undefined && found.arrayDepth > 0
  }
  return isList ? model?.name : undefined
}

function unknownParameters({ serviceName, bind }: ServiceCatalog, loader: BindLoader, model: ModelCatalog): string[] {
  const elementKeys = bind
    .getLoaders()
    .filter(({ key }) => loader.key === key || loader.key.startsWith(`${key}.`))
    .map(({ standalone }) => standalone?.elementKey?.name)
  const known = new Set<string | undefined>([...elementKeys, ...model.keyChain.orderedExternalNames])
  const taken = new Set([loader.standalone, ...loader.arrays].flatMap((surface) => surface?.ctor ?? []))
  return [...taken].filter(
    (name) => !known.has(name) && !model.hasProperty(name) && !SEARCH_PARAMETERS.has(`${serviceName} ${name}`),
  )
}
