import type { ProjectEditRefusal } from '#core/model/project/edits/project-revisions.ts'
import {
  isMappableError,
  type MappableError,
  toApplicationError,
} from '#core/values/errors/application-error-mapping.ts'
import { ADAPTER_ERROR_CODES, DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** Why a command did not get as far as its own refusals, or no further. */
export type StoreMutationError =
  | { readonly kind: 'projectNotLoaded' }
  | { readonly kind: 'package_not_found'; readonly message: string }
  /** The project does not take the edited package. */
  | { readonly kind: 'project_edit_refused'; readonly error: ProjectEditRefusal }

/** What a command may refuse with to be shown to the user. */
export type ShownRefusal = MappableError | DisplayError

export const StoreMutationError = {
  projectNotLoaded: { kind: 'projectNotLoaded' },

  packageNotFound: (packageId: PackageId): StoreMutationError => ({
    kind: 'package_not_found',
    message: `Package "${packageId}" not found in project`,
  }),

  noPackageSelected: { kind: 'package_not_found', message: 'No package is selected' },

  projectEditRefused: (error: ProjectEditRefusal): StoreMutationError => ({ kind: 'project_edit_refused', error }),

  mapCommandFailure(error: StoreMutationError | ShownRefusal): DisplayError {
    switch (error.kind) {
      case 'projectNotLoaded':
        return PROJECT_NOT_LOADED
      case 'package_not_found':
        return DisplayError.adapter(ADAPTER_ERROR_CODES.PACKAGE_NOT_FOUND, error.message)
      case 'project_edit_refused':
        return toApplicationError(error.error)
      default:
        return isMappableError(error) ? toApplicationError(error) : error
    }
  },
} as const satisfies Readonly<Record<string, StoreMutationError | ((...given: never) => unknown)>>

export const PROJECT_NOT_LOADED: DisplayError = DisplayError.adapter(
  ADAPTER_ERROR_CODES.projectNotLoaded,
  'No project is open',
)

/** An edit came first, and the late result must not be laid over it. */
export const STALE_ASYNC_PROJECT_OPERATION: DisplayError = DisplayError.adapter(
  ADAPTER_ERROR_CODES.staleProjectOperation,
  'The project was edited while the operation ran',
)
