/*
 * Finds where the declarations of one type disagree about the methods of its class. `contestsFor`
 * looks at names first, then at arguments, then at properties read by an action but replaced
 * elsewhere; an action with split names is kept out of the search for split arguments.
 * `collisionsAcrossDeclarations` is a separate path that compares methods with the properties of
 * other declarations. It and the search for replaced properties work on the entries that
 * `foldAncestorClaims` leaves, so they need at least two of those to find anything.
 */
import { foldAncestorClaims } from '#core/model/canonical-types/emitter-election.ts'
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import {
  type DelegatedActionDiagnostic,
  diagnosticsOfDelegatedAction,
} from '#core/model/compiled-types/delegated-actions/delegated-action-diagnostics.ts'
import type { ResolvedDelegatedAction } from '#core/model/compiled-types/delegated-actions/delegated-actions.ts'
import { createMethodNameCheck } from '#core/model/compiled-types/delegated-actions/method-name-collisions.ts'
import {
  DelegatedAction,
  type DelegatedActionMethodName,
  DelegatedActionOrigin,
} from '#core/model/domain-types/actions/delegated-action.ts'
import type { DependencyFacts } from '#core/model/project/dependency-facts.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { electOverrideClaims, type LinkedEntry, type OverrideElection } from './delegated-action-claims.ts'

/** Declarations of one type disagree about the methods of its class. */
export type DelegatedActionContest = {
  /** Those that would have to change. */
  readonly packageIds: readonly PackageId[]
} & (
  | {
      /** One name for different actions. */
      readonly kind: 'sharedName'
      readonly methodName: DelegatedActionMethodName
      /**
       * Sorted, and at least two.
       */
      readonly stableKeys: readonly string[]
    }
  | {
      /** One action under different names. */
      readonly kind: 'splitName'
      readonly stableKey: string
      readonly methodNames: readonly DelegatedActionMethodName[]
    }
  | { readonly kind: 'splitOverrides'; readonly methodName: DelegatedActionMethodName }
  | {
      /** The property of another declaration has taken the place of one that the action reads. */
      readonly kind: 'readsShadowedProperty'
      readonly methodName: DelegatedActionMethodName
      /**
       * The name under which the reading declaration knows the property.
       */
      readonly propertyName: PropertyName
    }
)

/**
 * The text covers the whole contest, package ids included, so contests with the same content share
 * a key and `contestsFor` can drop repeats by it.
 */
export const DelegatedActionContest = {
  /** Contests are sorted by it, so that their order does not follow that of the packages. */
  sortKey: (contest: DelegatedActionContest): string => DomainFingerprint.canonicalize(contest),
}

/** Every contest of one type. */
export function contestsFor(
  entries: readonly LinkedEntry[],
  dependencies: DependencyFacts,
): readonly DelegatedActionContest[] {
  // Most types have no actions at all.
  if (entries.every(({ snapshot }) => snapshot.resolvedDelegatedActions.length === 0)) return []
  // Has to run before the search for split arguments, which needs the keys with split names.
  const { contests, splitNameKeys } = findDelegatedActionNameContests(entries)
  const elections = electOverrideClaims(entries, dependencies)
  const all = [
    ...contests,
    ...findDelegatedActionOverrideContests(elections, splitNameKeys),
    ...findDelegatedActionShadowedReadContests(entries, elections),
  ]
  // The same contest can turn up twice: if `a` reads a property that `c` and `d` both have
  // replaced by one declared in `b`, both comparisons name `a` and `b`.
  const byKey = new Map(all.map((contest) => [DelegatedActionContest.sortKey(contest), contest]))
  return [...byKey.keys()].sort(compareIdentifierOrdinal).flatMap((key) => byKey.get(key) ?? [])
}

/** The packages that have an action under a name: those that state it, and those that take it over. */
type Carriers = { readonly stating: Set<PackageId>; readonly inheriting: Set<PackageId> }

