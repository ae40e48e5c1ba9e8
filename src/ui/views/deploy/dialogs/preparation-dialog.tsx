import { useNavigate } from 'react-router'
import { ADVANCED_HOME_ROUTE } from '#core/contract/app-routes.ts'
import type { ProjectGap } from '#core/deploy/template/preparation/project-gaps.ts'
import type { Translate } from '#core/messages/translator.ts'
import { Button } from '#ui/kit/button.tsx'
import { DialogHeader } from '#ui/kit/dialogs/dialog.tsx'
import { DIALOG_BODY_CLASSES, DIALOG_FOOTER_CLASSES } from '#ui/kit/dialogs/dialog-frame.ts'
import { focusOnceRead } from '#ui/kit/dialogs/once-read.ts'
import { DiagnosticList } from '#ui/kit/status/diagnostic-list.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { useModeTranslate } from '#ui/shell/hooks/use-mode-translate.ts'
import type { DeployAllPhase } from '#ui/views/deploy/flow/deploy-phase.ts'
import type { DeployAllFlow } from '#ui/views/deploy/flow/use-deploy-all-flow.ts'
import { useGapLines } from '#ui/views/deploy/use-gap-lines.ts'

type WaitingPhase = Extract<DeployAllPhase, { readonly kind: 'preparing' | 'acquiringTarget' | 'resuming' }>

type PreparationDialogProps = { readonly phase: WaitingPhase; readonly dismiss: () => void }

/** Says for what the user waits before there is something to look at. */
export function PreparationDialog({ phase, dismiss }: PreparationDialogProps) {
  const t = useModeTranslate()
  return (
    <>
      <DialogHeader title={t('dialogs:deployPreparation.title')} />
      <div className={DIALOG_BODY_CLASSES}>
        <LoadingSpinner variant="inline" label={progressText(t, phase)} />
      </div>
      <div className={DIALOG_FOOTER_CLASSES}>
        <Button onClick={dismiss} testId="deploy-cancel">
          {t('common:button.cancel')}
        </Button>
      </div>
    </>
  )
}

function progressText(t: Translate, phase: WaitingPhase): string {
  if (phase.kind !== 'preparing') return t('dialogs:deployPreparation.connecting')
  if (phase.progress === null) return t('dialogs:deployPreparation.reading')
  const { done, total } = phase.progress
  return t('dialogs:deployPreparation.preparing', { current: Math.min(done + 1, total), total })
}

type RefusedDialogProps = { readonly gaps: readonly ProjectGap[]; readonly flow: DeployAllFlow }

/** The project lacks something, and whoever deployed it would delete that from the game. */
export function RefusedDialog({ gaps, flow }: RefusedDialogProps) {
  const t = useModeTranslate()
  const navigate = useNavigate()
  const lacksPackage = gaps.some(({ packageId }) => packageId !== undefined)
  return (
    <>
      <DialogHeader title={t('dialogs:deployRefused.title')} description={t('dialogs:deployRefused.description')} />
      <div className={DIALOG_BODY_CLASSES}>
        <DiagnosticList
          label={t('dialogs:deployRefused.title')}
          findings={useGapLines(gaps)}
          lineOf={(line) => ({ ...line, onSelect: flow.dismiss })}
          testId="deploy-gaps"
        />
      </div>
      <div className={`${DIALOG_FOOTER_CLASSES} flex-wrap`}>
        <Button onClick={flow.dismiss} testId="deploy-cancel">
          {t('common:button.cancel')}
        </Button>
        <Button
          variant={lacksPackage ? 'plain' : 'primary'}
          ref={lacksPackage ? undefined : focusOnceRead}
          onClick={flow.retryAndContinue}
          testId="deploy-retry"
        >
          {t('common:button.tryAgain')}
        </Button>
        {lacksPackage && (
          <Button
            variant="primary"
            ref={focusOnceRead}
            testId="deploy-show-missing"
            onClick={() => {
              flow.dismiss()
              navigate(ADVANCED_HOME_ROUTE)
            }}
          >
            {t('dialogs:deployRefused.showMissing')}
          </Button>
        )}
      </div>
    </>
  )
}
