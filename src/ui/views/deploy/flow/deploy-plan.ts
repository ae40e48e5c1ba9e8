import type { ChangeSetItem } from '#core/contract/deploy-channels.ts'
import { isNamespace, namespaceKeyOf } from '#core/deploy/template/resource-identities.ts'
import { DeployStackName, type StackNameRefusal } from '#core/model/package-sources/stack-name.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { DeployAllEntries, type DeployAllEntry, type DeployOperation } from './deploy-entries.ts'
import type { StackChange } from './stack-changes.ts'
import { exchangesOf, type HeldResource, heldResourcesOf, type ResourceMove, resourceMovesOf } from './stack-claims.ts'

/** Why nothing is deployed yet. The first that applies is told. */
export type DeployBlocker =
  /** Something is wrong in these packages themselves. They may keep others back. */
  | { readonly kind: 'refusedPackages'; readonly packageIds: readonly PackageId[] }
  | { readonly kind: 'stackNames'; readonly refusals: readonly StackNameRefusal[] }
  | { readonly kind: 'comparing'; readonly done: number; readonly total: number }
  | { readonly kind: 'notCompared'; readonly entries: readonly DeployAllEntry[] }
  /** Packages that give each other resources. */
  | { readonly kind: 'exchange'; readonly entries: readonly DeployAllEntry[] }
  | { readonly kind: 'heldResources'; readonly held: readonly HeldResource[] }
  | { readonly kind: 'warnings'; readonly entries: readonly DeployAllEntry[] }

/** A resource that is deleted, in most cases with the data that players have in it, or a row of master data. */
export type StackLoss = StackChange & {
  readonly entry: DeployAllEntry
  /** The package that makes it anew, without that data. */
  readonly movesTo?: DeployAllEntry
}

export type DeployPlan =
  | { readonly kind: 'blocked'; readonly blocker: DeployBlocker }
  | { readonly kind: 'nothingToSend' }
  | {
      readonly kind: 'ready'
      /** In the order in which they are sent. */
      readonly operations: readonly DeployOperation[]
      /** Namespaces first, without what stands inside them. */
      readonly losses: readonly StackLoss[]
      /** What they delete is not known. */
      readonly notCompared: readonly DeployAllEntry[]
    }

/** What "Deploy" does with the entries as they are now. */
export function planDeployment(entries: readonly DeployAllEntry[]): DeployPlan {
  const open = entries.filter((entry) => DeployAllEntries.hasTemplate(entry) && DeployAllEntries.isOpen(entry))
  const blocker = blockerOf(entries, open)
  if (blocker !== undefined) return { kind: 'blocked', blocker }
  if (open.length === 0) return { kind: 'nothingToSend' }
  const moves = resourceMovesOf(entries)
  const operations = inSendingOrder(open, moves).flatMap((entry) => DeployAllEntries.toOperation(entry) ?? [])
  const notCompared = open.filter(({ isPreviewWaived }) => isPreviewWaived)
  return { kind: 'ready', operations, losses: lossesOf(open, moves), notCompared }
}

function blockerOf(entries: readonly DeployAllEntry[], open: readonly DeployAllEntry[]): DeployBlocker | undefined {
  const refused = entries.filter(DeployAllEntries.isRefused)
  if (refused.length > 0) {
    return { kind: 'refusedPackages', packageIds: [...new Set(refused.flatMap(({ toCorrect }) => toCorrect))] }
  }

  // What is being watched has been compared before it was sent.
  const compared = open.filter(
    ({ deployState, isPreviewWaived }) => deployState.status !== 'polling' && !isPreviewWaived,
  )
  const waiting = compared.filter(({ changeSetState: { status } }) => status === 'idle' || status === 'loading')
  const others = entries.filter((entry) => !open.includes(entry))
  const unlisted = entries.flatMap(({ unlistedPackages }) => unlistedPackages)
  // As long as packages are compared, one whose name no stack can have may still get the stack that it had.
  const mayGetStack = ({ packageId, problem }: StackNameRefusal): boolean =>
    waiting.length > 0 &&
    problem.kind === 'invalid' &&
    open.some((entry) => entry.packageId === packageId && entry.stackNameFrom === 'package')
  const refusals = DeployStackName.refusalsOf(open, [...others, ...unlisted]).filter((each) => !mayGetStack(each))
  if (refusals.length > 0) return { kind: 'stackNames', refusals }

  if (waiting.length > 0) {
    return { kind: 'comparing', done: compared.length - waiting.length, total: compared.length }
  }
  const failed = compared.filter(({ changeSetState }) => changeSetState.status === 'failed')
  if (failed.length > 0) return { kind: 'notCompared', entries: failed }

  const [exchange] = exchangesOf(open)
  if (exchange !== undefined) return { kind: 'exchange', entries: exchange }
  const held = outermostOf(heldResourcesOf(entries))
  if (held.length > 0) return { kind: 'heldResources', held }

  const unread = open.filter(({ hasWarnings, warningsAcknowledged }) => hasWarnings && !warningsAcknowledged)
  return unread.length > 0 ? { kind: 'warnings', entries: unread } : undefined
}

/** Whoever loses a resource goes before whoever gets it; else the entries stay as they are, dependencies first. */
function inSendingOrder(entries: readonly DeployAllEntry[], moves: readonly ResourceMove[]): readonly DeployAllEntry[] {
  const movesTo = Map.groupBy(moves, ({ to }) => to)
  const waiting = new Set(entries)
  const takeWithLosers = (entry: DeployAllEntry): readonly DeployAllEntry[] =>
    waiting.delete(entry) ? [...(movesTo.get(entry) ?? []).flatMap(({ from }) => takeWithLosers(from)), entry] : []
  return entries.flatMap(takeWithLosers)
}

function lossesOf(entries: readonly DeployAllEntry[], moves: readonly ResourceMove[]): readonly StackLoss[] {
  const movesFrom = Map.groupBy(moves, ({ from }) => from)
  const losses = entries.flatMap((entry): StackLoss[] => {
    const receivers = new Map(movesFrom.get(entry)?.map(({ resourceName, to }) => [resourceName, to]))
    return DeployAllEntries.deletionsOf(entry).map((change) => {
      const movesTo = receivers.get(change.item.resourceName)
      return { ...change, entry, ...(movesTo && { movesTo }) }
    })
  })
  return outermostOf(losses)
}

type OfResource = { readonly entry: DeployAllEntry; readonly item: ChangeSetItem }

/** Namespaces first. What stands inside a listed one is not named again. */
function outermostOf<Listed extends OfResource>(listed: readonly Listed[]): readonly Listed[] {
  const keyOf = ({ entry, item }: OfResource): string => `${entry.packageId} ${namespaceKeyOf(item.resourceName)}`
  const namespaces = listed.filter(({ item }) => isNamespace(item))
  const listedKeys = new Set(namespaces.map(keyOf))
  return [...namespaces, ...listed.filter((each) => !isNamespace(each.item) && !listedKeys.has(keyOf(each)))]
}
