import type { ResolvedIdentity } from '#core/model/domain-types/identity/identity-spec.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { IdentityModeAuthor } from '#core/model/project/types/canonical-identity.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'

/** Why the switch of a mode cannot be used, or should not stay as it is. */
export type IdentityModeReason =
  /** The type that an overlay extends decides it. */
  'inheritedFromSource' | 'otherModeOn'

/** Whether the type page may offer to turn a mode on or off. */
export type IdentityModeAvailability =
  | { readonly kind: 'available' }
  | { readonly kind: 'blocked'; readonly reason: IdentityModeReason }
  /** Both modes are on; either can be turned off. */
  | { readonly kind: 'conflicting'; readonly reason: 'otherModeOn' }

export type IdentityModeAvailabilities = {
  readonly singleEntry: IdentityModeAvailability
  readonly compositeKey: IdentityModeAvailability
}

/** A package that gives a type one of its modes. */
type IdentityModeHolder = PackageRef & { readonly typeName: DomainTypeName; readonly isEditable: boolean }

export type IdentityModeConflictHolders = {
  readonly singleEntryPackages: readonly IdentityModeHolder[]
  readonly compositeKeyPackages: readonly IdentityModeHolder[]
}

/** The fixed availability of a mode that an overlay takes over. */
const IDENTITY_MODE_INHERITED_FROM_SOURCE: IdentityModeAvailability = {
  kind: 'blocked',
  reason: 'inheritedFromSource',
}

export const identityModeAvailabilityOf = ({
  singleEntry,
  singleEntryOrigin,
  compositeKey,
}: ResolvedIdentity): IdentityModeAvailabilities => {
  const isKeyed = compositeKey !== undefined
  return {
    singleEntry:
      singleEntryOrigin === 'inherited'
        ? IDENTITY_MODE_INHERITED_FROM_SOURCE
        : availabilityOf({ isOn: singleEntry, isOtherOn: isKeyed }),
    compositeKey: availabilityOf({ isOn: isKeyed, isOtherOn: singleEntry }),
  }
}

function availabilityOf({
  isOn,
  isOtherOn,
}: Readonly<Record<'isOn' | 'isOtherOn', boolean>>): IdentityModeAvailability {
  if (!isOtherOn) return { kind: 'available' }
  return { kind: isOn ? 'conflicting' : 'blocked', reason: 'otherModeOn' }
}

/** The packages that give a type each of its modes, one record a package. */
export function getIdentityModeConflictHolders(
  project: Project,
  { authors }: { readonly authors: readonly IdentityModeAuthor[] },
): IdentityModeConflictHolders {
  const holdersOf = (hasMode: (author: IdentityModeAuthor) => boolean): readonly IdentityModeHolder[] => {
    const holders = authors.filter(hasMode).map(({ declaration }): [PackageId, IdentityModeHolder] => {
      const { packageId } = declaration
      const pkg = project.getPackage(packageId)
      const type = pkg?.domainTypes.get(declaration.domainTypeId)
      if (pkg === undefined || type === undefined) {
        return invariantViolation('Invariant violation: identity mode author declaration is missing')
      }
      return [packageId, { ...pkg.toRef(), typeName: type.name, isEditable: pkg.isEditable }]
    })
    return [...new Map(holders).values()]
  }
  return {
    singleEntryPackages: holdersOf(({ authored }) => authored.singleEntry),
    compositeKeyPackages: holdersOf(({ authored }) => authored.compositeKey !== undefined),
  }
}
