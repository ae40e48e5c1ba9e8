import type { ModelCollection } from '#core/catalog/models/model-collection.ts'
import { Collection } from '#core/values/collections/collection.ts'
import type { BrandedText } from '#core/values/names/branded-text.ts'
import { type KvxActionName, type KvxActionParameterName, KvxModelName } from '#core/values/names/catalog-names.ts'
import { patternedIdType } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** A model's name, or for the elements of an embedded array the owner's name and the path to it: `BoxItems.items`. */
export type BindLoaderKey = BrandedText<'BindLoaderKey'>
/** Class of the client SDK that loads records. */
export type BindLoaderClassName = BrandedText<'BindLoaderClassName'>
/** Full C# type of the records that a loader yields, such as `Kvx.Unity.KvxLottery.Model.EzBoxItems`. */
export type BindEzTypeName = BrandedText<'BindEzTypeName'>
/** Method of the client SDK. */
export type BindMethodName = BrandedText<'BindMethodName'>

export const BindLoaderKey = {
  ...patternedIdType<BindLoaderKey>('BindLoaderKey', /^[A-Z][A-Za-z0-9]*(?:\.[A-Za-z][A-Za-z0-9]*)*$/),

  ofPath: (owner: KvxModelName, path: readonly string[]): BindLoaderKey =>
    BindLoaderKey.trusted([owner, ...path].join('.')),
}

export type LoaderDefaultValue = string | number | boolean | null

export type LoaderSurface = {
  readonly className: BindLoaderClassName
  /** The constructor's parameters in order; those with a default are the last. */
  readonly ctor: readonly KvxActionParameterName[]
  /** Never empty. */
  readonly defaults?: ReadonlyMap<KvxActionParameterName, LoaderDefaultValue>
  readonly ezType: BindEzTypeName
}

export const BIND_ELEMENT_KEY_KINDS = ['index', 'member'] as const

/** How one element of an embedded array is addressed: by its position, or by the value of one of its members. */
export type BindElementKey = {
  readonly kind: (typeof BIND_ELEMENT_KEY_KINDS)[number]
  /** The constructor's parameter that takes the position or value. */
  readonly name: KvxActionParameterName
}

export type StandaloneLoaderSurface = LoaderSurface & { readonly elementKey?: BindElementKey }
export type ArrayLoaderSurface = LoaderSurface & { readonly limit: boolean }

/** The classes that load the records of one model, or the elements of one embedded array. */
export type BindLoader = {
  readonly key: BindLoaderKey
  /** Loads one record. */
  readonly standalone?: StandaloneLoaderSurface
  /** Only for the elements of an embedded array. */
  readonly embedded?: { readonly element: KvxModelName }
  /** Load lists of records. */
  readonly arrays: readonly ArrayLoaderSurface[]
}

/** The SDK method that performs a backend action. */
export type BindAction = {
  readonly action: KvxActionName
  readonly methodName: BindMethodName
  /** The loader whose loaded record has the method. */
  readonly loader?: BindLoaderKey
  readonly params: readonly KvxActionParameterName[]
  /** The method for purchases that include a paid product. */
  readonly iapVariant?: {
    readonly methodName: BindMethodName
    readonly extraParameters: readonly { readonly name: KvxActionParameterName; readonly csharpType: string }[]
  }
}

/** Which model an operation action runs on; `fallback` keeps the one that the action's file names. */
export type OperationActionHost =
  | { readonly kind: 'resolved'; readonly model: KvxModelName }
  | {
      readonly kind: 'fallback'
      readonly model: KvxModelName
      readonly loaderKey: BindLoaderKey
      readonly reason: 'embeddedLoader' | 'unknownModel'
    }

/** What the client SDK offers for one service. */
export class BindSurfaceCatalog {
  static readonly empty = new BindSurfaceCatalog([], [])

  readonly #loaders: Collection<BindLoaderKey, BindLoader>
  readonly #actions: Collection<KvxActionName, BindAction>
  readonly #elementArrayLoaders: ReadonlyMap<KvxModelName, readonly BindLoader[]>

  constructor(loaders: readonly BindLoader[], actions: readonly BindAction[]) {
    this.#loaders = uniqueByKey(loaders, ({ key }) => key)
    this.#actions = uniqueByKey(actions, ({ action }) => action)
    const elementArrays = loaders.flatMap((loader) =>
      loader.embedded !== undefined && loader.arrays.length > 0 ? [{ loader, element: loader.embedded.element }] : [],
    )
    this.#elementArrayLoaders = new Map(
      Array.from(
        Map.groupBy(elementArrays, ({ element }) => element),
        ([element, entries]) => [element, entries.map(({ loader }) => loader)],
      ),
    )
  }

  getLoader(key: BindLoaderKey): BindLoader | undefined {
    return this.#loaders.get(key)
  }

  getLoaders(): BindLoader[] {
    return this.#loaders.toArray()
  }

  getAction(name: KvxActionName): BindAction | undefined {
    return this.#actions.get(name)
  }

  getActions(): BindAction[] {
    return this.#actions.toArray()
  }

  /** Embedded arrays whose elements are of the model, which may belong to another service. */
  getElementArrayLoaders(element: KvxModelName): readonly BindLoader[] {
    return this.#elementArrayLoaders.get(element) ?? []
  }

  /** Nothing when several embedded arrays hold the model: its name alone then tells none of them. */
  getElementArrayLoader(element: KvxModelName): BindLoader | undefined {
    const [loader, ...others] = this.getElementArrayLoaders(element)
    return others.length === 0 ? loader : undefined
  }

  /** An action runs on the record that its loader loads, which the action's file may name differently. */
  resolveOperationActionHost({
    actionName,
    catalogModel,
    modelCollection,
  }: {
    readonly actionName: KvxActionName
    readonly catalogModel: KvxModelName
    readonly modelCollection: ModelCollection
  }): OperationActionHost {
    const loaderKey = this.getAction(actionName)?.loader
    if (loaderKey === undefined) return { kind: 'resolved', model: catalogModel }
    const fallback = { kind: 'fallback', model: catalogModel, loaderKey } as const
    if (loaderKey.includes('.')) return { ...fallback, reason: 'embeddedLoader' }
    const model = Result.valueOrUndefined(KvxModelName.create(loaderKey))
    if (model === undefined || !modelCollection.has(model)) return { ...fallback, reason: 'unknownModel' }
    return { kind: 'resolved', model }
  }
}

function uniqueByKey<K extends string, V>(items: readonly V[], keyOf: (item: V) => K): Collection<K, V> {
  const collection = Collection.buildUnique({
    items,
    keyOf,
    duplicateError: keyOf,
    build: (byKey) => new Collection(byKey),
  })
  return Result.unwrapInvariant(collection, 'the loaders and actions of a bind file have names of their own')
}
