import { Dialog as Primitive } from 'radix-ui'
import { useMemo } from 'react'
import { assertNever } from '#core/values/invariant.ts'
import { classNames } from '#ui/kit/class-names.ts'
import { DIALOG_BACKDROP_CLASSES, DIALOG_BOX_CLASSES, keepOpenForDraft } from '#ui/kit/dialogs/dialog-frame.ts'
import { useFocusReturn } from '#ui/kit/dialogs/use-focus-return.ts'
import { useIsSimpleMode } from '#ui/shell/hooks/use-mode-translate.ts'
import { DeployAllEntries } from '#ui/views/deploy/flow/deploy-entries.ts'
import { type DeployAllFlow, useDeployAllFlow } from '#ui/views/deploy/flow/use-deploy-all-flow.ts'
import { AddressDialog, addressToEnter } from './address-dialog.tsx'
import { ConfirmDialog } from './confirm-dialog.tsx'
import { PreparationDialog, RefusedDialog } from './preparation-dialog.tsx'
import { DestinationUnavailable, ProgressDialog } from './progress-dialog.tsx'
import { SignInDialog } from './sign-in-dialog.tsx'
import { TargetDialog } from './target-dialog.tsx'

/** Begins anew with each deployment. `opener` gets the focus back. */
export function DeployAllDialogs({ opener }: { opener: Element | null }) {
  const flow = useDeployAllFlow()
  const isSimple = useIsSimpleMode()
  const shown = useMemo(
    () => (isSimple ? { ...flow, entries: flow.entries.filter(DeployAllEntries.concernsPlayers) } : flow),
    [flow, isSimple],
  )
  return flow.phase.kind === 'idle' ? null : <DeployDialog flow={shown} opener={opener} />
}

/** One box for the whole way of a deployment, so that the focus stays in it from step to step. */
function DeployDialog({ flow, opener }: { readonly flow: DeployAllFlow; readonly opener: Element | null }) {
  const { phase, dismiss } = flow
  const focusReturn = useFocusReturn(opener)
  return (
    <Primitive.Root open onOpenChange={dismiss}>
      <Primitive.Portal>
        <Primitive.Overlay className={DIALOG_BACKDROP_CLASSES} />
        <Primitive.Content
          {...focusReturn}
          // No button has the focus while people wait: a second Enter would press "Cancel".
          onOpenAutoFocus={(event) => {
            focusReturn.onOpenAutoFocus()
            event.preventDefault()
            if (event.target instanceof HTMLElement) event.target.focus()
          }}
          aria-describedby={undefined}
          data-testid="deploy-dialog"
          data-phase={phase.kind}
          className={classNames(DIALOG_BOX_CLASSES, isWide(flow) && 'max-w-3xl!')}
          onInteractOutside={(event) => event.preventDefault()}
          // Enter held down would press one button after the other.
          onKeyDownCapture={(event) => event.repeat && event.key === 'Enter' && event.preventDefault()}
          onEscapeKeyDown={(event) => (phase.kind === 'deploying' ? event.preventDefault() : keepOpenForDraft(event))}
        >
          <PhaseContent flow={flow} />
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}

/** From the review on. */
const isWide = ({ phase }: DeployAllFlow): boolean => 'review' in phase && phase.review !== null

function PhaseContent({ flow }: { flow: DeployAllFlow }) {
  const { phase } = flow
  switch (phase.kind) {
    case 'idle':
      return null
    case 'preparing':
    case 'acquiringTarget':
      return <PreparationDialog phase={phase} dismiss={flow.dismiss} />
    case 'refused':
      return <RefusedDialog gaps={phase.gaps} flow={flow} />
    case 'authenticating':
      return <SignInDialog isExpired={phase.resume.kind !== 'fresh'} signIn={flow.signIn} dismiss={flow.dismiss} />
    case 'selectingProject':
      return <TargetDialog phase={phase} flow={flow} />
    case 'previewing':
      return <ConfirmDialog phase={phase} flow={flow} />
    case 'resuming':
      return phase.origin === 'stopped' ? (
        <ProgressDialog phase={phase} flow={flow} />
      ) : (
        <PreparationDialog phase={phase} dismiss={flow.dismiss} />
      )
    case 'stopped': {
      const address = phase.review === null ? addressToEnter(phase.error) : undefined
      if (address !== undefined) {
        return <AddressDialog initialAddress={address} enterAddress={flow.enterAddress} dismiss={flow.dismiss} />
      }
      return phase.review === null ? (
        <DestinationUnavailable phase={phase} flow={flow} />
      ) : (
        <ProgressDialog phase={phase} flow={flow} />
      )
    }
    case 'deploying':
    case 'completed':
      return <ProgressDialog phase={phase} flow={flow} />
    default:
      return assertNever(phase)
  }
}
