/*
 * Flattens the compiled snapshot of a domain type into a plain record from which pages can draw.
 * projectReadView is the way in: it caches one view per snapshot object, and readViewOf fills it,
 * with helpers for the sort, the overlay, the properties and the delegated actions. Property views
 * are cached apart, per property object, so types that hold the same property share them. Whatever
 * depends on the holding type therefore stands in the entry around the property view and not in
 * it.
 */
import type { CompiledSnapshot, CompiledSnapshotDiagnostic } from '#core/model/compiled-types/compiled-snapshot.ts'
import {
  type DelegatedActionDiagnostic,
  isBlockingDelegatedActionDiagnostic,
} from '#core/model/compiled-types/delegated-actions/delegated-action-diagnostics.ts'
import type { DelegatedActionUnresolvedReason } from '#core/model/compiled-types/delegated-actions/delegated-action-target.ts'
import {
  exposedDelegatedActionParameters,
  type ResolvedDelegatedAction,
} from '#core/model/compiled-types/delegated-actions/delegated-actions.ts'
import type { MethodNameCollision } from '#core/model/compiled-types/delegated-actions/method-name-collisions.ts'
import type { ActionPropertyTransform } from '#core/model/domain-types/actions/action-property-transform.ts'
import {
  type DelegatedAction,
  DelegatedActionOrigin,
  type ParameterOverride,
} from '#core/model/domain-types/actions/delegated-action.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { DomainTypeSort } from '#core/model/domain-types/domain-type-sort.ts'
import { isCompositeKeyAuthoringCandidate } from '#core/model/domain-types/identity/composite-key-members.ts'
import type { CompositeKeyOrigin } from '#core/model/domain-types/identity/identity-spec.ts'
import {
  type AliasDecision,
  classifySortKey,
  type HeldProperty,
  type HeldPropertyState,
  type PropertySource,
  type SortKeyClassification,
} from '#core/model/domain-types/properties/held-properties.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { type IdentityModeAvailabilities, identityModeAvailabilityOf } from '#core/validation/types/identity-modes.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { BindingHint } from '#core/values/types/binding-hint.ts'
import type { LocalizedDisplayDto } from '#core/values/types/localized-display.ts'

/** A domain type with all that its declaration and its sources give it, as pages show it. */
export type DomainTypeReadView = {
  /** In its package. */
  readonly id: DomainTypeId
  readonly name: DomainTypeName
  readonly localizedDisplay: LocalizedDisplayDto
  readonly singleEntry: boolean
  /** In key order. */
  readonly compositeKey: readonly PropertyId[] | null
  readonly compositeKeyOrigin: CompositeKeyOrigin
  /**
   * True exactly when compositeKey is not null.
   */
  readonly derivesInstanceIdFromCompositeKey: boolean
  readonly identityModeAvailability: IdentityModeAvailabilities
  readonly sort: SortView
  /** The properties by which rows are read. */
  readonly effectiveProperties: {
    readonly ordered: readonly PropertyView[]
    readonly byId: ReadonlyMap<PropertyId, PropertyView>
  }
  /** Also those that are replaced or whose name is taken. */
  readonly heldProperties: readonly HeldPropertyView[]
  /**
   * All diagnostics of the snapshot, while each delegated action repeats only those that block it.
   */
  readonly diagnostics: readonly CompiledSnapshotDiagnostic[]
  readonly delegatedActions: readonly DelegatedActionReadView[]
  readonly kind: DomainType['kind']
  /** Absent for an overlay whose source does not link. */
  readonly canonicalType?: PackageTypeKey
  /**
   * True exactly when canonicalType is present; an overlay without it still has its source under
   * overlay, since that comes from the declaration.
   */
  readonly isSourceOperable: boolean
  /** Only for an overlay: what it states itself. */
  readonly overlay?: {
    readonly source: PackageTypeKey
    readonly actionPropertyTransforms: readonly ActionPropertyTransform[]
  }
}

