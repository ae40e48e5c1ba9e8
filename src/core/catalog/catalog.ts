/*
 * Joins the separate services into one catalog that answers lookups by service, model and action
 * name and resolves fields to schema types. Construction goes through a check that gathers the
 * reasons why services do not fit together, and a catalog exists only when there are none. The
 * lookup maps are filled once in the constructor; schema questions are handed to the resolution
 * functions, which receive the catalog itself to follow references between models. Resolved action
 * parameters are the one thing stored later, in a cache keyed by the action object.
 */
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import {
  KvxActionName,
  type KvxModelName,
  KvxPropertyName,
  KvxServiceName,
  type UnverifiedKvxActionName,
} from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { BindLoaderKey } from './bind/bind-surface.ts'
import { CatalogBindView, loaderCtorLiteralSlots } from './bind/catalog-bind-view.ts'
import type { LoaderDefaultConflict } from './bind/loader-defaults.ts'
import type { CatalogModelLocation, CatalogReading } from './catalog-reading.ts'
import type { ModelCatalog } from './models/model-catalog.ts'
import type { OperationAction, ServiceCatalog, TransactionAction } from './models/service-catalog.ts'
import type { SchemaPathFailure } from './schema/schema-path.ts'
import {
  buildSchemaProperty,
  type ResolvableField,
  type RootFieldExclusion,
  resolveModelProperties,
  resolveType,
  rootFieldExclusion,
  type SchemaMode,
} from './schema/schema-resolution.ts'
import type { CatalogSchemaError, CatalogSchemaSlot, CatalogSchemaType } from './schema/schema-type.ts'

/** An action with the service that lists it. */
export type ActionEntry<Action extends OperationAction> = {
  readonly service: ServiceCatalog
  readonly action: Action
}

type ModelAncestry = {
  /** Nearest first. */
  readonly ancestors: readonly ModelCatalog[]
  /** The parent at which the chain leaves the service's models, such as "User". */
  readonly missingParent?: KvxModelName
}

/** Why a path leads to no field that a resource's bindings may fill. */
export type ResourcePathIssue =
  | SchemaPathFailure
  | { readonly kind: 'fieldNotBindable'; readonly stepName: string; readonly reason: RootFieldExclusion }

/** Services that do not fit together. */
export type AssemblyFailure =
  | { readonly kind: 'duplicateService'; readonly name: KvxServiceName }
  | {
      readonly kind: 'actionServiceMismatch'
      readonly name: KvxActionName
      readonly service: KvxServiceName
      readonly actionKind: 'transaction' | 'operation'
    }
  | ({
      /**
       * The joined conflict type adds the parameter's name and the loader classes that disagree on
       * it.
       */
      readonly kind: 'conflictingLoaderDefault'
      readonly service: KvxServiceName
      readonly model: KvxModelName
    } & LoaderDefaultConflict)

/** All backend services, in the order of the service list. */
export class Catalog implements CatalogReading, Iterable<ServiceCatalog> {
  readonly bind: CatalogBindView
  readonly #services: ReadonlyMap<KvxServiceName, ServiceCatalog>
  /**
   * Keyed by plain string, so that a name not yet verified can be looked up as it is. Operations
   * and transactions have separate maps because callers must be able to tell which kind a name
   * belongs to.
   */
  readonly #operations: ReadonlyMap<string, ActionEntry<OperationAction>>
  readonly #transactions: ReadonlyMap<string, ActionEntry<TransactionAction>>
  /**
   * Weak keys let an entry go once its action object is no longer used elsewhere.
   */
  readonly #parameterSlots = new WeakMap<OperationAction, Result<readonly CatalogSchemaSlot[], CatalogSchemaError>>()

