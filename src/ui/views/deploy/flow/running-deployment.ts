import { NameList } from '#core/messages/name-list.ts'
import { textsOf } from '#core/messages/translations.ts'
import type { Translate } from '#core/messages/translator.ts'
import { i18nReady } from '#ui/shell/i18n/i18n-ready.ts'
import { registerUnsavedSource } from '#ui/shell/navigation/unsaved-changes-store.ts'
import { DeployAllEntries, type DeployAllEntry } from './deploy-entries.ts'
import type { DeployAllFlowContext } from './flow-store.ts'

/** While packages are sent, closing their tab or the window asks first. Other pages may be shown meanwhile. */
export async function guardRunningDeployment(flow: DeployAllFlowContext): Promise<void> {
  const { t } = await i18nReady()
  let endRegistration = () => {}
  flow.store.subscribe(({ phase, entries, tabId }) => {
    endRegistration()
    if (phase.kind !== 'deploying' || tabId === null) return
    endRegistration = registerUnsavedSource({
      sourceId: 'deployment',
      label: runningDeploymentText(textsOf(t), entries),
      discard: () => flow.end(),
      tabId,
    })
  })
}

function runningDeploymentText(t: Translate, entries: readonly DeployAllEntry[]): string {
  const namesOf = (outcome: ReturnType<typeof DeployAllEntries.outcomeOf>): string =>
    NameList.format(
      t,
      entries.filter((entry) => DeployAllEntries.outcomeOf(entry) === outcome).map(({ packageName }) => packageName),
    )
  const running = namesOf('running')
  const waiting = namesOf('waiting')
  if (running === '') return t('dialogs:runningDeployment.beginning', { waiting })
  return waiting === ''
    ? t('dialogs:runningDeployment.last', { running })
    : t('dialogs:runningDeployment.withMore', { running, waiting })
}
