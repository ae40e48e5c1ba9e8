import type { ChangeSetItem } from '#core/contract/deploy-channels.ts'
import { addsAll, earlierStackOf } from '#core/deploy/sending/earlier-stack.ts'
import { DeployStackName, type StackCandidate } from '#core/model/package-sources/stack-name.ts'
import { stronglyConnectedComponents } from '#core/values/collections/strongly-connected-components.ts'
import { DeployAllEntries, type DeployAllEntry } from './deploy-entries.ts'

// A namespace has one stack, and as long as that one has it no other can make it.

/** A resource that one stack of this deployment deletes and another one makes anew, without the data of its players. */
export type ResourceMove = {
  readonly resourceName: string
  readonly from: DeployAllEntry
  readonly to: DeployAllEntry
}

/** A resource that cannot be made, because another stack keeps it. */
export type HeldResource = {
  readonly entry: DeployAllEntry
  readonly item: ChangeSetItem
  readonly stackName: string
  readonly help: HeldResourceHelp
}

/**
 * Another package declares the same; or the package of that stack gives the resource up, but is not deployed this time;
 * or nobody in the project has the stack. A package that has nothing in a stack yet can go on with that one; for others
 * only its deletion helps, which also deletes the data of its players.
 */
type HeldResourceHelp =
  | { readonly kind: 'declaredTwice'; readonly packageName: string }
  | { readonly kind: 'deployAll'; readonly packageName: string }
  | { readonly kind: 'enterStack' | 'deleteStack' }

const stackOf = ({ stackName }: StackCandidate): string => DeployStackName.normalize(stackName)

const byStack = (entries: readonly DeployAllEntry[]): ReadonlyMap<string, DeployAllEntry> =>
  new Map(entries.map((entry) => [stackOf(entry), entry]))

export function resourceMovesOf(entries: readonly DeployAllEntry[]): readonly ResourceMove[] {
  const owners = byStack(entries)
  const givenUp = new Map(
    entries.map((entry) => [
      entry,
      new Set(DeployAllEntries.changesOf(entry, 'delete').map(({ resourceName }) => resourceName)),
    ]),
  )
  return entries.flatMap((to) =>
    DeployAllEntries.changesOf(to, 'create').flatMap(({ resourceName, heldBy }) => {
      const from = heldBy === undefined ? undefined : owners.get(heldBy)
      return from !== undefined && givenUp.get(from)?.has(resourceName) ? [{ resourceName, from, to }] : []
    }),
  )
}

export function heldResourcesOf(entries: readonly DeployAllEntry[]): readonly HeldResource[] {
  const moving = Map.groupBy(resourceMovesOf(entries), ({ to }) => to)
  const owners = byStack(entries)
  const notDeployed = entries.flatMap(({ unlistedPackages }) => unlistedPackages)
  return entries.filter(DeployAllEntries.isOpen).flatMap((entry) => {
    const arriving = new Set(moving.get(entry)?.map(({ resourceName }) => resourceName))
    return DeployAllEntries.changesOf(entry, 'create').flatMap((item): HeldResource[] => {
      const { heldBy: stackName, resourceName } = item
      if (stackName === undefined || arriving.has(resourceName)) return []
      const other = notDeployed.find((each) => stackOf(each) === stackName)
      const help =
        other === undefined ? helpFor(entry, owners.get(stackName)) : ({ kind: 'deployAll', ...nameOf(other) } as const)
      return [{ entry, item, stackName, help }]
    })
  })
}

/** A package without resources is never sent, so that its stack gives nothing up. All others keep what they declare. */
const helpFor = (entry: DeployAllEntry, owner: DeployAllEntry | undefined): HeldResourceHelp =>
  owner?.preparation.kind === 'ready'
    ? { kind: 'declaredTwice', ...nameOf(owner) }
    : { kind: isNewInStack(entry) ? 'enterStack' : 'deleteStack' }

const nameOf = ({ packageName }: StackCandidate) => ({ packageName })

/** Packages that give each other something, be it in a circle of three: whichever is sent first fails. */
export function exchangesOf(entries: readonly DeployAllEntry[]): readonly (readonly DeployAllEntry[])[] {
  const receivers = new Map(entries.map((entry) => [entry, new Set<DeployAllEntry>()]))
  for (const { from, to } of resourceMovesOf(entries)) receivers.get(from)?.add(to)
  return stronglyConnectedComponents(receivers).components.filter((members) => members.length > 1)
}

const isNewInStack = (entry: DeployAllEntry): boolean =>
  entry.changeSetState.status === 'loaded' &&
  addsAll(entry.changeSetState.result.items, DeployAllEntries.resourceCountOf(entry))

/** Its present stack loses nothing when another package takes it over. */
const leavesItsStack = (entry: DeployAllEntry): boolean =>
  entry.stackNameFrom === 'package' && (entry.preparation.kind === 'noResources' || isNewInStack(entry))

function wantedStackOf(entry: DeployAllEntry) {
  const { changeSetState } = entry
  if (entry.stackNameFrom !== 'package' || entry.preparation.kind !== 'ready') return undefined
  if (changeSetState.status !== 'loaded') return undefined
  const earlier = earlierStackOf(changeSetState.result.items, DeployAllEntries.resourceCountOf(entry))
  return earlier && { entry, ...earlier }
}

/**
 * Gives packages back the stacks that have what they declare: a renamed package keeps its stack, also when a new one has
 * taken its old name, which then gets another stack. Comparisons with the earlier stacks are void. The same list when
 * nothing changes, so that it can be asked after each round of comparisons.
 */
export function claimStacks(entries: readonly DeployAllEntry[]): readonly DeployAllEntry[] {
  const owners = byStack(entries)
  const notDeployed = new Set(entries.flatMap(({ unlistedPackages }) => unlistedPackages.map(stackOf)))
  const claimed = new Map<string, DeployAllEntry>()
  const wanted = entries
    .flatMap((entry) => wantedStackOf(entry) ?? [])
    .sort((a, b) => b.resourceCount - a.resourceCount)
  for (const { entry, stackName } of wanted) {
    const owner = owners.get(stackName)
    const isFree = owner === undefined || leavesItsStack(owner)
    if (isFree && !notDeployed.has(stackName) && !claimed.has(stackName)) claimed.set(stackName, entry)
  }
  if (claimed.size === 0) return entries

  const newNames = new Map(Array.from(claimed, ([stackName, entry]) => [entry, stackName]))
  const taken = new Set([...owners.keys(), ...claimed.keys(), ...notDeployed, ...heldStacksOf(entries)])
  for (const stackName of claimed.keys()) {
    const owner = owners.get(stackName)
    if (owner === undefined || newNames.has(owner)) continue
    const free = freeNameLike(stackName, taken)
    taken.add(free)
    newNames.set(owner, free)
  }
  return entries.map((entry) => {
    const stackName = newNames.get(entry)
    if (stackName === undefined) return entry
    const { changeSetState } = entry
    const isCompared = changeSetState.status !== 'skipped' && stackName !== stackOf(entry)
    return {
      ...entry,
      stackName,
      stackNameFrom: 'backend',
      keepsStack: false,
      changeSetState: isCompared ? { status: 'idle' } : changeSetState,
    }
  })
}

const heldStacksOf = (entries: readonly DeployAllEntry[]): readonly string[] =>
  entries.flatMap((entry) => DeployAllEntries.changesOf(entry, 'create').flatMap(({ heldBy }) => heldBy ?? []))

function freeNameLike(stackName: string, taken: ReadonlySet<string>): string {
  let number = 2
  while (taken.has(`${stackName}-${number}`)) number += 1
  return `${stackName}-${number}`
}
