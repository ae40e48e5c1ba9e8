import { CircleCheck, CircleMinus, CircleX, Clock, LoaderCircle, type LucideIcon } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { DeployUiErrorCode, type StackEvent } from '#core/contract/backend.ts'
import { adapterErrorCode } from '#core/deploy/sending/stack-status-watch.ts'
import { subjectUrl } from '#core/messages/findings/finding-places.ts'
import type { Translate } from '#core/messages/translator.ts'
import { shownForeignText } from '#core/values/names/visible-text.ts'
import { Button } from '#ui/kit/button.tsx'
import { DialogHeader } from '#ui/kit/dialogs/dialog.tsx'
import { DIALOG_BODY_CLASSES, DIALOG_FOOTER_CLASSES } from '#ui/kit/dialogs/dialog-frame.ts'
import { focusOnceRead } from '#ui/kit/dialogs/once-read.ts'
import { DiagnosticList } from '#ui/kit/status/diagnostic-list.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { ErrorDetailList } from '#ui/kit/status/error-detail-list.tsx'
import { useWordError } from '#ui/kit/status/error-wording-context.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { classifyDeployDestinationFailure } from '#ui/shell/backend/destination-failure.ts'
import { usePackageDisplayNamesOf } from '#ui/shell/hooks/package-display-names.ts'
import { useModeTranslate } from '#ui/shell/hooks/use-mode-translate.ts'
import {
  DEPLOY_OUTCOMES,
  DeployAllEntries,
  type DeployAllEntry,
  type DeployOutcome,
} from '#ui/views/deploy/flow/deploy-entries.ts'
import type { DeployAllPhase } from '#ui/views/deploy/flow/deploy-phase.ts'
import type { DeployAllFlow } from '#ui/views/deploy/flow/use-deploy-all-flow.ts'
import { deployStatusText, type NameOfEntry } from './deploy-status.ts'
import { resourceText, useResourceWords } from './resource-names.ts'

type ProgressPhase = Extract<DeployAllPhase, { readonly kind: 'deploying' | 'stopped' | 'completed' | 'resuming' }>
type ReviewedPhase = Exclude<ProgressPhase, { readonly review: null }>

type ProgressDialogProps = { readonly phase: ReviewedPhase; readonly flow: DeployAllFlow }

/** One line a package, from the first that is sent to the last word about them. */
export function ProgressDialog({ phase, flow }: ProgressDialogProps) {
  const t = useModeTranslate()
  const displayName = usePackageDisplayNamesOf(phase.review.project)
  const nameOf: NameOfEntry = ({ packageId }) => displayName(packageId) ?? packageId
  const isDeploying = phase.kind === 'deploying'
  const unsettled = flow.entries.find((entry) => DeployAllEntries.outcomeOf(entry) === 'running')
  return (
    <>
      <DialogHeader title={titleOf(phase, flow.entries, t)} description={<OutcomeSummary entries={flow.entries} />} />
      <ul className="min-h-0 overflow-y-auto border-border border-t" data-testid="deploy-progress">
        {flow.entries.map((entry) => (
          <ProgressRow key={entry.packageId} entry={entry} nameOf={nameOf} isDeploying={isDeploying} flow={flow} />
        ))}
      </ul>
      {phase.kind === 'stopped' && phase.error !== null && (
        <div
          className="flex min-h-0 flex-col gap-1 overflow-y-auto border-border border-t px-5 pt-3 pb-4 *:shrink-0"
          data-testid="deploy-stop-error"
        >
          <StopError error={phase.error} />
          {unsettled !== undefined && (
            <p className="pl-5 text-muted">{t('pages:deploy.kvx.unsettled', { package: nameOf(unsettled) })}</p>
          )}
        </div>
      )}
      <ProgressFooter phase={phase} flow={flow} nameOf={nameOf} />
    </>
  )
}

function titleOf(phase: ReviewedPhase, entries: readonly DeployAllEntry[], t: Translate): string {
  const { projectName: project } = phase.review.target
  if (phase.kind === 'deploying') return t('pages:deploy.kvx.deployAllTitle', { project })
  if (phase.kind === 'completed') return t('pages:deploy.kvx.deployAllComplete', { project })
  const isBegun = entries.some(({ deployState: { status } }) => status !== 'pending' && status !== 'skipped')
  // Who has pressed "Stop" wanted that.
  const hasFailed = phase.kind === 'stopped' && phase.error !== null
  return t(hasFailed && !isBegun ? 'pages:deploy.kvx.nothingDeployed' : 'pages:deploy.kvx.deployAllStopped')
}

