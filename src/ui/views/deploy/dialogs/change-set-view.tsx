import type { STACK_OPERATIONS } from '#core/contract/deploy-channels.ts'
import { Button } from '#ui/kit/button.tsx'
import { Badge } from '#ui/kit/status/badge.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { ErrorDetailList } from '#ui/kit/status/error-detail-list.tsx'
import { type Status, statusTextClass } from '#ui/kit/status/status-tokens.ts'
import { useModeTranslate } from '#ui/shell/hooks/use-mode-translate.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { DeployAllEntries, type DeployAllEntry } from '#ui/views/deploy/flow/deploy-entries.ts'
import { StackChange } from '#ui/views/deploy/flow/stack-changes.ts'
import { deployStatusText, type NameOfEntry } from './deploy-status.ts'
import { changeText, serviceText, useResourceWords } from './resource-names.ts'

type Operation = (typeof STACK_OPERATIONS)[number]

const TONES: Readonly<Record<Operation, Status | undefined>> = {
  create: 'success',
  update: undefined,
  delete: 'error',
}

/** What people look at first. */
const SHOWN_ORDER: readonly Operation[] = ['delete', 'update', 'create']

type ChangeSetStateBadgeProps = {
  readonly entry: DeployAllEntry
  readonly nameOf: NameOfEntry
}

/** In the column "Changes". */
export function ChangeSetStateBadge({ entry, nameOf }: ChangeSetStateBadgeProps) {
  const t = useModeTranslate()
  const { changeSetState: state, deployState } = entry
  if (deployState.status === 'completed') {
    return <span className="text-muted">{deployStatusText(entry, { t, nameOf })}</span>
  }
  if (state.status === 'skipped') return null
  if (state.status === 'failed') {
    return <Badge variant="destructive">{t('dialogs:kvxDeployAllConfirm.previewFailed')}</Badge>
  }
  if (state.status !== 'loaded') {
    return DeployAllEntries.hasStackToCompare(entry) && <span className="text-muted">{t('common:loading')}</span>
  }
  const { isNewStack, items } = state.result
  if (isNewStack) {
    const isFirst = items.every(({ heldBy }) => heldBy === undefined)
    return (
      <>
        <Badge variant="success">{t('dialogs:kvxDeployAllConfirm.new')}</Badge>
        {isFirst && <span className="text-muted">{t('dialogs:kvxDeployAllConfirm.firstDeployment')}</span>}
      </>
    )
  }
  if (items.length === 0) return <span className="text-muted">{t('dialogs:kvxDeployAllConfirm.noChanges')}</span>
  const count = DeployAllEntries.deletionsOf(entry).length
  return (
    <>
      <span className="tabular-nums">{DeployAllEntries.shownChangesOf(entry).length}</span>
      {count > 0 && <Badge variant="destructive">{t('dialogs:changeSetOperationSummary.delete', { count })}</Badge>}
    </>
  )
}

const DRAWN_CHANGES = 200

type ChangeSetDetailsProps = { readonly entry: DeployAllEntry; readonly onRetry: () => void }

export function ChangeSetDetails({ entry, onRetry }: ChangeSetDetailsProps) {
  const t = useModeTranslate()
  const wording = useErrorWording()
  const { changeSetState: state } = entry
  if (state.status === 'skipped') return null
  if (state.status === 'failed') {
    const { headline, details } = wording.errorParts(state.error)
    return (
      <div className="flex items-start gap-3">
        <DiagnosticText severity="error" className="flex-1">
          {t('dialogs:kvxDeployAllConfirm.previewFailedPrefix', { message: headline })}
          {details.length > 0 && <ErrorDetailList details={details} />}
        </DiagnosticText>
        <Button size="small" onClick={onRetry} testId={`compare-again-${entry.packageId}`}>
          {t('common:button.tryAgain')}
        </Button>
      </div>
    )
  }
  if (state.status !== 'loaded') {
    const isCompared = DeployAllEntries.hasStackToCompare(entry)
    return isCompared && <p className="text-muted">{t('dialogs:kvxDeployAllConfirm.loadingChangeSet')}</p>
  }
  const byOperation = Map.groupBy(DeployAllEntries.shownChangesOf(entry), ({ operation }) => operation)
  const changes = SHOWN_ORDER.flatMap((operation) => byOperation.get(operation) ?? [])
  const more = changes.length - DRAWN_CHANGES
  return (
    <ul className="flex flex-col">
      {changes.slice(0, DRAWN_CHANGES).map((change) => (
        <ChangeLine key={StackChange.keyOf(change)} change={change} />
      ))}
      {more > 0 && <li className="text-muted">{t('common:label.nameListMore', { count: more })}</li>}
      {StackChange.mayBeRenamed(changes) && (
        <li className="py-1 text-muted">{t('dialogs:kvxDeployAllConfirm.renamed')}</li>
      )}
    </ul>
  )
}

function ChangeLine({ change }: { change: StackChange }) {
  const t = useModeTranslate()
  const { operation, item } = change
  const tone = TONES[operation]
  const words = useResourceWords()
  const name = changeText(words, change)
  return (
    <li data-operation={operation}>
      <div className="flex min-h-6 items-center gap-2">
        <span className={`w-14 shrink-0 ${tone === undefined ? 'text-muted' : statusTextClass(tone)}`}>
          {t(`dialogs:operationBadge.${operation}`)}
        </span>
        <span title={name} className="min-w-0 flex-1 truncate">
          {name}
        </span>
        {!words.isSimple && <span className="w-1/3 truncate text-muted text-sm">{serviceText(item)}</span>}
      </div>
      {StackChange.hidesRows(change) && (
        <p className="pl-16 text-muted">{t('dialogs:kvxDeployAllConfirm.rowsUnknown')}</p>
      )}
    </li>
  )
}
