import { DeployUiErrorCode, type FlatBackendReply } from '#core/contract/backend.ts'
import { type BackendFailure, classifyBackendFailure, isBackendFailure, type ServiceKind } from './backend-failure.ts'

/** Outcome of a backend access operation. */
export type BackendReply<T, E extends OtherFailure = BackendFailure> =
  { readonly success: true; readonly data: T } | { readonly success: false; readonly error: E }

/** Error of an access operation that did not come from the backend. */
type OtherFailure = { readonly code: string; readonly message: string }

/** Reply of a request; a failure of the backend is classified, never thrown. */
export async function replyOf<T>(kind: ServiceKind, request: () => Promise<T>): Promise<BackendReply<T>> {
  try {
    return { success: true, data: await request() }
  } catch (error) {
    return { success: false, error: classifyBackendFailure(error, kind) }
  }
}

/** The reply as it goes to the window, which words a backend failure by its code and the backend's reasons. */
export function flattenBackendResult<T>(reply: BackendReply<T, OtherFailure>): FlatBackendReply<T> {
  if (reply.success) return reply
  const { error } = reply
  if (!isBackendFailure(error)) return { success: false, error: { code: error.code, message: error.message } }
  const { code, details, retryAfterSeconds, isUntrusted } = error
  if (isUntrusted) return { success: false, error: { code: DeployUiErrorCode.CertificateUntrusted, message: '' } }
  return {
    success: false,
    error: {
      code,
      message: '',
      ...(details && { reasons: details.map(({ component, message }) => ({ component, message })) }),
      ...(retryAfterSeconds !== undefined && { retryAfterSeconds }),
    },
  }
}