function OutcomeSummary({ entries }: { entries: readonly DeployAllEntry[] }) {
  const t = useModeTranslate()
  const byOutcome = Map.groupBy(entries, DeployAllEntries.outcomeOf)
  const outcomes = DEPLOY_OUTCOMES.flatMap((outcome) => {
    const count = byOutcome.get(outcome)?.length ?? 0
    return count === 0 ? [] : t(`pages:deploy.kvx.outcome.${outcome}`, { count })
  })
  return t('pages:deploy.kvx.packages', { outcomes: outcomes.join(t('common:label.listSeparator')) })
}

type FooterProps = ProgressDialogProps & { readonly nameOf: NameOfEntry }

function ProgressFooter({ phase, flow, nameOf }: FooterProps) {
  const t = useModeTranslate()
  if (phase.kind === 'completed') {
    return (
      <div className={DIALOG_FOOTER_CLASSES}>
        <Button variant="primary" key="close" ref={focusOnceRead} onClick={flow.dismiss} testId="deploy-close">
          {t('common:button.close')}
        </Button>
      </div>
    )
  }
  if (phase.kind === 'deploying') {
    const running = flow.entries.find((entry) => DeployAllEntries.outcomeOf(entry) === 'running')
    return (
      <div className={`${DIALOG_FOOTER_CLASSES} items-center`}>
        {phase.isStopping && (
          <p role="status" className="mr-auto text-muted" data-testid="deploy-stopping">
            {running === undefined
              ? t('pages:deploy.kvx.stops')
              : t('pages:deploy.kvx.stopsAfter', { package: nameOf(running) })}
          </p>
        )}
        {/* Whoever presses "Deploy" or "Stop" twice must not press this one: it is new each time and takes no focus. */}
        <Button
          key={`${phase.isStopping}`}
          onClick={({ detail: clicksInARow }) => clicksInARow < 2 && flow.dismiss()}
          testId="deploy-stop"
        >
          {phase.isStopping ? t('common:button.close') : t('pages:deploy.kvx.stop')}
        </Button>
      </div>
    )
  }
  const isResuming = phase.kind === 'resuming'
  const first = flow.canRetry ? 'retry' : flow.canContinue ? 'continue' : 'cancel'
  const focusOf = (button: typeof first) => (button === first ? focusOnceRead : undefined)
  return (
    <div className={`${DIALOG_FOOTER_CLASSES} flex-wrap`}>
      <Button ref={focusOf('cancel')} onClick={flow.dismiss} testId="deploy-cancel">
        {t('common:button.close')}
      </Button>
      {flow.canContinue && (
        <Button
          variant={flow.canRetry ? 'plain' : 'primary'}
          ref={focusOf('continue')}
          held={isResuming}
          onClick={flow.continueDeploy}
          testId="deploy-continue"
        >
          {t('pages:deploy.kvx.continueRemaining')}
        </Button>
      )}
      {flow.canRetry && (
        <Button
          variant="primary"
          ref={focusOf('retry')}
          held={isResuming}
          onClick={flow.retryAndContinue}
          testId="deploy-retry"
        >
          {t('pages:deploy.kvx.retryFailedContinue')}
        </Button>
      )}
    </div>
  )
}

type StateLook = { readonly icon: LucideIcon; readonly className: string }

const LOOKS: Readonly<Record<DeployOutcome, StateLook>> = {
  created: { icon: CircleCheck, className: 'text-success' },
  updated: { icon: CircleCheck, className: 'text-success' },
  unchanged: { icon: CircleCheck, className: 'text-muted' },
  failed: { icon: CircleX, className: 'text-destructive' },
  running: { icon: LoaderCircle, className: 'text-muted' },
  waiting: { icon: Clock, className: 'text-muted' },
  skipped: { icon: CircleMinus, className: 'text-muted' },
}

type ProgressRowProps = {
  readonly entry: DeployAllEntry
  readonly nameOf: NameOfEntry
  readonly isDeploying: boolean
  readonly flow: DeployAllFlow
}

function ProgressRow({ entry, nameOf, isDeploying, flow }: ProgressRowProps) {
  const t = useModeTranslate()
  const name = nameOf(entry)
  const row = useRef<HTMLLIElement>(null)
  const outcome = DeployAllEntries.outcomeOf(entry)
  const isAwaiting = entry.deployState.status === 'pending' && entry.deployState.awaits !== undefined
  const isRunning = isDeploying && (isAwaiting || outcome === 'running')
  useEffect(() => {
    if (isRunning) row.current?.scrollIntoView({ block: 'nearest' })
  }, [isRunning])
  const { icon: Icon, className } = LOOKS[isRunning ? 'running' : outcome]
  return (
    <li
      ref={row}
      data-testid={`progress-${entry.packageId}`}
      data-outcome={outcome}
      className="flex flex-col gap-1 border-border border-b px-5 py-2 last:border-b-0"
    >
      <div className="flex items-center gap-2">
        <Icon aria-hidden="true" className={`size-4 shrink-0 ${className} ${isRunning ? 'animate-turn' : ''}`} />
        <span title={name} className="min-w-0 flex-1 truncate">
          {name}
        </span>
        <span className="text-right text-muted">{deployStatusText(entry, { t, nameOf, isDeploying })}</span>
      </div>
      {entry.deployState.status === 'failed' && <Failure entry={entry} state={entry.deployState} flow={flow} />}
    </li>
  )
}

