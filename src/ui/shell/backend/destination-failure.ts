import { type BackendFailureCode, DeployUiErrorCode } from '#core/contract/backend.ts'
import { adapterErrorCode } from '#core/deploy/sending/stack-status-watch.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'

/** Why a project of the backend cannot be deployed to. For "other" trying again may help, for the others a new choice. */
type DestinationFailure = 'projectNotFound' | 'permissionDenied' | 'regionNotUsed' | 'other'

const CLASS_OF_CODE: Readonly<Partial<Record<string, DestinationFailure>>> = {
  NOT_FOUND: 'projectNotFound',
  PERMISSION_DENIED: 'permissionDenied',
  [DeployUiErrorCode.RegionNotInProject]: 'regionNotUsed',
} satisfies Partial<Record<BackendFailureCode | typeof DeployUiErrorCode.RegionNotInProject, DestinationFailure>>

export const classifyDeployDestinationFailure = (error: DisplayError): DestinationFailure =>
  CLASS_OF_CODE[adapterErrorCode(error) ?? ''] ?? 'other'
