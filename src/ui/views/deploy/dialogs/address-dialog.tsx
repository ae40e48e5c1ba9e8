import { useId, useState } from 'react'
import { DeployUiErrorCode, ENDPOINT_VARIABLE } from '#core/contract/backend.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { DialogHeader } from '#ui/kit/dialogs/dialog.tsx'
import { DIALOG_BODY_CLASSES } from '#ui/kit/dialogs/dialog-frame.ts'
import { FormErrorText } from '#ui/kit/fields/form-error-text.tsx'
import { FormFooter } from '#ui/kit/fields/form-footer.tsx'
import { Input } from '#ui/kit/fields/input.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useModeTranslate } from '#ui/shell/hooks/use-mode-translate.ts'
import type { DeployAllActions } from '#ui/views/deploy/flow/flow-actions.ts'

/**
 * The address with which the field starts, where entering one in the window helps. Nothing for other failures, and where
 * the address comes from a variable, which counts before what the window could keep.
 */
export function addressToEnter(error: DisplayError): string | undefined {
  const plain = DisplayError.unwrap(error)
  if (plain.kind !== 'adapterError') return undefined
  if (plain.code === DeployUiErrorCode.EndpointMissing) return ''
  const isOwnSetting = plain.code === DeployUiErrorCode.EndpointInvalid && plain.params?.source !== ENDPOINT_VARIABLE
  return isOwnSetting ? String(plain.params?.address ?? '') : undefined
}

type AddressDialogProps = Pick<DeployAllActions, 'enterAddress' | 'dismiss'> & { readonly initialAddress: string }

/** Asks for the address of the backend, which no designer has to write into a file. */
export function AddressDialog({ initialAddress, enterAddress, dismiss }: AddressDialogProps) {
  const t = useModeTranslate()
  const [field, refusal] = [useId(), useId()]
  const [address, setAddress] = useState(initialAddress)
  const [isChecking, setIsChecking] = useState(false)
  const [error, setError] = useState<DisplayError>()
  const isWrong = error === undefined ? initialAddress !== '' && address === initialAddress : isAddressError(error)

  async function submit() {
    if (isChecking) return
    setIsChecking(true)
    setError(await enterAddress(address))
    setIsChecking(false)
  }

  return (
    <>
      <DialogHeader title={t('pages:deploy.kvx.nothingDeployed')} description={t('dialogs:kvxAddress.missing')} />
      <form
        data-testid="address-form"
        className="flex min-h-0 flex-col"
        onSubmit={(event) => {
          event.preventDefault()
          void submit()
        }}
      >
        <div className={DIALOG_BODY_CLASSES}>
          <div className="flex flex-col gap-1">
            <label htmlFor={field} className="font-medium">
              {t('dialogs:kvxAddress.label')}
            </label>
            <Input
              id={field}
              // People paste it at once.
              ref={(element) => element?.focus()}
              value={address}
              onChange={({ currentTarget }) => {
                setAddress(currentTarget.value)
                setError(undefined)
              }}
              readOnly={isChecking}
              placeholder="https://{service}.{region}.example.com"
              autoComplete="off"
              spellCheck={false}
              aria-invalid={isWrong}
              aria-describedby={isWrong ? refusal : undefined}
              testId="kvx-address"
            />
            {isWrong && (
              <DiagnosticText id={refusal} severity="error" testId="kvx-address-error">
                {t('dialogs:kvxAddress.invalid')}
              </DiagnosticText>
            )}
          </div>
          {error !== undefined && !isWrong && <FormErrorText error={{ kind: 'refusal', error }} />}
        </div>
        <FormFooter
          onCancel={dismiss}
          submitting={isChecking}
          submitLabel={t('common:button.tryAgain')}
          submittingLabel={t('common:button.tryAgain')}
          submitTestId="deploy-retry"
        />
      </form>
    </>
  )
}

const isAddressError = (error: DisplayError): boolean => addressToEnter(error) !== undefined
