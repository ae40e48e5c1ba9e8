import type { ParameterOverride } from '#core/model/domain-types/actions/delegated-action.ts'
import { DelegatedAction, type DelegatedActionOrigin } from '#core/model/domain-types/actions/delegated-action.ts'
import type { DomainType, LocalDomainType, OverlayDomainType } from '#core/model/domain-types/domain-type.ts'
import type { DomainTypeSort } from '#core/model/domain-types/domain-type-sort.ts'
import { ResolvedIdentity } from '#core/model/domain-types/identity/identity-spec.ts'
import { singleEntryInstanceId } from '#core/model/domain-types/identity/single-entry-id.ts'
import {
  composeDeclaredProperties,
  ResolvedPropertyCollection,
} from '#core/model/domain-types/properties/held-properties.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import {
  type InlineElementPath,
  type InlineElementSchemaPathFailure,
  type InlineElementSchemaSite,
  resolveInlineElementSchemaPath,
} from '#core/model/instances/inline-element-slot.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { Result } from '#core/values/result.ts'
import { composeOverlayProperties, type OverlayProperties, type TypeProperties } from './overlay-properties.ts'

/** A delegated action as a type has it, be it stated there or carried from the source. */
export type HeldDelegatedAction = {
  readonly origin: DelegatedActionOrigin
  /** With all overrides that apply. The very object of the source where the overlay states nothing. */
  readonly authored: DelegatedAction
  /** What an overlay states itself for an action of its source. */
  readonly localParameterOverrides?: readonly ParameterOverride[]
}

/** The id of a single entry's one row. */
type FixedInstanceId =
  | { readonly kind: 'fixed'; readonly id: DomainTypeInstanceId }
  | { readonly kind: 'invalidName'; readonly rootDefinitionName: DomainTypeName }
  /** The type is no single entry. */
  | { readonly kind: 'none' }
  /** The name that gives the id stands behind a broken source. */
  | { readonly kind: 'unresolved' }

type ResolvedTypeFields = {
  readonly kind: DomainType['kind']
  readonly name: DomainTypeName
  readonly properties: TypeProperties
  readonly identity: ResolvedIdentity
  readonly delegatedActions: readonly HeldDelegatedAction[]
  readonly sort: DomainTypeSort
  /** The name of the local type at the root; absent behind a broken source. */
  readonly rootDefinitionName?: DomainTypeName
}

/** A type with all that its declaration and its sources give it, as editors, checks and generated code read it. */
export type ResolvedType = ResolvedTypeFields & {
  /** The declaration that is resolved. */
  readonly host: PackageTypeKey
  readonly packageId: PackageId
  readonly effectiveProperties: EffectiveProperties
  readonly resolveInlineElementSchema: (
    propertyPath: InlineElementPath,
  ) => Result<InlineElementSchemaSite, InlineElementSchemaPathFailure>
  readonly fixedInstanceId: () => FixedInstanceId
}

/** To change a resolved type, pass its fields here again: the functions of a copy go on reading the old ones. */
export function createResolvedType(fields: ResolvedTypeFields): ResolvedType {
  const { properties } = fields
  return {
    ...fields,
    host: properties.host,
    packageId: properties.host.packageId,
    effectiveProperties: properties.effective,
    resolveInlineElementSchema: (propertyPath) =>
      resolveInlineElementSchemaPath({
        hostProperties: properties.effective.byId,
        declaringHostOf: (propertyId) => properties.requireDeclaringType(propertyId),
        propertyPath,
      }),
    fixedInstanceId: () => fixedInstanceIdOf(fields),
  }
}

function fixedInstanceIdOf({ identity, rootDefinitionName }: ResolvedTypeFields): FixedInstanceId {
  if (!identity.singleEntry) return { kind: 'none' }
  if (rootDefinitionName === undefined) return { kind: 'unresolved' }
  const id = singleEntryInstanceId(rootDefinitionName)
  return id.kind === 'success' ? { kind: 'fixed', id: id.value } : { kind: 'invalidName', rootDefinitionName }
}

export const resolveLocalType = (type: LocalDomainType, packageId: PackageId): ResolvedType =>
  createResolvedType({
    kind: 'local',
    name: type.name,
    properties: composeDeclaredProperties(type, packageId),
    identity: ResolvedIdentity.fromLocal(type),
    delegatedActions: type.delegatedActions.toArray().map((authored) => ({ origin: 'authored', authored })),
    sort: type.sort,
    rootDefinitionName: type.name,
  })

const UNKNOWN_IDENTITY: ResolvedIdentity = { singleEntry: false, singleEntryOrigin: 'none', compositeKeyOrigin: 'none' }

/** Without a source only what the overlay declares itself is left. */
export function resolveOverlayType(
  overlay: OverlayDomainType,
  packageId: PackageId,
  source: ResolvedType | undefined,
): Omit<OverlayProperties, 'properties'> & { readonly resolved: ResolvedType } {
  const inherited = source?.properties ?? new ResolvedPropertyCollection(overlay.source, [])
  const { properties, ...findings } = composeOverlayProperties(overlay, packageId, inherited)
  const resolved = createResolvedType({
    kind: 'overlay',
    name: overlay.name,
    properties,
    identity: ResolvedIdentity.fromOverlay(overlay, source?.identity ?? UNKNOWN_IDENTITY),
    delegatedActions: composeDelegatedActions(overlay, source?.delegatedActions ?? []),
    sort: overlay.sort,
    rootDefinitionName: source?.rootDefinitionName,
  })
  return { ...findings, resolved }
}

/** The actions of the source, then those that the overlay adds. */
function composeDelegatedActions(
  { delegatedActions }: OverlayDomainType,
  sourceActions: readonly HeldDelegatedAction[],
): readonly HeldDelegatedAction[] {
  const sourceKeys = new Set(sourceActions.map(({ authored }) => authored.stableKey))
  const carried = sourceActions.map(({ authored }): HeldDelegatedAction => {
    const own = delegatedActions.get(authored.stableKey)
    if (own === undefined) return { origin: 'inheritedFromSource', authored }
    return {
      origin: 'inheritedOverride',
      authored: withOverrides(authored, own.parameterOverrides),
      localParameterOverrides: own.parameterOverrides,
    }
  })
  const added = delegatedActions.toArray().filter(({ stableKey }) => !sourceKeys.has(stableKey))
  return [...carried, ...added.map((authored): HeldDelegatedAction => ({ origin: 'authored', authored }))]
}

/** The source's method name stays: two names for one action would disable the type. */
function withOverrides(action: DelegatedAction, overrides: readonly ParameterOverride[]): DelegatedAction {
  const overridden = new Set(overrides.map(({ parameterName }) => parameterName))
  const kept = action.parameterOverrides.filter(({ parameterName }) => !overridden.has(parameterName))
  const combined = { ...action, parameterOverrides: [...kept, ...overrides] }
  return DelegatedAction.hasSameOverridesAs(action, combined) ? action : combined
}
