import { useRef, useState } from 'react'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { DeployAllActions } from '#ui/views/deploy/flow/flow-actions.ts'
import { type AskedFields, refusedSignIn, type SignInField } from './refused-sign-in.ts'

type SignInState =
  | { readonly kind: 'idle' | 'signingIn' }
  | {
      readonly kind: 'refused'
      readonly error: DisplayError | undefined
      readonly field: SignInField | undefined
    }

/** The state of a sign-in form. Nothing that was typed is in it: the credentials go from the fields to the host. */
export function useKvxSignIn(signIn: DeployAllActions['signIn']) {
  const [state, setState] = useState<SignInState>({ kind: 'idle' })
  const [fields, setFields] = useState<AskedFields>({ asked: new Set() })
  const isRunning = useRef(false)

  async function login(credentials: Parameters<typeof signIn>[0]): Promise<void> {
    if (isRunning.current) return
    isRunning.current = true
    setState({ kind: 'signingIn' })
    try {
      const refusal = await signIn(credentials)
      if (refusal === undefined) return
      const { fields: next, error, field } = refusedSignIn(fields, refusal)
      setFields(next)
      setState({ kind: 'refused', error, field })
    } finally {
      isRunning.current = false
      setState((current) => (current.kind === 'signingIn' ? { kind: 'idle' } : current))
    }
  }

  return { state, ...fields, login }
}