type SortView =
  | Extract<DomainTypeSort, { readonly kind: 'id' }>
  | (Extract<DomainTypeSort, { readonly kind: 'property' }> & { readonly keyClassification: SortKeyClassification })

/**
 * The fields of the property, with its texts as plain data and two answers worked out from its
 * requirement and its binding hint.
 */
export type PropertyView = Omit<DomainTypeProperty, 'localizedDisplay'> & {
  readonly localizedDisplay: LocalizedDisplayDto
  /** Always, not only under a condition. */
  readonly isRequired: boolean
  readonly isAuthoredOnMasterRow: boolean
}

export type HeldPropertyView = {
  readonly declaration: PackageTypeKey
  readonly property: PropertyView
  readonly origin: PropertySource
  readonly state: HeldPropertyState
  readonly alias?: AliasDecision
  readonly isCompositeKeyAuthoringCandidate: boolean
}

/**
 * The status comes from the kind of the action and isBlocked from its diagnostics, so neither can
 * stand in for the other.
 */
export type DelegatedActionReadView = {
  readonly origin: DelegatedActionOrigin
  readonly isInherited: boolean
  readonly authored: DelegatedAction
  readonly localParameterOverrides?: readonly ParameterOverride[]
  readonly methodNameCollisions: readonly MethodNameCollision[]
  /**
   * Only the blocking ones, as they are filtered before they get here; empty when there are none.
   */
  readonly diagnostics: readonly DelegatedActionDiagnostic[]
  /** Something keeps it out of the generated code. */
  readonly isBlocked: boolean
} & (
  | { readonly status: 'resolved'; readonly exposedParameters: readonly ExposedParameterView[] }
  | { readonly status: 'unresolved'; readonly unresolvedReason: DelegatedActionUnresolvedReason }
  | { readonly status: 'unchecked' }
)

type ExposedParameterView = {
  readonly parameterName: KvxActionParameterName
  /** As the catalog writes it. */
  readonly type: string
  readonly required: boolean
}

/**
 * Keyed by the snapshot object: a new snapshot gets a new view even if its content is equal.
 */
const views = new WeakMap<CompiledSnapshot, DomainTypeReadView>()

/** The same view as long as nothing changes that the type is made of, also in other packages. */
export const projectReadView = (snapshot: CompiledSnapshot): DomainTypeReadView =>
  cachedCompute(views, snapshot, readViewOf)

function readViewOf(snapshot: CompiledSnapshot): DomainTypeReadView {
  const { id, resolved, diagnostics, canonicalType, localizedDisplay } = snapshot
  const { kind, name, identity, properties } = resolved
  // Undefined means that there is no composite key; the view says null instead, while the check
  // for candidates gets the undefined as it is.
  const { compositeKey } = identity
  // Built once, so that the list and the map below hold the same views in the same order.
  const ordered = resolved.effectiveProperties.ordered.map(propertyView)
  return {
    id,
    name,
    localizedDisplay,
    singleEntry: identity.singleEntry,
    compositeKey: compositeKey ?? null,
    compositeKeyOrigin: identity.compositeKeyOrigin,
    derivesInstanceIdFromCompositeKey: compositeKey !== undefined,
    identityModeAvailability: identityModeAvailabilityOf(identity),
    sort: sortView(snapshot),
    effectiveProperties: { ordered, byId: new Map(ordered.map((property) => [property.id, property])) },
    heldProperties: properties.held().map((held) => resolvedPropertyToView(held, compositeKey)),
    diagnostics,
    delegatedActions: delegatedActionViews(snapshot),
    kind,
    ...(canonicalType && { canonicalType }),
    isSourceOperable: canonicalType !== undefined,
    ...overlayView(snapshot),
  }
}

function sortView({ resolved: { sort, effectiveProperties } }: CompiledSnapshot): SortView {
  if (sort.kind === 'id') return sort
  // The key is classified against the properties by which rows are read, so the result depends on
  // the compiled type and not on the sort alone: an optional property as key gives notRequired.
  return { ...sort, keyClassification: classifySortKey(effectiveProperties, sort.propertyId) }
}

