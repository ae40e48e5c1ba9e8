import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ServiceCatalog } from '#core/catalog/models/service-catalog.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import {
  DYNAMIC_KEY_NAMES,
  KvxActionName,
  KvxActionParameterName,
  type KvxPropertyName,
  KvxServiceName,
  NAMESPACE_EXTERNAL_NAME,
} from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { type BindAction, type BindLoader, type BindLoaderClassName, BindLoaderKey } from './bind-surface.ts'
import {
  deriveLoaderCtorLiteralSlots,
  type LoaderCtorLiteralSlots,
  type LoaderDefaultConflict,
} from './loader-defaults.ts'

/** What the client SDK offers, across all services. */
export class CatalogBindView {
  readonly #services: ReadonlyMap<KvxServiceName, ServiceCatalog>
  readonly #literalSlots = new WeakMap<BindLoader, LoaderCtorLiteralSlots>()

  constructor(services: ReadonlyMap<KvxServiceName, ServiceCatalog>) {
    this.#services = services
  }

  getAction(name: KvxActionName): BindAction | undefined {
    const service = KvxServiceName.fromSdkName(KvxActionName.sdkServiceName(name))
    return this.#services.get(service)?.bind.getAction(name)
  }

  /** The loader that is declared for the model itself. */
  getLoaderSurfaceForModel(model: ModelCatalog): BindLoader | undefined {
    return this.#services.get(model.serviceName)?.bind.getLoader(BindLoaderKey.ofPath(model.name, []))
  }

  /** The one embedded array of the model's own service whose elements are of the model. */
  getElementArrayLoaderSurface(model: ModelCatalog): BindLoader | undefined {
    return this.#services.get(model.serviceName)?.bind.getElementArrayLoader(model.name)
  }

  /** The loader of the array that the path leads to from a record of the owner. */
  getLoaderSurfaceForEmbeddedPath(owner: ModelCatalog, path: readonly KvxPropertyName[]): BindLoader | undefined {
    return this.#services.get(owner.serviceName)?.bind.getLoader(BindLoaderKey.ofPath(owner.name, path))
  }

  /** The class whose loaded record has the methods of the model's delegated actions. */
  getDelegatedActionLoaderClassName(model: ModelCatalog): BindLoaderClassName | undefined {
    return this.getLoaderSurfaceForModel(model)?.standalone?.className
  }

  /** Parameters of the constructor that loads one record of the model. */
  getLoaderCtorParameterNames(model: ModelCatalog): readonly KvxActionParameterName[] | undefined {
    return this.getLoaderSurfaceForModel(model)?.standalone?.ctor
  }

  getLoaderCtorLiteralSlots(model: ModelCatalog): LoaderCtorLiteralSlots {
    const loader = this.getLoaderSurfaceForModel(model)
    if (loader === undefined) return NO_SLOTS
    return cachedCompute(this.#literalSlots, loader, () =>
      Result.unwrapInvariant(loaderCtorLiteralSlots(loader), 'the loaders of a model agree on their defaults'),
    )
  }

  /** Whether the constructor takes a key of the model by that external name. */
  isLoaderCtorKeyParameter(model: ModelCatalog, name: string): boolean {
    const externalName = model.keyChain.orderedExternalNames.find((key) => key === name)
    return externalName !== undefined && this.#takes(model, externalName) === true
  }

  /** Whether a call of the constructor may leave the key out. */
  isLoaderCtorDefaultedKey(model: ModelCatalog, externalName: KvxPropertyName): boolean {
    const defaults = this.getLoaderSurfaceForModel(model)?.standalone?.defaults
    return defaults?.has(KvxActionParameterName.fromKvxPropertyName(externalName)) ?? false
  }

  /** Whether there is a constructor and it does not take the key. */
  isLoaderCtorOmittedKey(model: ModelCatalog, externalName: KvxPropertyName): boolean {
    return this.#takes(model, externalName) === false
  }

  #takes(model: ModelCatalog, externalName: KvxPropertyName): boolean | undefined {
    return this.getLoaderCtorParameterNames(model)?.includes(KvxActionParameterName.fromKvxPropertyName(externalName))
  }
}

const NO_SLOTS: LoaderCtorLiteralSlots = { slots: new Map(), partial: new Map() }

/** Parameters that the generated code fills itself. */
const FILLED_PARAMETERS: ReadonlySet<KvxActionParameterName> = new Set(
  [NAMESPACE_EXTERNAL_NAME, ...DYNAMIC_KEY_NAMES].map(KvxActionParameterName.trusted),
)

export const loaderCtorLiteralSlots = ({
  standalone,
  arrays,
}: BindLoader): Result<LoaderCtorLiteralSlots, LoaderDefaultConflict> =>
  deriveLoaderCtorLiteralSlots(standalone === undefined ? arrays : [standalone, ...arrays], FILLED_PARAMETERS)
