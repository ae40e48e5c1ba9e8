/*
 * Settles whose parameter overrides count for each action in the class of a type.
 * `electOverrideClaims` collects the actions whose arguments a declaration states itself and
 * groups them by stable key; `electOverrides` then drops the claims that give way to others and
 * compares the rest. An action that nobody claims has no entry in the result, so readers of the
 * map must cope with an absent key.
 */
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import type { ResolvedDelegatedAction } from '#core/model/compiled-types/delegated-actions/delegated-actions.ts'
import { DelegatedAction } from '#core/model/domain-types/actions/delegated-action.ts'
import type { DependencyFacts } from '#core/model/project/dependency-facts.ts'
import { standingClaims } from '#core/model/project/types/canonical-identity.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** A declaration of a type with its compiled form. */
export type LinkedEntry = {
  readonly pkg: { readonly id: PackageId }
  readonly snapshot: CompiledSnapshot
  /** Text of its own coordinate. */
  readonly key: string
  /** Such texts of all that it builds on. */
  readonly ancestors: ReadonlySet<string>
}

type OverrideClaim = { readonly linked: LinkedEntry; readonly action: ResolvedDelegatedAction }

/** Whose parameter overrides an action has in the class of the whole type. */
export type OverrideElection =
  | { readonly kind: 'elected'; readonly claim: OverrideClaim; readonly agreeing: readonly OverrideClaim[] }
  | { readonly kind: 'contested'; readonly claims: readonly OverrideClaim[] }

/** Whether the declaration itself says which arguments the action gets. */
function statesOverrides(snapshot: CompiledSnapshot, action: ResolvedDelegatedAction): boolean {
  // Comes first, so an unresolved action makes no claim even when it is authored.
  if (action.kind === 'unresolved' || action.origin === 'inheritedFromSource') return false
  if (action.origin === 'authored') return true
  const { stableKey, methodName } = action.authored
  // The linked source must have an action with the same stable key, as there is nothing to compare
  // with otherwise.
  const counterpart =
    snapshot.overlay?.sourceLink?.resolved.delegatedActions.find(({ authored }) => authored.stableKey === stableKey) ??
    invariantViolation(
      `inherited delegated action '${methodName}' has no counterpart on the linked source of '${snapshot.resolved.name}'`,
    )
  // Repeating the source is no claim: if the source passes quantity 1, an overlay that also passes
  // 1 claims nothing, while one that passes 2 does.
  return !DelegatedAction.hasSameOverridesAs(action.authored, counterpart.authored)
}

/** By the stable keys of the actions. */
export function electOverrideClaims(
  entries: readonly LinkedEntry[],
  dependencies: DependencyFacts,
): ReadonlyMap<string, OverrideElection> {
  const claims = entries.flatMap((linked) =>
    linked.snapshot.resolvedDelegatedActions
      .filter((action) => statesOverrides(linked.snapshot, action))
      .map((action): OverrideClaim => ({ linked, action })),
  )
  const byKey = Map.groupBy(claims, ({ action }) => action.authored.stableKey)
  return new Map(Array.from(byKey, ([stableKey, claimed]) => [stableKey, electOverrides(claimed, dependencies)]))
}

function electOverrides(claims: readonly OverrideClaim[], dependencies: DependencyFacts): OverrideElection {
  // The claim travels along with the fields of its entry and is unwrapped again afterwards.
  const standing = standingClaims(
    claims.map((claim) => ({ ...claim.linked, claim })),
    dependencies,
  ).map(({ claim }) => claim)
  const [first, ...others] = standing
  // Grouping makes no empty groups, so at least one claim went in.
  if (first === undefined) return invariantViolation('Invariant violation: every claim gives way to another one')
  const isAgreed = others.every(({ action }) =>
    DelegatedAction.hasSameOverridesAs(action.authored, first.action.authored),
  )
  // A single standing claim agrees with itself and wins. Quantities 1 from `a` and 2 from `b` are
  // contested, but a claim of 3 from a package above both stands alone. `agreeing` includes the
  // elected claim.
  return isAgreed ? { kind: 'elected', claim: first, agreeing: standing } : { kind: 'contested', claims: standing }
}
