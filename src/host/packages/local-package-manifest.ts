import { join } from 'node:path'
import { z } from 'zod'
import { ownKeyRecord } from '#core/values/grammars/own-key-record.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import type { Result } from '#core/values/result.ts'
import { asError } from '#host/files/error-code.ts'
import { fileFailureKindOf } from '#host/files/file-failure-kind.ts'
import { type RegularFile, type RegularFileRefusal, readRegularFile } from '#host/files/regular-file.ts'

const MAX_MANIFEST_BYTES = 1024 * 1024

/** What tells which package a folder holds, and which others it needs. */
const localPackageManifest = z.object({
  id: z.string(),
  /** Specs by package id. */
  dependencies: ownKeyRecord(z.string()).default({}),
})

type LocalPackageManifest = Readonly<z.output<typeof localPackageManifest>>

/** A folder that was chosen as a package has no manifest that can be read. */
export class LocalPackageManifestError extends Error {
  readonly problem: 'missing' | 'unreadable' | 'invalid'
  readonly packageJsonPath: string

  constructor(problem: LocalPackageManifestError['problem'], packageJsonPath: string, message: string) {
    super(message)
    this.problem = problem
    this.packageJsonPath = packageJsonPath
  }
}

/** Throws a `LocalPackageManifestError`, or what else the system refuses. */
export function readLocalPackageManifest(packageDir: string): LocalPackageManifest {
  const path = join(packageDir, 'package.json')
  const file = openManifest(packageDir, path)
  const manifest = localPackageManifest.safeParse(file.kind === 'success' ? parseJson(file.value.bytes) : undefined)
  if (manifest.success) return manifest.data
  throw new LocalPackageManifestError('invalid', path, `Selected local dependency package.json is invalid: ${path}`)
}

function openManifest(packageDir: string, path: string): Result<RegularFile, RegularFileRefusal> {
  try {
    return readRegularFile(path, MAX_MANIFEST_BYTES)
  } catch (error) {
    const failureKind = fileFailureKindOf(error)
    if (failureKind === 'missing') {
      const message = `Selected local dependency has no package.json: ${packageDir}`
      throw new LocalPackageManifestError('missing', path, message)
    }
    if (failureKind === 'accessDenied') {
      const message = `Selected local dependency package.json cannot be read: ${asError(error).message}`
      throw new LocalPackageManifestError('unreadable', path, message)
    }
    throw error
  }
}
