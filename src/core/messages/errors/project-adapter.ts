/*
 * Holds the complete text keys for refused project folders and outdated results, and tells whether
 * a code is one of them. The type and the check both come from the table, so a new entry extends
 * them too.
 */
import type { TextKey } from '#core/messages/text-key.ts'

/** Refused project folders, and results that came too late, by the codes under which the window shows them. */
export const PROJECT_ADAPTER_MESSAGE_KEYS = {
  PROJECT_OPERATION_STALE: 'validation:adapters.project.operationStale',
  DIRECTORY_ALREADY_EXISTS: 'validation:adapters.project.directoryAlreadyExists',
  DIRECTORY_HOLDS_PROJECT: 'validation:adapters.project.directoryHoldsProject',
  DIRECTORY_PERMISSION_DENIED: 'validation:adapters.project.directoryPermissionDenied',
  DIRECTORY_NAME_EMPTY: 'validation:adapters.project.directoryNameRefused.empty',
  DIRECTORY_NAME_PATH_SEPARATOR: 'validation:adapters.project.directoryNameRefused.pathSeparator',
  DIRECTORY_NAME_PARENT_REFERENCE: 'validation:adapters.project.directoryNameRefused.parentReference',
  DIRECTORY_NAME_RESERVED_CHARACTERS: 'validation:adapters.project.directoryNameRefused.reservedCharacters',
  DIRECTORY_NAME_RESERVED: 'validation:adapters.project.directoryNameRefused.reservedName',
  DIRECTORY_NAME_TRAILING_DOT_OR_SPACE: 'validation:adapters.project.directoryNameRefused.trailingDotOrSpace',
  DIRECTORY_NAME_OUTSIDE_PARENT: 'validation:adapters.project.directoryNameRefused.outsideParent',
  DIRECTORY_CREATE_FAILED: 'validation:adapters.project.directoryCreateFailed',
} as const satisfies Readonly<Record<string, TextKey>>

/**
 * error-wording.ts takes these codes out of the adapter codes that its own table must cover, so
 * their texts are kept here.
 */
export type ProjectAdapterCode = keyof typeof PROJECT_ADAPTER_MESSAGE_KEYS

/**
 * Must hold before the table is indexed with a code from outside. Asking for own keys keeps out
 * inherited names such as toString.
 */
export const isProjectAdapterCode = (code: string): code is ProjectAdapterCode =>
  Object.hasOwn(PROJECT_ADAPTER_MESSAGE_KEYS, code)