function findDelegatedActionNameContests(entries: readonly LinkedEntry[]): {
  readonly contests: readonly DelegatedActionContest[]
  readonly splitNameKeys: ReadonlySet<string>
} {
  // One walk fills both tables: names with several keys are shared names, and keys with several
  // names are split names.
  const keysByName = new Map<DelegatedActionMethodName, Map<string, Carriers>>()
  const namesByKey = new Map<string, Map<DelegatedActionMethodName, Carriers>>()
  for (const { pkg, snapshot } of entries) {
    for (const { authored, origin } of snapshot.resolvedDelegatedActions) {
      const { stableKey, methodName } = authored
      const role = DelegatedActionOrigin.isInherited(origin) ? 'inheriting' : 'stating'
      recordCarrier(keysByName, methodName, stableKey)[role].add(pkg.id)
      recordCarrier(namesByKey, stableKey, methodName)[role].add(pkg.id)
    }
  }
  const contests: DelegatedActionContest[] = []
  for (const [methodName, carriers] of keysByName) {
    // A single declaration counts as the place of the clash only if it has all these keys under
    // the name. With three keys of which one declaration holds two, the contest is still raised
    // here.
    const stableKeys = [...carriers.keys()].sort(compareIdentifierOrdinal)
    // A clash inside one declaration is reported there.
    if (stableKeys.length < 2 || entries.some((entry) => holdsAllUnder(entry, methodName, stableKeys))) continue
    contests.push({ kind: 'sharedName', methodName, stableKeys, packageIds: packagesToChange(carriers.values()) })
  }
  const splitNameKeys = new Set<string>()
  for (const [stableKey, carriers] of namesByKey) {
    if (carriers.size < 2) continue
    // Two names already make a contest, so different arguments for the same action are not
    // reported on top. `Buy` with 1 against `Take` with 2 gives one `splitName` and no
    // `splitOverrides`.
    splitNameKeys.add(stableKey)
    const methodNames = [...carriers.keys()].sort(compareIdentifierOrdinal)
    contests.push({ kind: 'splitName', stableKey, methodNames, packageIds: packagesToChange(carriers.values()) })
  }
  return { contests, splitNameKeys }
}

/**
 * Returns the stored pair of sets, creating what is absent, so that callers can add to it
 * directly.
 */
const recordCarrier = <A, B>(table: Map<A, Map<B, Carriers>>, first: A, second: B): Carriers =>
  entryOf(
    entryOf(table, first, () => new Map<B, Carriers>()),
    second,
    () => ({ stating: new Set(), inheriting: new Set() }),
  )

const holdsAllUnder = (
  { snapshot }: LinkedEntry,
  methodName: DelegatedActionMethodName,
  stableKeys: readonly string[],
): boolean => {
  const held = new Set(
    snapshot.resolvedDelegatedActions
      .filter(({ authored }) => authored.methodName === methodName)
      .map(({ authored }) => authored.stableKey),
  )
  return stableKeys.every((stableKey) => held.has(stableKey))
}

/** Those that state an action; those that take it over only when none of them does. */
const packagesToChange = (carriers: Iterable<Carriers>): readonly PackageId[] =>
  distinctPackages(
    Array.from(carriers).flatMap(({ stating, inheriting }) => [...(stating.size > 0 ? stating : inheriting)]),
  )

/**
 * Sorted as well as distinct, because the ids are part of the sort key: the same packages in
 * another order would make a different contest.
 */
const distinctPackages = (packageIds: Iterable<PackageId>): readonly PackageId[] =>
  [...new Set(packageIds)].sort(compareIdentifierOrdinal)

const findDelegatedActionOverrideContests = (
  elections: ReadonlyMap<string, OverrideElection>,
  splitNameKeys: ReadonlySet<string>,
): readonly DelegatedActionContest[] =>
  Array.from(elections).flatMap(([stableKey, election]) => {
    // Past this check the action has one name in all declarations, so the name in the first claim
    // holds for the others.
    if (election.kind !== 'contested' || splitNameKeys.has(stableKey)) return []
    const [first] = election.claims
    const packageIds = distinctPackages(election.claims.map(({ linked }) => linked.pkg.id))
    return first === undefined
      ? []
      : [{ kind: 'splitOverrides', methodName: first.action.authored.methodName, packageIds } as const]
  })

/** Only between declarations on which no other builds: what an overlay replaces itself is reported there. */
function findDelegatedActionShadowedReadContests(
  entries: readonly LinkedEntry[],
  elections: ReadonlyMap<string, OverrideElection>,
): readonly DelegatedActionContest[] {
  const furthest = foldAncestorClaims(entries)
  if (furthest.length < 2) return []
  // An action is looked at only where its arguments can reach the class. If another declaration's
  // arguments were elected, and this one neither agrees with them nor builds on one that does, its
  // reads do not matter.
  return furthest.flatMap((reader) =>
    reader.snapshot.resolvedDelegatedActions
      .filter(({ authored }) => decidesOverrides(reader, elections.get(authored.stableKey)))
      .flatMap((action) => {
        const read = Array.from(propertiesReadBy(action, reader.snapshot))
        return furthest.flatMap((other) =>
          read.flatMap((propertyId) => shadowedReadContest(action, reader, other, propertyId) ?? []),
        )
      }),
  )
}

