/*
 * Gathers the delegated actions that the declarations of one type bring into their shared class,
 * and answers what stands in their way. `ofType` pairs the declarations with their compiled
 * snapshots and passes them to `of`, which hands out one remembered object for the same dependency
 * facts and snapshots. Contests are worked out before construction, because they decide whether
 * `delegatedSource` is set. Collisions with property names wait until a declaration that states a
 * method asks for them.
 */
import type { CompositionSource } from '#core/model/canonical-types/composition-source.ts'
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import type { DelegatedActionDiagnostic } from '#core/model/compiled-types/delegated-actions/delegated-action-diagnostics.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import { DelegatedActionOrigin } from '#core/model/domain-types/actions/delegated-action.ts'
import type { DependencyFacts } from '#core/model/project/dependency-facts.ts'
import { canonicalDeclarationsOf } from '#core/model/project/types/canonical-declarations.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { LinkedEntry } from './delegated-action-claims.ts'
import { collisionsAcrossDeclarations, contestsFor, type DelegatedActionContest } from './delegated-action-contests.ts'

/** A contest with the action that a declaration brings into it. */
type InvolvingContest = { readonly contest: DelegatedActionContest; readonly ownStableKey?: string }

type TypeScope = Pick<PackageReadScope, 'project' | 'snapshotReader'>

const methodsOfEntries = new WeakChainCache<CanonicalTypeMethods>()

/** The methods that the declarations of one type bring into its class, and what keeps them out of it. */
export class CanonicalTypeMethods {
  /** Tells why the methods disable the type. */
  readonly delegatedSource: CompositionSource | undefined
  readonly #entries: readonly LinkedEntry[]
  /**
   * Unset until the first request that needs it; an empty list is a finished result and is not
   * computed again.
   */
  #collisions?: readonly DelegatedActionDiagnostic[]

  private constructor(entries: readonly LinkedEntry[], contests: readonly DelegatedActionContest[]) {
    this.#entries = entries
    if (contests.length > 0) {
      const packageIds = new Set(contests.flatMap((contest) => contest.packageIds))
      // The hosts of entries whose package a contest names, in entry order. If the contests name
      // only `a` and `b`, the declaration in `base` is no cause although it is among the entries.
      const causes = entries.filter(({ pkg }) => packageIds.has(pkg.id)).map(({ snapshot }) => snapshot.resolved.host)
      this.delegatedSource = { kind: 'contributorDelegatedActionConflict', causes, contests }
    }
  }

  /** One object for the same compiled declarations. */
  static of(entries: readonly LinkedEntry[], dependencies: DependencyFacts): CanonicalTypeMethods {
    // Keyed by the snapshots and not by the array, since `ofType` builds a new array on every
    // call. The package id, key and ancestors are not part of the key, so they must be the same
    // whenever the snapshots and dependency facts are.
    return cachedComputeWeakChain(
      methodsOfEntries,
      [dependencies, ...entries.map(({ snapshot }) => snapshot)],
      '',
      () => new CanonicalTypeMethods(entries, contestsFor(entries, dependencies)),
    )
  }

  static ofType({ project, snapshotReader }: TypeScope, type: PackageTypeKey): CanonicalTypeMethods {
    const { structure } = project
    // A declaration whose package or compiled snapshot is not found is left out without an error,
    // so the entries can be fewer than the declarations.
    const entries = canonicalDeclarationsOf(structure, type).flatMap((declaration): readonly LinkedEntry[] => {
      const pkg = project.getPackage(declaration.pkg.id)
      const snapshot = pkg && snapshotReader.getCompiledSnapshotById(pkg, declaration.domainType.id)
      return snapshot === undefined ? [] : [linkedEntryOf(declaration, snapshot)]
    })
    return CanonicalTypeMethods.of(entries, structure.dependencies)
  }

  /** The contests that ask the package of a declaration to change. */
  contestsInvolving(declaration: PackageTypeKey): readonly InvolvingContest[] {
    const contests =
      this.delegatedSource?.kind === 'contributorDelegatedActionConflict' ? this.delegatedSource.contests : []
    // Can be undefined for a declaration without a compiled entry. Its package still gets its
    // contests then, just without an `ownStableKey`.
    const entry = this.#entries.find(({ snapshot }) => PackageTypeKey.equals(snapshot.resolved.host, declaration))
    return contests
      .filter(({ packageIds }) => packageIds.includes(declaration.packageId))
      .map((contest) => ({ contest, ownStableKey: entry && stableKeyIn(entry.snapshot, contest) }))
  }

  /** Methods that a declaration states under the name of a property that another one adds to the class. */
  collisionsOf(declaration: PackageTypeKey): readonly DelegatedActionDiagnostic[] {
    const entry = this.#entries.find(({ snapshot }) => PackageTypeKey.equals(snapshot.resolved.host, declaration))
    // Actions taken over from elsewhere are left out, so the declaration that states the method is
    // told and not those that inherit it.
    const stated = (entry?.snapshot.resolvedDelegatedActions ?? [])
      .filter(({ origin }) => !DelegatedActionOrigin.isInherited(origin))
      .map(({ authored }) => authored.stableKey)
    if (stated.length === 0) return []
    // Computed once for the whole type and then narrowed to the keys that the asking declaration
    // states.
    this.#collisions ??= collisionsAcrossDeclarations(this.#entries)
    return this.#collisions.filter(({ stableKey }) => stated.includes(stableKey))
  }
}

/** Keeps only the id of the package, so that nothing remembered for it holds an old one. */
export const linkedEntryOf = (
  { pkg, key, ancestors }: Omit<LinkedEntry, 'snapshot'>,
  snapshot: CompiledSnapshot,
): LinkedEntry => ({ pkg: { id: pkg.id }, key, ancestors, snapshot })

/**
 * A split name is one key under several names, so the key finds the action; the other kinds carry
 * a method name to look for. In a contest over `Buy`, a declaration whose `Buy` targets `md_Items`
 * gets that action's key.
 */
const stableKeyIn = (
  { resolvedDelegatedActions }: CompiledSnapshot,
  contest: DelegatedActionContest,
): string | undefined =>
  resolvedDelegatedActions.find(({ authored }) =>
    contest.kind === 'splitName'
      ? authored.stableKey === contest.stableKey
      : authored.methodName === contest.methodName,
  )?.authored.stableKey
