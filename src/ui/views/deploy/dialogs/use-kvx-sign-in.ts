import { useRef, useState } from 'react'
import { DeployUiErrorCode } from '#core/contract/backend.ts'
import { adapterErrorCode } from '#core/deploy/sending/stack-status-watch.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { DeployAllActions } from '#ui/views/deploy/flow/flow-actions.ts'

type SignInState =
  | { readonly kind: 'idle' | 'signingIn' }
  /** The first request for a one-time code is no error. */
  | { readonly kind: 'refused'; readonly error: DisplayError | undefined }

/** Fields that most accounts don't need. */
type ExtraFields = { readonly otp: boolean; readonly region: boolean }

const REGION_CODES: readonly (string | undefined)[] = [
  DeployUiErrorCode.RegionRequired,
  DeployUiErrorCode.RegionInvalid,
]

/** The state of a sign-in form. Nothing that was typed is in it: the credentials go from the fields to the host. */
export function useKvxSignIn(signIn: DeployAllActions['signIn']) {
  const [state, setState] = useState<SignInState>({ kind: 'idle' })
  const [needs, setNeeds] = useState<ExtraFields>({ otp: false, region: false })
  const isRunning = useRef(false)

  async function login(credentials: Parameters<typeof signIn>[0]): Promise<void> {
    if (isRunning.current) return
    isRunning.current = true
    setState({ kind: 'signingIn' })
    try {
      const error = await signIn(credentials)
      if (error === undefined) return
      const code = adapterErrorCode(error) ?? ''
      const asksForOtp = DeployUiErrorCode.isOtpRequired(code)
      const asksForRegion = REGION_CODES.includes(code)
      const isFirstRequest = (asksForOtp && !needs.otp) || (code === DeployUiErrorCode.RegionRequired && !needs.region)
      setNeeds({ otp: needs.otp || asksForOtp, region: needs.region || asksForRegion })
      setState({ kind: 'refused', error: isFirstRequest ? undefined : error })
    } finally {
      isRunning.current = false
      setState((current) => (current.kind === 'signingIn' ? { kind: 'idle' } : current))
    }
  }

  return { state, needs, login }
}
