import type { ChangeSetItem, StackChangeSet } from '#core/contract/deploy-channels.ts'
import type { FailedDeployState } from '#core/deploy/sending/stack-send-refusal.ts'
import type { DeployTemplatePreparation } from '#core/deploy/template/preparation/template-preparation.ts'
import { DeployStackName, type StackCandidate } from '#core/model/package-sources/stack-name.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { StackChange, type StackEffect } from './stack-changes.ts'

/** What a package would change in its stack, as far as that is known. */
export type ChangeSetState =
  | { readonly status: 'idle' | 'loading' }
  | { readonly status: 'loaded'; readonly result: StackChangeSet }
  | { readonly status: 'failed'; readonly error: DisplayError }
  /** Nothing is sent. */
  | { readonly status: 'skipped' }

export type EntryDeployState =
  | {
      readonly status: 'pending'
      /**
       * `stack`: KVX has refused the template, because it was changing the stack for somebody else. `comparison`: the one
       * directly before the template is sent.
       */
      readonly awaits?: 'stack' | 'comparison'
    }
  /** The template is being sent, or was sent without an answer: it may have arrived. */
  | {
      readonly status: 'deploying'
      /** By the comparison directly before; nothing for a package that is sent without one. */
      readonly effect: StackEffect | undefined
    }
  /** It has arrived, and only the stack says what comes of it. */
  | {
      readonly status: 'polling'
      readonly effect: StackEffect
      /** As the backend reports it; nothing before the first read. */
      readonly pollingStatus: string | null
    }
  | { readonly status: 'completed'; readonly effect: StackEffect }
  | FailedDeployState
  | { readonly status: 'skipped' }

/** One package of a review. */
export type DeployAllEntry = StackCandidate & {
  readonly preparation: DeployTemplatePreparation
  /** Who has chosen the stack name, which is the package's name at first. */
  readonly stackNameFrom: 'package' | 'backend' | 'user'
  /** The package may be sent although its comparison has failed, once the user wants that. */
  readonly previewOptional: boolean
  readonly isPreviewWaived: boolean
  /** Packages that have to be corrected before this one may be sent, such as itself. */
  readonly toCorrect: readonly PackageId[]
  /** The package has warnings that the user has to tick. */
  readonly hasWarnings: boolean
  readonly warningsAcknowledged: boolean
  /** For a package without resources: others that send its rows. */
  readonly rowSenders: readonly PackageId[]
  /** Nothing is sent, and yet the backend has the stack from an earlier time. */
  readonly keepsStack: boolean
  readonly changeSetState: ChangeSetState
  readonly deployState: EntryDeployState
  /** For a review of one package: the others, which are not sent. */
  readonly unlistedPackages: readonly StackCandidate[]
}

/** One template for one stack. */
export type DeployOperation = {
  readonly packageId: PackageId
  readonly stackName: string
  readonly yaml: string
}

/** For the summary, in its order. */
export const DEPLOY_OUTCOMES = ['created', 'updated', 'unchanged', 'failed', 'running', 'waiting', 'skipped'] as const

export type DeployOutcome = (typeof DEPLOY_OUTCOMES)[number]