type FailureProps = {
  readonly entry: DeployAllEntry
  readonly state: Extract<DeployAllEntry['deployState'], { readonly status: 'failed' }>
  readonly flow: DeployAllFlow
}

/** Why the stack has failed, its events say. KVX may have none. */
const ENDS_WITH_EVENTS: ReadonlySet<string | undefined> = new Set([
  DeployUiErrorCode.StackFailed,
  DeployUiErrorCode.StackHalfChanged,
])

/** In one sentence, then in the words of the backend, whose resources lead to where they are declared. */
function Failure({ entry: { packageId, preparation }, state, flow }: FailureProps) {
  const words = useResourceWords()
  const { t } = words
  const { description, items } = useWordError()(state.error)
  const { failureEvents, eventsTruncated } = state
  function urlOf({ resourceName }: StackEvent): string | undefined {
    const resourceId = preparation.kind === 'ready' ? preparation.template.resourceOf(resourceName) : undefined
    return resourceId && subjectUrl({ kind: 'masterDataResource', packageId, resourceId })
  }
  return (
    <div className="flex flex-col gap-1 pl-6">
      <p>{description}</p>
      {items.length > 0 && <ErrorDetailList details={items} />}
      {failureEvents.length > 0 && (
        <>
          <div className="-ml-1.5">
            <DiagnosticList
              label={description}
              findings={failureEvents}
              lineOf={(event, position) => {
                const to = urlOf(event)
                const component = resourceText(words, event.resourceName)
                const message = shownForeignText(
                  t('validation:adapters.kvx.reason', { component, message: event.message }),
                )
                const onSelect = to === undefined ? undefined : flow.dismiss
                return { key: `${position}`, severity: 'error', message, to, onSelect }
              }}
            />
          </div>
          <p className="text-muted">{t('pages:deploy.kvx.correctFirst')}</p>
        </>
      )}
      {failureEvents.length === 0 && ENDS_WITH_EVENTS.has(adapterErrorCode(state.error)) && (
        <p className="text-muted">{t('pages:deploy.kvx.noReason')}</p>
      )}
      {eventsTruncated && <DiagnosticText severity="info">{t('pages:deploy.kvx.eventsTruncated')}</DiagnosticText>}
    </div>
  )
}

function StopError({ error }: { error: Parameters<ReturnType<typeof useWordError>>[0] }) {
  const { description, items } = useWordError()(error)
  return (
    <DiagnosticText severity="error">
      {description}
      {items.length > 0 && <ErrorDetailList details={items} />}
    </DiagnosticText>
  )
}

type DestinationUnavailableProps = {
  readonly phase: Extract<DeployAllPhase, { readonly kind: 'stopped'; readonly review: null }>
  readonly flow: DeployAllFlow
}

/** No review was opened. What helps depends on why. */
export function DestinationUnavailable({ phase: { target, error }, flow }: DestinationUnavailableProps) {
  const t = useModeTranslate()
  const { description, items } = useWordError()(error)
  const mayHelpToTryAgain = classifyDeployDestinationFailure(error) === 'other'
  const fact =
    target === null
      ? t('pages:deploy.kvx.destinationUnavailable.noProjects')
      : t('pages:deploy.kvx.destinationUnavailable.fact', { project: target.projectName, region: target.region })
  let wayOut: ReactNode = (
    <Button variant="primary" ref={focusOnceRead} onClick={flow.retryAndContinue} testId="deploy-retry">
      {t('common:button.tryAgain')}
    </Button>
  )
  if (!mayHelpToTryAgain && target === null) {
    wayOut = (
      <Button variant="primary" ref={focusOnceRead} onClick={flow.useAnotherAccount} testId="use-another-account">
        {t('dialogs:deployTarget.useAnotherAccount')}
      </Button>
    )
  } else if (!mayHelpToTryAgain) {
    wayOut = (
      <Button variant="primary" ref={focusOnceRead} onClick={flow.changeProject} testId="change-target">
        {t('dialogs:kvxDeployAllConfirm.changeTarget')}
      </Button>
    )
  }
  return (
    <>
      <DialogHeader title={t('pages:deploy.kvx.nothingDeployed')} />
      <div className={DIALOG_BODY_CLASSES} data-testid="destination-unavailable">
        <StatusAlert severity="error" title={fact} description={description} items={items} />
      </div>
      <div className={DIALOG_FOOTER_CLASSES}>
        <Button onClick={flow.dismiss} testId="deploy-cancel">
          {t('common:button.cancel')}
        </Button>
        {wayOut}
      </div>
    </>
  )
}
