import { useRef, useState } from 'react'
import { DeployUiErrorCode } from '#core/contract/backend.ts'
import { adapterErrorCode } from '#core/deploy/sending/stack-status-watch.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import type { DeployAllActions } from '#ui/views/deploy/flow/flow-actions.ts'

/** Most accounts don't need them. */
type AskedField = 'otp' | 'region'

export type SignInField = 'email' | 'password' | AskedField

type SignInState =
  | { readonly kind: 'idle' | 'signingIn' }
  | {
      readonly kind: 'refused'
      /** Nothing where a field is only asked for. */
      readonly error: DisplayError | undefined
      /** Where the user goes on. */
      readonly field: SignInField | undefined
    }

type FieldsOfCodes<Field> = Readonly<Partial<Record<string, Field>>>

const NEEDED_FIELDS: FieldsOfCodes<AskedField> = {
  [DeployUiErrorCode.RegionRequired]: 'region',
  [DeployUiErrorCode.RegionInvalid]: 'region',
}

const REFUSED_FIELDS: FieldsOfCodes<SignInField> = {
  AUTH_FAILED: 'password',
  [DeployUiErrorCode.RegionUnreachable]: 'region',
}

/** The region may come from the last deployment, or from a variable, so that only now somebody can correct it. */
const regionTriedIn = (error: DisplayError): string | undefined => {
  const plain = DisplayError.unwrap(error)
  const isRegionWrong = plain.kind === 'adapterError' && plain.code === DeployUiErrorCode.RegionUnreachable
  return isRegionWrong ? String(plain.params?.region) : undefined
}

/** The state of a sign-in form. Nothing that was typed is in it: the credentials go from the fields to the host. */
export function useKvxSignIn(signIn: DeployAllActions['signIn']) {
  const [state, setState] = useState<SignInState>({ kind: 'idle' })
  const [asked, setAsked] = useState<ReadonlySet<AskedField>>(new Set())
  const [regionTried, setRegionTried] = useState<string>()
  /** Asked for by the last answer, which refused nothing that was typed. */
  const [missing, setMissing] = useState<AskedField>()
  const isRunning = useRef(false)

  async function login(credentials: Parameters<typeof signIn>[0]): Promise<void> {
    if (isRunning.current) return
    isRunning.current = true
    setState({ kind: 'signingIn' })
    try {
      const error = await signIn(credentials)
      if (error === undefined) return
      const code = adapterErrorCode(error) ?? ''
      const needed = DeployUiErrorCode.isOtpRequired(code) ? 'otp' : NEEDED_FIELDS[code]
      const isFirstRequest = needed !== undefined && !asked.has(needed)
      const region = regionTriedIn(error)
      if (region !== undefined) {
        setRegionTried(region)
        setAsked(new Set([...asked, 'region']))
      }
      if (isFirstRequest) setAsked(new Set([...asked, needed]))
      setMissing(isFirstRequest ? needed : undefined)
      setState({ kind: 'refused', error: isFirstRequest ? undefined : error, field: needed ?? REFUSED_FIELDS[code] })
    } finally {
      isRunning.current = false
      setState((current) => (current.kind === 'signingIn' ? { kind: 'idle' } : current))
    }
  }

  return { state, asked, missing, regionTried, login }
}
