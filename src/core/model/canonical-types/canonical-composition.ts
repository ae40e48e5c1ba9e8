/*
 * Merges the elected declaration of a type with what other declarations contribute into one
 * compiled snapshot. `composeElected` settles the identity first, returns the elected snapshot
 * untouched if nothing differs, and otherwise composes properties and delegated actions behind a
 * cache. Callers must sort out a contested composite key beforehand, because no identity can be
 * chosen for it here.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import { ComposedPropertyCollection } from '#core/model/compiled-types/composed-properties.ts'
import { flattenDelegatedActionDiagnostics } from '#core/model/compiled-types/delegated-actions/delegated-action-diagnostics.ts'
import type { ResolvedDelegatedAction } from '#core/model/compiled-types/delegated-actions/delegated-actions.ts'
import {
  type ComposedHost,
  resolveDelegatedActionInHost,
  resolveDelegatedActionOverridesInHost,
} from '#core/model/compiled-types/delegated-actions/delegated-actions-in-host.ts'
import { NO_CATALOG } from '#core/model/compiled-types/enrichment-cache.ts'
import type { ResolvedIdentity } from '#core/model/domain-types/identity/identity-spec.ts'
import type { CompositeKeyElection } from '#core/model/project/types/canonical-identity.ts'
import { createResolvedType } from '#core/model/project/types/resolved-type.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { Contributions } from './methods/delegated-action-contributions.ts'

type ElectedComposition = {
  readonly elected: CompiledSnapshot
  readonly contributions: Contributions
  readonly compositeKey: CompositeKeyElection<unknown>
  readonly isSingleEntry: boolean
  readonly catalog: Catalog | undefined
}

const compositions = new WeakChainCache<CompiledSnapshot>()

/** The type as its class shows it. The elected snapshot itself when the other declarations add and change nothing. */
export function composeElected(composition: ElectedComposition): CompiledSnapshot {
  const { elected, contributions, catalog } = composition
  const identity = composedIdentity(composition)
  // Compared by reference, which works because `composedIdentity` returns the very same object
  // when nothing about it changes.
  if (identity === elected.resolved.identity && contributions.contributed.length === 0) return elected
  const { contributed, claims, properties } = contributions
  // The cache also needs the outcome as text, since the same snapshots can be combined in
  // different ways. A contributor is written as its position in `contributed`: a claim by the
  // second one gives 1, one by a snapshot outside the list gives -1.
  const outcome = JSON.stringify([
    identity,
    Array.from(claims, ([stableKey, { contributor }]) => [stableKey, contributed.indexOf(contributor)]),
    properties.map(({ property }) => property.id),
  ])
  // `NO_CATALOG` fills the first place of the chain, so results made without a catalog are kept
  // apart from those made with one.
  return cachedComputeWeakChain(compositions, [catalog ?? NO_CATALOG, elected, ...contributed], outcome, () =>
    composeIdentitySnapshot(composition, identity),
  )
}

/** The elected declaration's own identity when it is the one of the whole type. */
function composedIdentity({ elected, compositeKey, isSingleEntry }: ElectedComposition): ResolvedIdentity {
  if (compositeKey.kind === 'contested') {
    return invariantViolation('A contested composite key cannot compose a canonical snapshot')
  }
  const { identity } = elected.resolved
  const key = compositeKey.kind === 'elected' ? compositeKey.key : identity.compositeKey
  // Keys are compared by their joined text, so order counts: x, y equals another x, y but not y,
  // x. Two absent keys are equal as well.
  const isSame = identity.singleEntry === isSingleEntry && key?.join() === identity.compositeKey?.join()
  return isSame ? identity : { ...identity, compositeKey: key, singleEntry: isSingleEntry }
}

function composeIdentitySnapshot(
  { elected, contributions, catalog }: ElectedComposition,
  identity: ResolvedIdentity,
): CompiledSnapshot {
  const properties = new ComposedPropertyCollection(elected.resolved.properties, contributions.properties)
  // Actions are resolved against the properties of the composed type, with those of the
  // declaration they come from at hand. Without a catalog there is no host, and the actions are
  // used without being resolved again.
  const hostFor = (source: CompiledSnapshot): ComposedHost | undefined =>
    catalog && {
      hostProperties: properties.effective,
      sourceProperties: source.resolved.properties.effective,
      catalog,
    }
  // The elected declaration's actions keep their places. One changes only if another declaration
  // holds the claim on its stable key, and then it takes the authored part from there.
  const own = elected.resolvedDelegatedActions.map((action): ResolvedDelegatedAction => {
    const claim = contributions.claims.get(action.authored.stableKey)
    if (claim === undefined || claim.contributor === elected) return action
    const host = hostFor(claim.contributor)
    const { authored } = claim.action
    return host === undefined ? { ...action, authored } : resolveDelegatedActionOverridesInHost(action, authored, host)
  })
  const added = contributions.actions.map(({ action, source }) => {
    const host = hostFor(source)
    return host === undefined ? action : resolveDelegatedActionInHost(action, host)
  })
  const resolvedDelegatedActions = [...own, ...added]
  // The same list goes into the resolved type and the snapshot, so the two agree. The elected
  // diagnostics are carried over and only those of the added actions are appended.
  return {
    ...elected,
    resolved: createResolvedType({
      ...elected.resolved,
      properties,
      identity,
      delegatedActions: resolvedDelegatedActions,
    }),
    diagnostics: [...elected.diagnostics, ...flattenDelegatedActionDiagnostics(added)],
    resolvedDelegatedActions,
  }
}
