/*
 * Merges what an overlay declares with what its source offers into one property collection. The
 * declared properties are settled first, because the accepted ones decide which inherited
 * properties are replaced and which names a rename can still take. The stored renames are judged
 * next, and only then is each inherited property rebuilt with its final name, state, origin and
 * conditions. Clashes do not stop the work: they come back as conflicts and inactive aliases
 * beside the properties.
 */
import type { OverlayDomainType } from '#core/model/domain-types/domain-type.ts'
import {
  claimName,
  composeDeclaredProperties,
  type HeldProperty,
  type PropertySource,
  ResolvedPropertyCollection,
} from '#core/model/domain-types/properties/held-properties.ts'
import {
  classifyStoredAliases,
  decideOverlayAliases,
  type InactiveAlias,
} from '#core/model/domain-types/properties/overlay-aliases.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import { withRenamedProperties } from '#core/values/conditions/condition-evaluation.ts'
import { type PackageId, type PropertyId, RESERVED_PROPERTY_NAME } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'

/** What a type offers of its properties, whether one declaration holds them all or several. */
export type TypeProperties = Pick<
  ResolvedPropertyCollection,
  'host' | 'effective' | 'held' | 'getResolvedById' | 'getDeclaringType' | 'requireDeclaringType'
>

/** An overlay declares a property whose id its source has already; its rows and bindings mean the source's. */
export type PropertyIdConflict = {
  readonly code: 'propertyIdConflict'
  readonly hostDeclaration: PackageTypeKey
  readonly propertyId: PropertyId
  /**
   * The name as the source resolves it; the renames that this overlay stores are not applied yet
   * when the conflict is recorded.
   */
  readonly sourcePropertyName: PropertyName
  readonly declaredPropertyName: PropertyName
}

export type OverlayProperties = {
  readonly properties: ResolvedPropertyCollection
  readonly conflicts: readonly PropertyIdConflict[]
  /**
   * Holds renames that were sorted out on classification, followed by those that lost their name
   * to another property.
   */
  readonly inactiveAliases: readonly InactiveAlias[]
}

/** The inherited properties, then the declared ones. Without a linked source `source` holds none. */
export function composeOverlayProperties(
  overlay: OverlayDomainType,
  packageId: PackageId,
  source: TypeProperties,
): OverlayProperties {
  const host = { packageId, domainTypeId: overlay.id }
  const { declared, conflicts } = acceptDeclared(overlay, packageId, source)
  // Only effective declarations replace anything. A declared property called "id" has the state
  // nameTaken, so without this filter it would push out the inherited id.
  const replacements = new Map(
    declared.filter(({ state }) => state === 'effective').map(({ property }) => [property.name, property]),
  )
  const replacementOf = ({ property }: HeldProperty) => replacements.get(property.name)
  const { aliasCandidates, inactiveAliases } = classifyStoredAliases({
    aliases: overlay.renamedInheritedProperties,
    inherited: source,
    replacementOf,
  })
  const aliases = decideOverlayAliases({
    aliasCandidates,
    properties: source,
    inheritedNames: source.effective.byName.keys(),
    declaredNames: replacements.keys(),
  })
  // Keyed by the names of the source, since inherited conditions are written in those. With price
  // renamed to cost the map holds price → cost, and a condition on price then reads cost. Rejected
  // renames stay out, or conditions would name a property that does not bear that name.
  const appliedNames = new Map(
    source.held().flatMap(({ property: { id, name } }) => {
      const localName = aliases.get(id)?.kind === 'applied' ? aliasCandidates.get(id) : undefined
      return localName === undefined ? [] : [[name, localName]]
    }),
  )
  const inherited = source.held().map((entry): HeldProperty => {
    const { declaringType } = entry
    // Done for every inherited entry, as a property that keeps its own name may have a condition
    // on a renamed one.
    const requirement = withRenamedProperties(entry.property.requirement, appliedNames)
    const property = withMembers(entry.property, { requirement })
    const origin = ORIGIN_IN_OVERLAY[entry.origin]
    // Comes before the renames, so a replaced property keeps its old name and carries no alias.
    if (replacementOf(entry) !== undefined) return { property, origin, declaringType, state: 'replaced' }
    const alias = aliases.get(property.id)
    // A rejected alias is kept on the property, and the state of the source stands: what was
    // replaced there remains replaced here.
    if (alias?.kind !== 'applied') return { property, origin, declaringType, alias, state: entry.state }
    const name = aliasCandidates.get(property.id) ?? property.name
    return { property: { ...property, name }, origin, declaringType, alias, state: 'effective' }
  })
  const rejected = Array.from(aliases).flatMap(([sourcePropertyId, decision]): InactiveAlias[] =>
    decision.kind === 'rejected' ? [{ sourcePropertyId, aliasName: decision.attemptedName, reason: 'nameTaken' }] : [],
  )
  return {
    properties: new ResolvedPropertyCollection(host, [...inherited, ...declared]),
    conflicts,
    inactiveAliases: [...inactiveAliases, ...rejected],
  }
}

/**
 * Seen from the next overlay up, nothing is its own any more: a property with the origin "overlay"
 * in p1 is "inheritedOverlay" in p2 and stays so further up.
 */
const ORIGIN_IN_OVERLAY: Readonly<Record<PropertySource, PropertySource>> = {
  local: 'inherited',
  inherited: 'inherited',
  overlay: 'inheritedOverlay',
  inheritedOverlay: 'inheritedOverlay',
  contributed: 'inheritedOverlay',
}

/** Leaves out what has an inherited id, so that it takes no name either. */
function acceptDeclared(overlay: OverlayDomainType, packageId: PackageId, source: TypeProperties) {
  const own = composeDeclaredProperties(overlay, packageId)
  const names = new Set<PropertyName>([RESERVED_PROPERTY_NAME])
  const conflicts: PropertyIdConflict[] = []
  const declared: HeldProperty[] = []
  for (const entry of own.held()) {
    const { id, name } = entry.property
    const inherited = source.getResolvedById(id)
    if (inherited === undefined) {
      // The state is worked out anew from the accepted properties alone, so a name used by a
      // left-out declaration remains free for a later one.
      declared.push({ ...entry, state: claimName(names, name) })
    } else {
      conflicts.push({
        code: 'propertyIdConflict',
        hostDeclaration: own.host,
        propertyId: id,
        sourcePropertyName: inherited.property.name,
        declaredPropertyName: name,
      })
    }
  }
  return { declared, conflicts }
}
