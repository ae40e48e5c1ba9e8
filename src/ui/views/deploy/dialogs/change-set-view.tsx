import type { ChangeSetItem, STACK_OPERATIONS } from '#core/contract/deploy-channels.ts'
import { Button } from '#ui/kit/button.tsx'
import { Badge } from '#ui/kit/status/badge.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { ErrorDetailList } from '#ui/kit/status/error-detail-list.tsx'
import { type Status, statusTextClass } from '#ui/kit/status/status-tokens.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { DeployAllEntries, type DeployAllEntry } from '#ui/views/deploy/flow/deploy-entries.ts'
import { deployStatusText } from './deploy-status.ts'
import { resourceText, serviceText } from './resource-names.ts'

type Operation = (typeof STACK_OPERATIONS)[number]

const TONES: Readonly<Record<Operation, Status | undefined>> = {
  create: 'success',
  update: undefined,
  delete: 'error',
}

/** What people look at first. */
const SHOWN_ORDER: readonly Operation[] = ['delete', 'update', 'create']

/** In the column "Changes". */
export function ChangeSetStateBadge({ entry }: { entry: DeployAllEntry }) {
  const t = useTranslate()
  const { changeSetState: state, deployState } = entry
  if (deployState.status === 'completed') {
    return <span className="text-muted">{deployStatusText(t, entry, false)}</span>
  }
  if (state.status === 'skipped') return null
  if (state.status === 'failed') {
    return <Badge variant="destructive">{t('dialogs:kvxDeployAllConfirm.previewFailed')}</Badge>
  }
  if (state.status !== 'loaded') return <span className="text-muted">{t('common:loading')}</span>
  const { isNewStack, items } = state.result
  if (isNewStack) return <Badge variant="success">{t('dialogs:kvxDeployAllConfirm.new')}</Badge>
  if (items.length === 0) return <span className="text-muted">{t('dialogs:kvxDeployAllConfirm.noChanges')}</span>
  const count = DeployAllEntries.changesOf(entry, 'delete').length
  return (
    <>
      <span className="tabular-nums">{items.length}</span>
      {count > 0 && <Badge variant="destructive">{t('dialogs:changeSetOperationSummary.delete', { count })}</Badge>}
    </>
  )
}

const DRAWN_CHANGES = 200

type ChangeSetDetailsProps = { readonly entry: DeployAllEntry; readonly onRetry: () => void }

export function ChangeSetDetails({ entry, onRetry }: ChangeSetDetailsProps) {
  const t = useTranslate()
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
    return <p className="text-muted">{t('dialogs:kvxDeployAllConfirm.loadingChangeSet')}</p>
  }
  const items = SHOWN_ORDER.flatMap((operation) => DeployAllEntries.changesOf(entry, operation))
  const more = items.length - DRAWN_CHANGES
  return (
    <ul className="flex flex-col">
      {items.slice(0, DRAWN_CHANGES).map((item) => (
        <ChangeLine key={`${item.operation} ${item.resourceName}`} item={item} />
      ))}
      {more > 0 && <li className="text-muted">{t('common:label.nameListMore', { count: more })}</li>}
    </ul>
  )
}

function ChangeLine({ item }: { item: ChangeSetItem }) {
  const t = useTranslate()
  const tone = TONES[item.operation]
  const name = resourceText(t, item.resourceName)
  return (
    <li className="flex min-h-6 items-center gap-2" data-operation={item.operation}>
      <span className={`w-14 shrink-0 ${tone === undefined ? 'text-muted' : statusTextClass(tone)}`}>
        {t(`dialogs:operationBadge.${item.operation}`)}
      </span>
      <span title={name} className="min-w-0 flex-1 truncate">
        {name}
      </span>
      <span className="w-1/3 truncate text-muted text-sm">{serviceText(item)}</span>
    </li>
  )
}
