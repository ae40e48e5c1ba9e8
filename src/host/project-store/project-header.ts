/*
 * Reads the header that makes a folder a project and says why it cannot be used, if so. The
 * version is judged before the rest of the form, so that a project of another version is told
 * apart from a damaged one.
 */
import { join } from 'node:path'
import { z } from 'zod'
import type { OpenFailure } from '#core/contract/project-channels.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import { PROJECT_FILE_FORMS } from '#host/files/bounded-file.ts'
import { errorCode } from '#host/files/error-code.ts'
import { readRegularFile } from '#host/files/regular-file.ts'
import type { ManagedEntry } from './managed-entries.ts'
import { openFailure } from './open-failure.ts'

/** A folder that holds this file is a project. */
export const PROJECT_HEADER_FILE = 'project.json' satisfies ManagedEntry

/**
 * Both the strict schema and the comparison of versions depend on this number.
 */
export const PROJECT_SCHEMA_VERSION = 1

/**
 * Strict: an unknown key makes a header of the current version invalid.
 */
export const projectHeaderFile = z.strictObject({
  schemaVersion: z.literal(PROJECT_SCHEMA_VERSION),
  /** Missing when the project has the default one. */
  namespacePrefix: z.string().optional(),
})

/**
 * Lets other keys pass, since a newer form may have some that are unknown here.
 */
const versionedFile = z.looseObject({ schemaVersion: z.int() })

/** Nothing when the folder holds the header of a project that this program can open. Throws what the system refuses. */
export function readProjectHeader(root: string): OpenFailure | undefined {
  const path = join(root, PROJECT_HEADER_FILE)
  try {
    const file = readRegularFile(path, PROJECT_FILE_FORMS.header.maxBytes)
    if (file.kind === 'failure') {
      return openFailure('projectFileInvalid', 'Project header is not a bounded regular file', { file: path })
    }
    return validateProjectHeader(file.value.bytes, path)
  } catch (error) {
    // Only a missing file is an answer about the project; other errors go on to the caller.
    if (errorCode(error) !== 'ENOENT') throw error
    return openFailure('projectFileMissing', 'Project file not found', { path: root })
  }
}

function validateProjectHeader(text: string | Uint8Array, path: string): OpenFailure | undefined {
  const header = parseJson(text)
  const versioned = versionedFile.safeParse(header)
  // With {"schemaVersion":2,"a":1} this reports a newer version, where the strict schema could
  // only call the format invalid. A header such as {} has no version to compare and falls through
  // to that schema.
  if (versioned.success && versioned.data.schemaVersion !== PROJECT_SCHEMA_VERSION) {
    return versionFailure(versioned.data.schemaVersion)
  }
  if (projectHeaderFile.safeParse(header).success) return undefined
  return openFailure('projectFileInvalid', 'Project header format is invalid', { file: path })
}

/**
 * Called only for a version that differs from the supported one: 2 is newer, 0 is unsupported.
 */
function versionFailure(version: number): OpenFailure {
  const params = { version: String(version), supported: String(PROJECT_SCHEMA_VERSION) }
  return version > PROJECT_SCHEMA_VERSION
    ? openFailure('savedByNewerVersion', `Project was saved by a newer version (schema ${version})`, params)
    : openFailure('unsupportedVersion', `Project schema version ${version} is not supported`, params)
}
