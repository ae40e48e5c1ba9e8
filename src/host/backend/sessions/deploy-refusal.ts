import type { DeployUiErrorCode, FlatBackendFailure, FlatBackendReply } from '#core/contract/backend.ts'

type RefusalCode = Extract<(typeof DeployUiErrorCode)[keyof typeof DeployUiErrorCode], string>

/** What the host itself refuses; the window words the code. */
export const deployRefusal = (
  code: RefusalCode | 'AUTH_EXPIRED',
  params?: FlatBackendFailure['params'],
): FlatBackendReply<never> => ({ success: false, error: { code, message: '', ...(params && { params }) } })
