import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { type PackageId, type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'
import type { DomainTypeProperty, EffectiveProperties } from './property-tree.ts'

/** How a property came to the type that holds it. */
export type PropertySource =
  /** Declared by the local type itself. */
  | 'local'
  /** Declared by the overlay itself. */
  | 'overlay'
  /** Taken over from the local type at the root. */
  | 'inherited'
  /** Taken over from an overlay between the root and the type. */
  | 'inheritedOverlay'
  /** Added to the generated class by a declaration beside the one that gives the class. */
  | 'contributed'

export const PropertySource = {
  /** Whether an overlay added the property to what the root declares. */
  isOverlayAdditional: (origin: PropertySource): boolean => origin === 'overlay' || origin === 'inheritedOverlay',
}

/** Only effective properties are read and written; the others are kept so that they can be named and mended. */
export type HeldPropertyState =
  | 'effective'
  /** The overlay declares a property of that name itself. */
  | 'replaced'
  /** A property before it has the name. */
  | 'nameTaken'

/** What became of the name that an overlay gives to an inherited property. */
export type AliasDecision =
  | { readonly kind: 'applied'; readonly sourcePropertyName: PropertyName }
  | { readonly kind: 'rejected'; readonly attemptedName: PropertyName }

export type HeldProperty = {
  /** With the name that it has here. */
  readonly property: DomainTypeProperty
  readonly origin: PropertySource
  readonly declaringType: PackageTypeKey
  readonly alias?: AliasDecision
  readonly state: HeldPropertyState
}

/** All properties that a type has by its declaration and its sources; no two share an id. */
export class ResolvedPropertyCollection {
  readonly host: PackageTypeKey
  readonly #held: readonly HeldProperty[]
  readonly #byId: ReadonlyMap<PropertyId, HeldProperty>
  readonly effective: EffectiveProperties & { readonly byName: ReadonlyMap<PropertyName, DomainTypeProperty> }

  constructor(host: PackageTypeKey, held: readonly HeldProperty[]) {
    this.host = host
    this.#held = held
    this.#byId = new Map(held.map((entry) => [entry.property.id, entry]))
    const ordered = held.filter(({ state }) => state === 'effective').map(({ property }) => property)
    this.effective = {
      ordered,
      byId: new Map(ordered.map((property) => [property.id, property])),
      byName: new Map(ordered.map((property) => [property.name, property])),
    }
  }

  held(): readonly HeldProperty[] {
    return this.#held
  }

  getResolvedById(id: PropertyId): HeldProperty | undefined {
    return this.#byId.get(id)
  }

  getDeclaringType(id: PropertyId): PackageTypeKey | undefined {
    return this.#byId.get(id)?.declaringType
  }

  requireDeclaringType(id: PropertyId): PackageTypeKey {
    return (
      this.getDeclaringType(id) ?? invariantViolation(`Invariant violation: property '${id}' is not held by this type`)
    )
  }
}

/** The properties that the declaration brings along itself, before those of its sources join them. */
export function composeDeclaredProperties(type: DomainType, packageId: PackageId): ResolvedPropertyCollection {
  const declaringType = { packageId, domainTypeId: type.id }
  const origin = type.kind
  const names = new Set<PropertyName>()
  const properties = type.kind === 'local' ? [type.idProperty, ...type.declared] : type.declared.toArray()
  const held = properties.map((property): HeldProperty => {
    const state = claimName(names, property.name)
    return { property, origin, declaringType, state }
  })
  return new ResolvedPropertyCollection(declaringType, held)
}

/** Of several properties with one name the first has it. */
export function claimName(claimed: Set<PropertyName>, name: PropertyName): 'effective' | 'nameTaken' {
  if (claimed.has(name)) return 'nameTaken'
  claimed.add(name)
  return 'effective'
}

type HeldProperties = Pick<ResolvedPropertyCollection, 'host' | 'held' | 'getResolvedById'>

const isOwn = ({ host }: HeldProperties, { declaringType }: HeldProperty): boolean =>
  PackageTypeKey.equals(declaringType, host)

/** The properties that an editor of the type can change, in their order. */
export const hostEditablePropertyIds = (properties: HeldProperties): readonly PropertyId[] =>
  properties
    .held()
    .filter((entry) => isOwn(properties, entry) && entry.property.id !== RESERVED_ID)
    .map(({ property }) => property.id)

/** Of several own properties with one name the first is read, so that another order could make rows lose a value. */
export function findReorderEffectiveNameConflict(
  properties: HeldProperties,
  newOrder: readonly PropertyId[],
): PropertyName | undefined {
  const first = new Map<PropertyName, PropertyId>()
  for (const id of newOrder) {
    const name = properties.getResolvedById(id)?.property.name
    if (name !== undefined && !first.has(name)) first.set(name, id)
  }
  const changed = properties.held().find(({ property: { id, name }, state }) => {
    const next = first.get(name)
    return state === 'effective' && newOrder.includes(id) && next !== id
  })
  return changed?.property.name
}

export function findInheritedById(properties: HeldProperties, id: PropertyId): HeldProperty | undefined {
  const entry = properties.getResolvedById(id)
  return entry === undefined || isOwn(properties, entry) ? undefined : entry
}

export const hasInheritedId = (properties: HeldProperties, id: PropertyId): boolean =>
  findInheritedById(properties, id) !== undefined

/** `except` is an inherited property that may have the name. */
export const holdsAppliedAliasNamed = (properties: HeldProperties, name: PropertyName, except?: PropertyId): boolean =>
  properties
    .held()
    .some(({ property, alias }) => alias?.kind === 'applied' && property.name === name && property.id !== except)

/** The inherited property whose place an own one of this name takes. Its name at the source counts. */
export const findReplacedByName = (properties: HeldProperties, name: PropertyName): HeldProperty | undefined =>
  properties
    .held()
    .find((entry) => !isOwn(properties, entry) && entry.state === 'effective' && sourceNameOf(entry) === name)

/** The name that the property has where the type inherits it from. */
export const sourceNameOf = ({ property, alias }: HeldProperty): PropertyName =>
  alias?.kind === 'applied' ? alias.sourcePropertyName : property.name

/** Why the rows of a type can or cannot be ordered by a property. */
export type SortKeyClassification = 'sortable' | 'missing' | 'notComparable' | 'notRequired'

const COMPARABLE: readonly PropertyType['kind'][] = ['primitive', 'enum', 'ref']

/** Each row needs a place in the order, so each needs a value. */
export function classifySortKey(
  { byId }: { readonly byId: ReadonlyMap<PropertyId, Pick<DomainTypeProperty, 'type' | 'requirement'>> },
  propertyId: PropertyId,
): SortKeyClassification {
  const property = byId.get(propertyId)
  if (property === undefined) return 'missing'
  if (!COMPARABLE.includes(property.type.kind)) return 'notComparable'
  return Requirement.isAlwaysRequired(property.requirement) ? 'sortable' : 'notRequired'
}
