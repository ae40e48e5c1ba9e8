import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import type { AliasDecision, HeldProperty, ResolvedPropertyCollection } from './held-properties.ts'
import { DomainTypeProperty } from './property-tree.ts'

/** New names for inherited properties, by property id. */
type PropertyAliases = ReadonlyMap<PropertyId, PropertyName>

/**
 * A stored alias without effect; it is kept, since what is in its way may go again. With "nameTaken" that is another
 * property with the name.
 */
export type InactiveAlias = {
  readonly sourcePropertyId: PropertyId
  readonly aliasName: PropertyName
} & (
  | { readonly reason: 'sourcePropertyMissing' | 'sameAsSourceName' | 'nameTaken' }
  | { readonly reason: 'replacedByDeclaration'; readonly declarationName: PropertyName }
)

type StoredAliases = {
  readonly aliases: PropertyAliases
  /** The properties that the overlay takes over. */
  readonly inherited: Pick<ResolvedPropertyCollection, 'getResolvedById'>
  /** The overlay's own property that takes the place of an inherited one. */
  readonly replacementOf: (inherited: HeldProperty) => DomainTypeProperty | undefined
}

export function classifyStoredAliases({ aliases, inherited, replacementOf }: StoredAliases): {
  readonly aliasCandidates: PropertyAliases
  readonly inactiveAliases: readonly InactiveAlias[]
} {
  const aliasCandidates = new Map<PropertyId, PropertyName>()
  const inactiveAliases: InactiveAlias[] = []
  for (const [sourcePropertyId, aliasName] of aliases) {
    const source = inherited.getResolvedById(sourcePropertyId)
    if (source === undefined || source.state === 'replaced') {
      inactiveAliases.push({ sourcePropertyId, aliasName, reason: 'sourcePropertyMissing' })
    } else if (replacementOf(source) !== undefined) {
      const declarationName = source.property.name
      inactiveAliases.push({ sourcePropertyId, aliasName, reason: 'replacedByDeclaration', declarationName })
    } else if (aliasName === source.property.name) {
      inactiveAliases.push({ sourcePropertyId, aliasName, reason: 'sameAsSourceName' })
    } else {
      aliasCandidates.set(sourcePropertyId, aliasName)
    }
  }
  return { aliasCandidates, inactiveAliases }
}

type AliasesToDecide = {
  readonly aliasCandidates: PropertyAliases
  readonly properties: Pick<ResolvedPropertyCollection, 'held'>
  /** Names that no alias may take. */
  readonly inheritedNames: Iterable<PropertyName>
  readonly declaredNames: Iterable<PropertyName>
}

/** Of two properties that ask for one name the first gets it. */
export function decideOverlayAliases({
  aliasCandidates,
  properties,
  inheritedNames,
  declaredNames,
}: AliasesToDecide): ReadonlyMap<PropertyId, AliasDecision> {
  const taken = new Set([...inheritedNames, ...declaredNames])
  const decisions = new Map<PropertyId, AliasDecision>()
  for (const { property } of properties.held()) {
    const alias = aliasCandidates.get(property.id)
    if (alias === undefined) continue
    if (DomainTypeProperty.isIdProperty(property) || DomainTypeProperty.isReservedName(alias) || taken.has(alias)) {
      decisions.set(property.id, { kind: 'rejected', attemptedName: alias })
    } else {
      decisions.set(property.id, { kind: 'applied', sourcePropertyName: property.name })
      taken.add(alias)
    }
  }
  return decisions
}
