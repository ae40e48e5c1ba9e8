import { NameList } from '#core/messages/name-list.ts'
import type { TextBelow, TextKey } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import { shownForeignText } from '#core/values/names/visible-text.ts'
import type { DeployAllEntry } from '#ui/views/deploy/flow/deploy-entries.ts'
import type { StackEffect } from '#ui/views/deploy/flow/stack-changes.ts'

/** Those that the backend goes through on the way. */
const POLLING_TEXTS: ReadonlyMap<string, Exclude<TextBelow<'pages:deploy.kvx.polling'>, 'reported'>> = new Map([
  ['CREATE_PROCESSING', 'creating'],
  ['UPDATE_PROCESSING', 'updating'],
  ['ROLLBACK_PROCESSING', 'rollingBack'],
])

const EFFECT_TEXTS = {
  created: 'pages:deploy.kvx.statusCreated',
  updated: 'pages:deploy.kvx.statusUpdated',
  unchanged: 'pages:deploy.kvx.statusUnchanged',
} as const satisfies Record<StackEffect, TextKey>

const AWAITED_TEXTS = {
  stack: 'pages:deploy.kvx.statusAwaitsStack',
  comparison: 'dialogs:kvxDeployAllConfirm.loadingChangeSet',
} as const satisfies Record<string, TextKey>

/** As the user calls its package. */
export type NameOfEntry = (entry: Pick<DeployAllEntry, 'packageId'>) => string

type StatusWords = {
  readonly t: Translate
  readonly nameOf: NameOfEntry
  readonly isDeploying?: boolean
}

/** What has become of a package. */
export function deployStatusText(entry: DeployAllEntry, { t, nameOf, isDeploying = false }: StatusWords): string {
  const { deployState: state } = entry
  switch (state.status) {
    case 'pending':
      return t(
        isDeploying && state.awaits !== undefined ? AWAITED_TEXTS[state.awaits] : 'pages:deploy.kvx.statusPending',
      )
    case 'deploying':
      return t(`pages:deploy.kvx.${isDeploying ? 'statusDeploying' : 'statusUnclear'}`)
    case 'polling': {
      if (!isDeploying) return t('pages:deploy.kvx.statusUnknown')
      const { pollingStatus: status } = state
      if (status === null) return t('pages:deploy.kvx.statusDeploying')
      const known = POLLING_TEXTS.get(status)
      return known === undefined
        ? t('pages:deploy.kvx.polling.reported', { status: shownForeignText(status) })
        : t(`pages:deploy.kvx.polling.${known}`)
    }
    case 'completed':
      return t(EFFECT_TEXTS[state.effect])
    case 'failed':
      return t('pages:deploy.kvx.statusFailed')
    case 'skipped':
      if (entry.keepsStack) return t('pages:deploy.kvx.statusKeepsStack')
      return nothingToSendText(
        t,
        entry.rowSenders.map((packageId) => nameOf({ packageId })),
      )
  }
}

/** `senders` are the packages that send the rows of this one. */
const nothingToSendText = (t: Translate, senders: readonly string[]): string =>
  senders.length === 0
    ? t('pages:deploy.kvx.statusSkipped')
    : t('pages:deploy.kvx.statusRowsElsewhere', { packages: NameList.format(t, senders) })