/** Whether the class has the overrides that the action has in this declaration. */
const decidesOverrides = (entry: LinkedEntry, election: OverrideElection | undefined): boolean =>
  election?.kind !== 'elected' || election.agreeing.some(({ linked }) => isOrBuildsOn(entry, linked))

/**
 * An overlay on `a` has the key of `a` among its ancestors, so it passes for a claim made by `a`.
 */
const isOrBuildsOn = ({ key, ancestors }: LinkedEntry, other: LinkedEntry): boolean =>
  key === other.key || ancestors.has(other.key)

function shadowedReadContest(
  { authored: { methodName } }: ResolvedDelegatedAction,
  reader: LinkedEntry,
  other: LinkedEntry,
  propertyId: PropertyId,
): DelegatedActionContest | undefined {
  const read = reader.snapshot.resolved.effectiveProperties.byId.get(propertyId)
  const { properties } = other.snapshot.resolved
  const held = properties.getResolvedById(propertyId)
  // A contest needs a property that the reader has in effect and the other declaration knows but
  // no longer has in effect. One that the other does not know at all has not been replaced there.
  if (read === undefined || held === undefined || held.state === 'effective') return undefined
  // If `a` reads `prop_price` and `b` puts `prop_other` under the name `price`, the lookup by name
  // in `b` finds `prop_other`, whose declaring package is `b`, so the contest names `a` and `b`.
  const shadowing = properties.effective.byName.get(held.property.name)
  const shadowingPackageId = shadowing && properties.getDeclaringType(shadowing.id)?.packageId
  // Names the package that declares the replacement, which can be one that `other` builds on;
  // `other` itself stands in when no declaring type is found.
  const packageIds = distinctPackages([reader.pkg.id, shadowingPackageId ?? other.pkg.id])
  return { kind: 'readsShadowedProperty', methodName, propertyName: read.name, packageIds }
}

/** The properties of the host that the method hands on to the backend. */
function propertiesReadBy(action: ResolvedDelegatedAction, { resolved }: CompiledSnapshot): ReadonlySet<PropertyId> {
  const overridden = action.authored.parameterOverrides.flatMap(DelegatedAction.parameterOverridePropertyIds)
  // Only a resolved action has constructor slots to look at; for an unresolved one the overrides
  // are all there is.
  const slots = action.kind === 'resolved' ? action.loaderCtorSlots : []
  // The first segment of a path names the property of the host, and a name without an effective
  // property adds nothing.
  const loading = slots.flatMap(({ valueSource }) =>
    valueSource.kind === 'hostPath' ? (resolved.properties.effective.byName.get(valueSource.path[0])?.id ?? []) : [],
  )
  return new Set([...overridden, ...loading])
}

/**
 * The class has the methods and the properties of all, so one's method can have the name of another one's property. What
 * a declaration can see itself is reported there.
 */
export function collisionsAcrossDeclarations(entries: readonly LinkedEntry[]): readonly DelegatedActionDiagnostic[] {
  const furthest = foldAncestorClaims(entries)
  if (furthest.length < 2) return []
  const properties = furthest.flatMap(({ snapshot }) => snapshot.resolved.effectiveProperties.ordered)
  const collisionsOf = createMethodNameCheck([], properties)
  // An action can reach several entries by inheritance. Grouping by stable key reports it once.
  const actions = Map.groupBy(
    furthest.flatMap(({ snapshot }) => snapshot.resolvedDelegatedActions),
    ({ authored }) => authored.stableKey,
  )
  // If even one declaration already found a collision for the action itself, the whole group is
  // skipped. Otherwise the collisions are replaced by those against the properties of all entries,
  // and the filter drops diagnostics about anything but property names.
  return Array.from(actions.values()).flatMap(([action, ...others]) =>
    action === undefined || [action, ...others].some(({ methodNameCollisions }) => methodNameCollisions.length > 0)
      ? []
      : diagnosticsOfDelegatedAction({ ...action, methodNameCollisions: collisionsOf(action) }).filter(
          ({ code }) => code === 'delegatedActionMethodNameCollidesWithBinderMember',
        ),
  )
}