  /**
   * Private, so that a catalog comes from the checked factory. The maps keep just the last entry
   * for a repeated key, so a duplicate service would vanish here without a trace.
   */
  private constructor(services: readonly ServiceCatalog[]) {
    this.#services = new Map(services.map((service) => [service.serviceName, service]))
    this.#operations = entriesByName(services, (service) => service.operations)
    this.#transactions = entriesByName(services, (service) => service.transactions)
    this.bind = new CatalogBindView(this.#services)
  }

  /** Reports everything that keeps the services from forming one catalog. */
  static from(services: readonly ServiceCatalog[]): Result<Catalog, readonly AssemblyFailure[]> {
    // The checks run on the plain list before any map is built, since duplicates can still be seen
    // there. They do not stop at the first finding, so one run shows all that must be corrected.
    const failures = [
      ...duplicateServices(services),
      ...services.flatMap((service) => [...misplacedActions(service), ...conflictingDefaults(service)]),
    ]
    return failures.length === 0 ? Result.success(new Catalog(services)) : Result.failure(failures)
  }

  [Symbol.iterator](): IterableIterator<ServiceCatalog> {
    return this.#services.values()
  }

  getService(service: KvxServiceName): ServiceCatalog | undefined {
    return this.#services.get(service)
  }

  /**
   * An unknown service and an unknown model both give undefined; a caller that must tell them
   * apart asks for the service first.
   */
  getModel(service: KvxServiceName, modelName: KvxModelName): ModelCatalog | undefined {
    return this.#services.get(service)?.models.get(modelName)
  }

  getModelFor({ service, modelName }: CatalogModelLocation): ModelCatalog | undefined {
    return this.getModel(service, modelName)
  }

  /**
   * A model of an unknown service counts as no root model.
   */
  isRootModel({ service, modelName }: CatalogModelLocation): boolean {
    return this.#services.get(service)?.isRootModel(modelName) ?? false
  }

  /**
   * Parents are looked up in the model's own service. For inventory's ItemModel the walk adds
   * InventoryModel, then Namespace, and ends because Namespace has no parent. A model without a
   * parent gives an empty list.
   */
  getModelAncestry(model: ModelCatalog): ModelAncestry {
    const ancestors: ModelCatalog[] = []
    let name = model.parent
    while (name !== undefined) {
      const parent = this.getModel(model.serviceName, name)
      // The ancestors found so far are kept, so a chain that leaves the service still gives its
      // known part.
      if (parent === undefined) return { ancestors, missingParent: name }
      // A catalog folder of a user's own may have models that are each other's parents.
      if (parent === model || ancestors.includes(parent)) break
      // Only a parent not met before gets here, so the list grows by a different model on each
      // turn and the loop must end.
      ancestors.push(parent)
      name = parent.parent
    }
    return { ancestors }
  }

  /**
   * The lookup doubles as a check of an unverified name: undefined means that no operation has it,
   * though a transaction may.
   */
  getOperationActionEntry(name: KvxActionName | UnverifiedKvxActionName): ActionEntry<OperationAction> | undefined {
    return this.#operations.get(name)
  }

  getTransactionActionEntry(name: KvxActionName | UnverifiedKvxActionName): ActionEntry<TransactionAction> | undefined {
    return this.#transactions.get(name)
  }

  getTransactionAction(name: KvxActionName | UnverifiedKvxActionName): TransactionAction | undefined {
    return this.#transactions.get(name)?.action
  }

  /** Only transaction actions have a category. */
  getActionCategory(name: KvxActionName | UnverifiedKvxActionName): ActionCategory | undefined {
    return this.getTransactionAction(name)?.category
  }

  /** The service is that of the model or action that holds the field. */
  resolveFieldType(field: ResolvableField, serviceName: KvxServiceName): Result<CatalogSchemaType, CatalogSchemaError> {
    // The catalog passes itself along so that a type which refers to models can be followed
    // through it.
    return resolveType({ field, serviceName, catalog: this })
  }

  /** The fields that bindings of a resource of the model may fill. */
  resolveResourceModelProperties(
    model: ModelCatalog,
    mode: SchemaMode,
  ): Result<readonly CatalogSchemaSlot[], CatalogSchemaError> {
    return resolveModelProperties({ model, mode, catalog: this })
  }

  /** Tells a field that the model has, but its resources do not, from one that does not exist. */
  explainResourceModelPathIssue({
    model,
    mode,
    failure,
  }: {
    readonly model: ModelCatalog
    readonly mode: SchemaMode
    readonly failure: SchemaPathFailure
  }): ResourcePathIssue {
    // Exclusion concerns fields at the root of a resource. Other kinds of failure, and a missing
    // field below the root, are returned unchanged.
    if (failure.kind !== 'propertyNotFound' || failure.parentPath !== '') return failure
    const { stepName } = failure
    const property = model.getProperty(stepName)
    // The reason is undefined both when the model lacks the property and when nothing excludes it,
    // and the original failure then stands. In quest's QuestGroupModel, "quests" exists but gives
    // childResources, while "quest" does not exist.
    const reason = property && rootFieldExclusion({ catalog: this, model, property, mode })
    return reason === undefined ? failure : { kind: 'fieldNotBindable', stepName, reason }
  }

  resolveActionParameters(
    action: OperationAction,
    serviceName: KvxServiceName,
  ): Result<readonly CatalogSchemaSlot[], CatalogSchemaError> {
    // The key is the action object alone and the service name is no part of it, so an action must
    // be passed with the service that lists it. Parameters become slots of the same shape as model
    // fields, which is why their names are taken over as property names.
    return cachedCompute(this.#parameterSlots, action, () =>
      Result.traverse(action.parameters, ([name, parameter]) =>
        Result.map(this.resolveFieldType(parameter, serviceName), (type) =>
          buildSchemaProperty(KvxPropertyName.trusted(name), type, parameter),
        ),
      ),
    )
  }
}

/**
 * Serves both kinds of action, keeping the concrete action type, so that a transaction's entry
 * still offers its category.
 */
function entriesByName<Action extends OperationAction>(
  services: readonly ServiceCatalog[],
  actionsOf: (service: ServiceCatalog) => readonly Action[],
): ReadonlyMap<string, ActionEntry<Action>> {
  return new Map(
    services.flatMap((service) => actionsOf(service).map((action) => [action.action, { service, action }] as const)),
  )
}

function duplicateServices(services: readonly ServiceCatalog[]): AssemblyFailure[] {
  // Grouping gives one failure per repeated name, however often it occurs: quest listed three
  // times is still reported once.
  const byName = Map.groupBy(services, ({ serviceName }) => serviceName)
  return Array.from(byName).flatMap(([name, { length }]) => (length > 1 ? [{ kind: 'duplicateService', name }] : []))
}

/** An action is found by the service that its name begins with. */
function misplacedActions({ serviceName: service, transactions, operations }: ServiceCatalog): AssemblyFailure[] {
  // Both sides are compared in the form that action names use. "KvxQuest:Start" fits quest, but
  // under stamina the prefixes differ and the action is reported.
  const sdkName = KvxServiceName.sdkName(service)
  const misplaced = (actions: readonly OperationAction[], actionKind: 'transaction' | 'operation') =>
    actions
      .filter(({ action }) => KvxActionName.sdkServiceName(action) !== sdkName)
      .map(({ action: name }) => ({ kind: 'actionServiceMismatch', name, service, actionKind }) as const)
  return [...misplaced(transactions, 'transaction'), ...misplaced(operations, 'operation')]
}

function conflictingDefaults({ serviceName: service, models, bind }: ServiceCatalog): AssemblyFailure[] {
  return models.toArray().flatMap(({ name: model }) => {
    // The empty path asks for the loader of the model itself. A model without one yields no slots
    // and so no failure.
    const loader = bind.getLoader(BindLoaderKey.ofPath(model, []))
    const slots = loader && loaderCtorLiteralSlots(loader)
    // The slots are worked out here just to learn whether they fail; the conflict's own fields are
    // spread into the failure.
    return slots?.kind === 'failure' ? [{ kind: 'conflictingLoaderDefault', service, model, ...slots.error }] : []
  })
}