/**
 * Gives an object to spread, so that a type without an overlay has no such key at all. Source and
 * transforms are read from the declaration, hence they are there even if the source does not link.
 */
function overlayView({ overlay }: CompiledSnapshot): Pick<DomainTypeReadView, 'overlay'> {
  if (overlay === undefined) return {}
  const { source, actionPropertyTransforms } = overlay.declaration
  return {
    overlay: {
      source,
      actionPropertyTransforms: actionPropertyTransforms.toArray(),
    },
  }
}

/**
 * The key is the property object alone, so a view may hold nothing that depends on the type or
 * package that shows it.
 */
const propertyViews = new WeakMap<DomainTypeProperty, PropertyView>()

/** One view serves all types that hold the property. */
export const propertyView = (property: DomainTypeProperty): PropertyView =>
  cachedCompute(propertyViews, property, () => ({
    ...property,
    localizedDisplay: property.localizedDisplay.toSnapshotDto(),
    isRequired: Requirement.isAlwaysRequired(property.requirement),
    isAuthoredOnMasterRow: BindingHint.isAuthoredOnMasterRows(property.bindingHint),
  }))

/**
 * Adds to the shared property view what differs from one holder to the next. Whether the property
 * may join the composite key depends on the key of this type, so the answer cannot be cached with
 * the property.
 */
function resolvedPropertyToView(
  { property, declaringType, origin, state, alias }: HeldProperty,
  compositeKey: readonly PropertyId[] | undefined,
): HeldPropertyView {
  return {
    declaration: declaringType,
    property: propertyView(property),
    origin,
    state,
    ...(alias && { alias }),
    isCompositeKeyAuthoringCandidate: isCompositeKeyAuthoringCandidate(property, compositeKey),
  }
}

function delegatedActionViews({
  resolvedDelegatedActions,
  diagnostics,
}: CompiledSnapshot): readonly DelegatedActionReadView[] {
  if (resolvedDelegatedActions.length === 0) return []
  // Groups by stable key, so that each action finds its diagnostics in one lookup. An action
  // without any gets undefined, which the default parameter of the next function turns into an
  // empty list.
  const byAction = Map.groupBy(diagnostics.filter(isBlockingDelegatedActionDiagnostic), ({ stableKey }) => stableKey)
  return resolvedDelegatedActions.map((action) =>
    resolvedDelegatedActionToReadView(action, byAction.get(action.authored.stableKey)),
  )
}

/**
 * The diagnostics must be those of this action alone: one blocking entry among them is enough to
 * mark it as blocked.
 */
function resolvedDelegatedActionToReadView(
  action: ResolvedDelegatedAction,
  diagnostics: readonly DelegatedActionDiagnostic[] = [],
): DelegatedActionReadView {
  const { origin, authored, localParameterOverrides, methodNameCollisions } = action
  return {
    origin,
    isInherited: DelegatedActionOrigin.isInherited(origin),
    authored,
    ...(localParameterOverrides && { localParameterOverrides }),
    methodNameCollisions,
    diagnostics,
    isBlocked: diagnostics.some(isBlockingDelegatedActionDiagnostic),
    ...resolutionView(action),
  }
}

/**
 * Makes the part of the view that differs by kind, with the kind as its status. The two early
 * returns leave only resolved actions, whose parameters can be listed; the others carry no
 * exposedParameters, since an empty list would read like an action that exposes none.
 */
function resolutionView(action: ResolvedDelegatedAction) {
  if (action.kind === 'unchecked') return { status: action.kind }
  if (action.kind === 'unresolved') return { status: action.kind, unresolvedReason: action.unresolvedReason }
  const exposedParameters = exposedDelegatedActionParameters(action).map(({ parameterName, parsedType, required }) => ({
    parameterName,
    type: parsedType.typeString,
    required,
  }))
  return { status: action.kind, exposedParameters }
}
