import type { DomainType, LocalDomainType, OverlayDomainType } from '#core/model/domain-types/domain-type.ts'
import type { IdentityConflictError } from '#core/model/domain-types/domain-type-error.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'

/** How rows get their ids: one fixed id, ids made of key values, or neither and people write them. */
export type IdentitySpec = {
  readonly singleEntry: boolean
  /** Never empty. */
  readonly compositeKey?: readonly PropertyId[]
}

export const IdentitySpec = {
  /** What the declaration states itself. */
  authored: (type: DomainType): IdentitySpec => ({
    singleEntry: type.singleEntry,
    compositeKey: type.kind === 'local' ? membersOf(type.compositeKey) : overridingMembersOf(type),
  }),

  /** The two modes exclude each other. */
  hasConflict: ({ singleEntry, compositeKey }: IdentitySpec): boolean =>
    singleEntry && membersOf(compositeKey) !== undefined,

  conflict: (typeName: DomainTypeName): IdentityConflictError => ({ code: 'identityModeConflict', typeName }),
}

export type CompositeKeyOrigin = 'none' | 'authored' | 'suppressed' | 'inherited'

export const CompositeKeyOrigin = {
  /** Whether the declaration decides the key itself; suppressing one is such a decision too. */
  isClaimed: (origin: CompositeKeyOrigin): boolean => origin === 'authored' || origin === 'suppressed',
}

type SingleEntryOrigin = 'none' | 'authored' | 'inherited'

/** Identity of a type together with what it takes over from the type that it overlays. */
export type ResolvedIdentity = IdentitySpec & {
  readonly compositeKeyOrigin: CompositeKeyOrigin
  readonly singleEntryOrigin: SingleEntryOrigin
}

export const ResolvedIdentity = {
  fromLocal(type: LocalDomainType): ResolvedIdentity {
    const compositeKey = membersOf(type.compositeKey)
    return {
      compositeKey,
      compositeKeyOrigin: compositeKey === undefined ? 'none' : 'authored',
      ...singleEntryOf(type.singleEntry ? 'authored' : 'none'),
    }
  },

  fromOverlay: (overlay: OverlayDomainType, source: ResolvedIdentity): ResolvedIdentity => ({
    ...compositeKeyOf(overlay, source),
    ...singleEntryOf(overlay.singleEntry ? 'authored' : source.singleEntry ? 'inherited' : 'none'),
  }),
}

const singleEntryOf = (singleEntryOrigin: SingleEntryOrigin) => ({
  singleEntry: singleEntryOrigin !== 'none',
  singleEntryOrigin,
})

function compositeKeyOf(
  overlay: OverlayDomainType,
  source: ResolvedIdentity,
): Pick<ResolvedIdentity, 'compositeKey' | 'compositeKeyOrigin'> {
  if (overlay.compositeKeyMode.kind === 'inherit') {
    const { compositeKey } = source
    return { compositeKey, compositeKeyOrigin: compositeKey === undefined ? 'none' : 'inherited' }
  }
  const compositeKey = overridingMembersOf(overlay)
  return { compositeKey, compositeKeyOrigin: compositeKey === undefined ? 'suppressed' : 'authored' }
}

const overridingMembersOf = ({ compositeKeyMode: mode }: OverlayDomainType): readonly PropertyId[] | undefined =>
  mode.kind === 'override' ? membersOf(mode.members) : undefined

/** A stored key without members would give all rows one id; it counts as none. */
const membersOf = (key: readonly PropertyId[] | undefined): readonly PropertyId[] | undefined =>
  key?.length === 0 ? undefined : key