export const DeployAllEntries = {
  /** Ready to be sent, as far as the package itself goes. */
  hasTemplate: ({ preparation }: Pick<DeployAllEntry, 'preparation'>): boolean => preparation.kind === 'ready',

  isRefused: ({ preparation }: DeployAllEntry): boolean =>
    preparation.kind === 'blocked' || preparation.kind === 'generationFailed',

  /** Sends something, or has left something on the backend. The package that only holds the rows of features does not. */
  concernsPlayers: ({ preparation, keepsStack }: DeployAllEntry): boolean =>
    preparation.kind !== 'noResources' || keepsStack,

  /** Refused, and nothing is wrong with the package itself. */
  waitsForOthers: (entry: DeployAllEntry): boolean =>
    DeployAllEntries.isRefused(entry) && !entry.toCorrect.includes(entry.packageId),

  resourceCountOf: ({ preparation }: DeployAllEntry): number =>
    preparation.kind === 'ready' ? preparation.template.resourceCount : 0,

  /** Nothing for a package without a template. */
  toOperation: ({ packageId, stackName, preparation }: DeployAllEntry): DeployOperation | undefined =>
    preparation.kind === 'ready'
      ? { packageId, stackName: DeployStackName.normalize(stackName), yaml: preparation.template.yaml }
      : undefined,

  /** Still to be sent, or to be watched. */
  isOpen: ({ deployState: { status } }: DeployAllEntry): boolean =>
    status === 'pending' || status === 'deploying' || status === 'polling',

  /**
   * A name that no stack can have is not worth asking about. Where it is that of the package, people have given the stack
   * another one, which only the backend knows.
   */
  hasStackToCompare: ({ stackName, stackNameFrom }: DeployAllEntry): boolean =>
    stackNameFrom === 'package' || DeployStackName.errorOf(DeployStackName.normalize(stackName)) === undefined,

  /** Those that are compared with their stacks. */
  previewTargetsOf: (entries: readonly DeployAllEntry[]): readonly DeployAllEntry[] =>
    entries.filter(
      (entry) =>
        DeployAllEntries.hasTemplate(entry) &&
        DeployAllEntries.isOpen(entry) &&
        DeployAllEntries.hasStackToCompare(entry),
    ),

  /** The same list when nothing changes, also when the package is no longer listed. */
  updateIn(
    entries: readonly DeployAllEntry[],
    packageId: PackageId,
    change: (entry: DeployAllEntry) => Partial<DeployAllEntry>,
  ): readonly DeployAllEntry[] {
    const entry = entries.find((each) => each.packageId === packageId)
    return entry === undefined ? entries : entries.with(entries.indexOf(entry), { ...entry, ...change(entry) })
  },

  withoutComparison: (entry: DeployAllEntry): DeployAllEntry =>
    DeployAllEntries.hasTemplate(entry) && DeployAllEntries.isOpen(entry)
      ? { ...entry, changeSetState: { status: 'idle' }, isPreviewWaived: false }
      : entry,

  /** What a package has changed by arriving lies behind it, and counts for no other package any more. */
  withoutSentChanges: (entry: DeployAllEntry): DeployAllEntry =>
    entry.deployState.status === 'completed' ? { ...entry, changeSetState: { status: 'skipped' } } : entry,

  /** A failed package is sent once more. */
  retryFailed: (entry: DeployAllEntry): DeployAllEntry =>
    entry.deployState.status === 'failed' ? { ...entry, deployState: { status: 'pending' } } : entry,

  changesOf: ({ changeSetState }: DeployAllEntry, operation: ChangeSetItem['operation']): readonly ChangeSetItem[] =>
    changeSetState.status === 'loaded'
      ? changeSetState.result.items.filter((item) => item.operation === operation)
      : NO_ITEMS,

  /** As the user reads them. */
  shownChangesOf: ({ changeSetState }: DeployAllEntry): readonly StackChange[] =>
    changeSetState.status === 'loaded' ? StackChange.listOf(changeSetState.result.items) : [],

  /** Resources, and rows of those that stay. */
  deletionsOf: (entry: DeployAllEntry): readonly StackChange[] =>
    DeployAllEntries.shownChangesOf(entry).filter(({ operation }) => operation === 'delete'),

  outcomeOf({ deployState }: DeployAllEntry): DeployOutcome {
    switch (deployState.status) {
      case 'completed':
        return deployState.effect
      case 'deploying':
      case 'polling':
        return 'running'
      case 'pending':
        return 'waiting'
      case 'failed':
      case 'skipped':
        return deployState.status
      default:
        return assertNever(deployState)
    }
  },

  /** As the confirmation lists them: what is refused, what loses something, then the others as they are sent. */
  inConfirmationOrder(entries: readonly DeployAllEntry[]): readonly DeployAllEntry[] {
    const rankOf = (entry: DeployAllEntry): number => {
      if (DeployAllEntries.isRefused(entry)) return DeployAllEntries.waitsForOthers(entry) ? 1 : 0
      return DeployAllEntries.deletionsOf(entry).length > 0 ? 2 : 3
    }
    return entries.toSorted((a, b) => rankOf(a) - rankOf(b))
  },
}

const NO_ITEMS: readonly ChangeSetItem[] = []
