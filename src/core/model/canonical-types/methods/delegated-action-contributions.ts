import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import type { ContributedProperties } from '#core/model/compiled-types/composed-properties.ts'
import type { ResolvedDelegatedAction } from '#core/model/compiled-types/delegated-actions/delegated-actions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { LinkedEntry, OverrideElection } from './delegated-action-claims.ts'

/** Which declaration says how the class of the whole type calls an action. */
export type DelegatedActionClaim = {
  readonly contributor: CompiledSnapshot
  readonly action: ResolvedDelegatedAction
}

/** What the other declarations of a type add to the one that gives the class. */
export type Contributions = Pick<ContributedProperties, 'properties' | 'conflicts'> & {
  readonly actions: readonly { readonly action: ResolvedDelegatedAction; readonly source: CompiledSnapshot }[]
  /** By the stable keys of the actions. */
  readonly claims: ReadonlyMap<string, DelegatedActionClaim>
  /** By package id. */
  readonly contributed: readonly CompiledSnapshot[]
}

/** The others are those on which no other declaration builds, by package id. */
export function gatherContributions(
  elected: LinkedEntry,
  others: readonly LinkedEntry[],
  { properties, conflicts, contributedDeclarations }: ContributedProperties,
  elections: ReadonlyMap<string, OverrideElection>,
): Contributions {
  const claims = electDelegatedActionClaims([elected, ...others], elections)
  const contributors = new Set(
    others
      .map(({ snapshot }) => snapshot)
      .filter(({ resolved }) => contributedDeclarations.some((type) => PackageTypeKey.equals(type, resolved.host))),
  )
  const taken = new Set(elected.snapshot.resolvedDelegatedActions.map(({ authored }) => authored.stableKey))
  for (const stableKey of taken) {
    const contributor = claims.get(stableKey)?.contributor
    if (contributor !== undefined && contributor !== elected.snapshot) contributors.add(contributor)
  }
  const actions: Contributions['actions'][number][] = []
  for (const { snapshot } of others) {
    for (const own of snapshot.resolvedDelegatedActions) {
      const { stableKey } = own.authored
      if (taken.has(stableKey)) continue
      taken.add(stableKey)
      const { action, contributor: source } = claims.get(stableKey) ?? { action: own, contributor: snapshot }
      actions.push({ action, source })
      contributors.add(source)
    }
  }
  const contributed = others.map(({ snapshot }) => snapshot).filter((snapshot) => contributors.has(snapshot))
  return { properties, conflicts, actions, claims, contributed }
}

/** A claim is told by the first declaration that has it, since only those given here are in the class whole. */
function electDelegatedActionClaims(
  entries: readonly LinkedEntry[],
  elections: ReadonlyMap<string, OverrideElection>,
): ReadonlyMap<string, DelegatedActionClaim> {
  const claims = new Map<string, DelegatedActionClaim>()
  for (const [stableKey, election] of elections) {
    if (election.kind === 'contested') continue
    const { linked } = election.claim
    const carrier = entries.find(({ key, ancestors }) => key === linked.key || ancestors.has(linked.key))
    const contributor = carrier?.snapshot ?? linked.snapshot
    const action = contributor.resolvedDelegatedActions.find(({ authored }) => authored.stableKey === stableKey)
    if (action !== undefined) claims.set(stableKey, { contributor, action })
  }
  return claims
}
