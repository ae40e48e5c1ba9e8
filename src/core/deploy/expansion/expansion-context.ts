import type { Catalog } from '#core/catalog/catalog.ts'
import { type AggregationContext, computeAggregationContext } from '#core/deploy/reads/aggregation-context.ts'
import type { ParentInstanceOverrides } from '#core/deploy/reads/source-reads/source-read-context.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import type { SourceRead } from '#core/deploy/rows/views/outside-view-inspector.ts'
import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { ActionPropertyBindings, MasterDataProgramSlot } from '#core/model/resources/master-data/program-scopes.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { InstanceView } from '#core/rows/identity/instance-view.ts'
import type { InstanceResolverRow } from '#core/rows/identity/row-selection.ts'
import {
  type ActionProgramTargetShape,
  resolveActionProgramTargetShape,
} from '#core/transforms/requests/action-values.ts'
import { createResourceKeyResolver, type ResourceKeyResolver } from '#core/transforms/requests/output-resource-keys.ts'
import { ActionTransformResolver } from '#core/transforms/requests/transform-expansion.ts'
import { AggregationSelector } from '#core/values/expressions/aggregation.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** A resource as its rows fill it. */
export type ExpandableResource = {
  readonly id: MasterDataResourceId
  /** As the package stores it. */
  readonly authoredResource: MasterDataResource
  /** Its own mount, or that of the ancestor whose rows it reads. */
  readonly effectiveMountPath?: MountPath
  readonly bindings: ValueBindingCollection<RuntimeValueBinding>
  readonly actionProgram?: ActionProgram
  readonly actionPropertyBindings: readonly ActionPropertyBindings[]
}

export const ExpandableResource = {
  of(resource: MasterDataResource, { bound }: Pick<PackageReadScope, 'bound'>): ExpandableResource {
    const { id, declaredBindings: bindings, actionProgram, actionPropertyBindings } = resource
    const effectiveMountPath = bound.resolveEffectiveMountPath(resource)
    return { id, authoredResource: resource, effectiveMountPath, bindings, actionProgram, actionPropertyBindings }
  },
}

export type ExpansionInput = {
  readonly resource: ExpandableResource
  readonly scope: PackageReadScope
  readonly instanceResolver: DeployInstanceResolver
}

/** What expressions have calculated with, for the warnings about rows that are missing there. */
class ExpressionContext {
  readonly #selectors = new Map<string, AggregationSelector>()

  get aggregatedSelectors(): Iterable<AggregationSelector> {
    return this.#selectors.values()
  }

  record(selector: AggregationSelector): void {
    this.#selectors.set(AggregationSelector.key(selector), selector)
  }
}

/** How transforms are called for the rows of a package. */
export type TransformContext = {
  readonly resolution: ActionTransformResolver
  readonly resourceKeys: ResourceKeyResolver
}

/** Made when a row first needs it, then the same for all rows of the resource and for its action properties. */
class ExpansionFacts {
  readonly #scope: PackageReadScope & { readonly catalog: Catalog }
  readonly #instanceResolver: DeployInstanceResolver
  #transforms?: TransformContext
  #aggregation?: AggregationContext

  constructor(scope: PackageReadScope & { readonly catalog: Catalog }, instanceResolver: DeployInstanceResolver) {
    this.#scope = scope
    this.#instanceResolver = instanceResolver
  }

  get transforms(): TransformContext {
    const { project, pkg, catalog } = this.#scope
    this.#transforms ??= {
      resolution: new ActionTransformResolver({ project, rootPkg: pkg, catalog }),
      resourceKeys: createResourceKeyResolver({ pkg, project, catalog }),
    }
    return this.#transforms
  }

  get aggregation(): AggregationContext {
    this.#aggregation ??= computeAggregationContext(this.#scope.bound, this.#instanceResolver)
    return this.#aggregation
  }

  /** Nothing when no expression has needed it. */
  get usedAggregation(): AggregationContext | undefined {
    return this.#aggregation
  }
}

/** What the rows of one resource are filled with. */
export type BindingExpansionContext = ExpansionInput & {
  readonly catalog: Catalog
  readonly instanceView: InstanceView
  /** Of the model's bindings and of the root program. */
  readonly expressionContext: ExpressionContext
  /** Whether the program gives one action or a list. */
  readonly programShape: ActionProgramTargetShape
  readonly facts: ExpansionFacts
  /** One for each action property group, in their order. */
  readonly groups: readonly ActionGroupContext[]
}

type ActionGroupContext = {
  readonly propertyName: KvxPropertyName
  readonly slot: MasterDataProgramSlot
  readonly context: BindingExpansionContext
}

export function createExpansionContext(input: ExpansionInput, instanceView: InstanceView): BindingExpansionContext {
  const { resource, scope, instanceResolver } = input
  const { catalog = invariantViolation('Invariant violation: rows are expanded without a catalog') } = scope
  const context: BindingExpansionContext = {
    ...input,
    catalog,
    instanceView,
    expressionContext: new ExpressionContext(),
    programShape: resolveActionProgramTargetShape(resource.authoredResource, catalog),
    facts: new ExpansionFacts({ ...scope, catalog }, instanceResolver),
    groups: [],
  }
  return {
    ...context,
    groups: resource.actionPropertyBindings.map((group, groupIndex) => ({
      propertyName: group.propertyName,
      slot: { kind: 'actionProperty', groupIndex },
      context: actionGroupScope(context, group),
    })),
  }
}

/** The context in which the program of an action property is the only thing to fill. */
const actionGroupScope = (
  context: BindingExpansionContext,
  { propertyName, program }: ActionPropertyBindings,
): BindingExpansionContext => {
  const { resource, catalog } = context
  return {
    ...context,
    resource: {
      ...resource,
      bindings: ValueBindingCollection.empty(),
      actionProgram: program,
      actionPropertyBindings: [],
    },
    expressionContext: new ExpressionContext(),
    programShape: resolveActionProgramTargetShape(resource.authoredResource, catalog, propertyName),
    groups: [],
  }
}

/** One row that is being filled. */
export type RowBindingContext = {
  readonly expansion: BindingExpansionContext
  readonly row: InstanceResolverRow
  /** The parent rows below which it is written. */
  readonly parentInstanceOverrides?: ParentInstanceOverrides | undefined
  /** The program that is being read. */
  readonly programRead?: SourceRead
}
