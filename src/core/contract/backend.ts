/** Codes of a failed backend request; callers and the window's wording branch on nothing else. */
export const BACKEND_FAILURE_CODES = [
  'REQUEST_REJECTED',
  'AUTH_EXPIRED',
  'PROJECT_TOKEN_EXPIRED',
  'PERMISSION_DENIED',
  'NOT_FOUND',
  'TIMEOUT',
  'NETWORK',
  'ANSWER_UNREADABLE',
  'CONFLICT',
  'RATE_LIMITED',
  'SERVICE_UNAVAILABLE',
  'UNKNOWN',
  'OTP_REQUIRED',
  'AUTH_FAILED',
] as const

export type BackendFailureCode = (typeof BACKEND_FAILURE_CODES)[number]

/** Codes that the window's deploy operations add to those of the backend. */
export const DeployUiErrorCode = {
  Unknown: 'DEPLOY_UNKNOWN',
  StackStatusEmpty: 'DEPLOY_STACK_STATUS_EMPTY',
  TemplateTooLarge: 'DEPLOY_TEMPLATE_TOO_LARGE',
  /** The template could not be applied, and the stack is as it was before. */
  StackFailed: 'DEPLOY_STACK_FAILED',
  /** The same, and KVX could not take back what it had changed by then, or does not say so. */
  StackHalfChanged: 'DEPLOY_STACK_HALF_CHANGED',
  StackDeleted: 'DEPLOY_STACK_DELETED',
  /** KVX takes no template while it changes the stack. */
  StackBusy: 'DEPLOY_STACK_BUSY',
  /** The wait has ended before the stack has settled. */
  StackUnsettled: 'DEPLOY_STACK_UNSETTLED',
  /** A sign-in needs one, because the backend's address has it. */
  RegionRequired: 'DEPLOY_REGION_REQUIRED',
  RegionInvalid: 'DEPLOY_REGION_INVALID',
  /** Nothing that could be KVX answers where the backend's address leads with this region. */
  RegionUnreachable: 'DEPLOY_REGION_UNREACHABLE',
  /** Somebody answers whom this computer does not trust, so that nothing was sent. */
  CertificateUntrusted: 'DEPLOY_CERTIFICATE_UNTRUSTED',
  RegionNotInProject: 'DEPLOY_REGION_NOT_IN_PROJECT',
  /** Nobody has set the backend's address. */
  EndpointMissing: 'DEPLOY_ENDPOINT_MISSING',
  EndpointInvalid: 'DEPLOY_ENDPOINT_INVALID',
  SettingsUnreadable: 'DEPLOY_SETTINGS_UNREADABLE',
  SettingsUnwritable: 'DEPLOY_SETTINGS_UNWRITABLE',

  /** Whether a refused sign-in asks for a one-time code. */
  isOtpRequired: (code: string): boolean => code === 'OTP_REQUIRED',
} as const

/** The variable that holds the backend's address. It counts before the settings. */
export const ENDPOINT_VARIABLE = 'KVX_ENDPOINT'

/** Longest deploy template, in UTF-16 code units, that the window can hand to the host in one request. */
export const MAX_TEMPLATE_LENGTH = 16 * 1024 * 1024

/** One part of the backend that says what is wrong. */
export type BackendFailureReason = {
  readonly component: string
  readonly message: string
}

/** Failure as the window receives it: the code chooses the wording, so a backend failure's message is empty. */
export type FlatBackendFailure = {
  readonly code: string
  readonly message: string
  /** Parameters of the wording. */
  readonly params?: Readonly<Record<string, string>>
  readonly reasons?: readonly BackendFailureReason[]
  readonly retryAfterSeconds?: number
}

/** Answer of a backend channel. */
export type FlatBackendReply<T> =
  { readonly success: true; readonly data: T } | { readonly success: false; readonly error: FlatBackendFailure }

/** Entry of a stack's history; texts that the backend leaves out are empty. */
export type StackEvent = {
  readonly type: string
  readonly resourceName: string
  readonly message: string
}

export type StackEventListing = {
  readonly events: readonly StackEvent[]
  /** More pages were left than the caller wanted to read. */
  readonly truncated: boolean
}

export type StackUpsertOutcome = {
  readonly action: 'updated' | 'created'
  readonly stackName: string
}

/**
 * A region becomes part of the host name to which tokens are sent, so nothing that could lead elsewhere is one.
 */
export function isBackendRegion(text: string): boolean {
  return /^[a-z0-9-]+$/.test(text)
}

/** Where a project is deployed to: one region of a project on the backend. */
export type DeployTarget = {
  readonly projectName: string
  readonly region: string
}
