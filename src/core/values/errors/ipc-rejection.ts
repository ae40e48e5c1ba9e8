import { isPlainObject } from '#core/values/json/json-kind.ts'

/** Codes of refused and failed requests on the message channels, with their messages. */
export const IPC_REJECTION_MESSAGES = {
  IPC_INTERNAL_ERROR: 'The IPC request could not be completed',
  IPC_INVALID_PAYLOAD: 'The IPC request payload is invalid',
  IPC_PAYLOAD_TOO_LARGE: 'The IPC request payload is too large',
  IPC_PERMISSION_DENIED: 'The IPC request is not authorized',
  IPC_NAVIGATION_INTERRUPTED: 'The IPC request was interrupted by navigation',
} as const

export type IpcRejectionCode = keyof typeof IPC_REJECTION_MESSAGES

/** What changed about a directory that the user had picked. */
const DIRECTORY_REFUSALS = ['moved', 'missing', 'unreadable', 'failed'] as const
export type DirectoryRefusal = (typeof DIRECTORY_REFUSALS)[number]

/** What a picked directory may be used for. */
export type DirectoryCapabilityKind = 'export' | 'localPackage' | 'project' | 'parent'

/** What the user has to mend on the computer before the host can do what was asked. */
export type HostObstacle =
  | { readonly kind: 'noDialogProgram' }
  /** One of the application's own documents. */
  | { readonly kind: 'unreadableFile'; readonly path: string }

/** What the host sends for a refused or failed request, and the bridge throws in the window. */
export type IpcRejection = {
  readonly code: IpcRejectionCode
  readonly message: string
  /** Fresh for each rejection. */
  readonly requestId: string
  readonly directoryRefusal?: DirectoryRefusal
  readonly obstacle?: HostObstacle
}

/** A rejection as the window caught it, with nothing but its code and message checked. */
export type CaughtIpcRejection = {
  readonly code: string
  readonly message: string
  readonly requestId?: unknown
  readonly directoryRefusal?: unknown
  readonly obstacle?: unknown
}

export function isIpcRejection(thrown: unknown): thrown is CaughtIpcRejection {
  if (typeof thrown !== 'object' || thrown === null) return false
  return (
    'code' in thrown && typeof thrown.code === 'string' && 'message' in thrown && typeof thrown.message === 'string'
  )
}

export const isIpcRejectionCode = (code: string): code is IpcRejectionCode =>
  Object.hasOwn(IPC_REJECTION_MESSAGES, code)

export const directoryRefusalOf = ({ directoryRefusal }: CaughtIpcRejection): DirectoryRefusal | undefined =>
  DIRECTORY_REFUSALS.find((refusal) => refusal === directoryRefusal)

export function hostObstacleOf({ obstacle }: CaughtIpcRejection): HostObstacle | undefined {
  if (!isPlainObject(obstacle)) return undefined
  const { kind, path } = obstacle
  if (kind === 'noDialogProgram') return { kind }
  return kind === 'unreadableFile' && typeof path === 'string' ? { kind, path } : undefined
}
