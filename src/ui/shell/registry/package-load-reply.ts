import { LOAD_FAILURE_KINDS } from '#core/contract/failure-kinds.ts'
import type { PackageLoadFailure } from '#core/contract/package-channels.ts'
import type { MessageTexts } from '#core/contract/project-channels.ts'
import { packageLoadDiagnostic, packageLoadFailure } from '#core/editing/packages/dependency-change.ts'
import type { ReadPackages } from '#core/editing/packages/local-install.ts'
import type { Package } from '#core/model/packages/package.ts'
import { restorePackage } from '#core/model/packages/package-snapshot.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { hostContractBroken, isMessageLocalization, isMessageTexts } from '#ui/shell/host-reply.ts'
import { packageLoadThrew } from './package-load-threw.ts'

/** Packages that the host has read from a folder. */
export type LoadedPackages = ReadPackages & {
  /** Folders by package id. */
  readonly sourcePaths: MessageTexts
  readonly warnings: readonly Diagnostic[]
}

export async function loadPackages(call: () => Promise<unknown>): Promise<Result<LoadedPackages, DisplayError>> {
  try {
    return readPackageLoadReply(await call())
  } catch (thrown) {
    return Result.failure(packageLoadThrew(thrown))
  }
}

function readPackageLoadReply(reply: unknown): Result<LoadedPackages, DisplayError> {
  if (!isPlainObject(reply)) return broken('the package load result')
  const { kind, errors, packages, importedPackageId, sourcePaths, warnings } = reply
  if (kind === 'failed') {
    return isFailureList(errors) && errors.length > 0
      ? Result.failure(packageLoadFailure(errors))
      : broken('the package load errors')
  }
  if (kind !== 'loaded') return broken('the package load result kind', kind)
  const importedId = PackageId.create(importedPackageId)
  if (importedId.kind === 'failure') return broken('the id of the loaded package', importedPackageId)
  if (!isMessageTexts(sourcePaths)) return broken('the folders of the loaded packages')
  if (!isFailureList(warnings)) return broken('the package load warnings')
  const restored = Array.isArray(packages) ? Result.traverse(packages, restoredPackage) : broken('the loaded packages')
  return Result.map(restored, (read) => ({
    packages: read,
    importedPackageId: importedId.value,
    sourcePaths,
    warnings: warnings.map((warning) => packageLoadDiagnostic(warning, 'warning')),
  }))
}

const broken = (part: string, found?: unknown) => Result.failure(hostContractBroken(part, found))

function restoredPackage(snapshot: unknown): Result<Package, DisplayError> {
  const restored = restorePackage(snapshot)
  const refused = restored.kind === 'failure' ? restored.error : restored.rejections[0]
  if (restored.kind === 'failure' || refused !== undefined) return broken('a loaded package', refused?.path)
  return Result.success(restored.value)
}

const isFailureList = (value: unknown): value is readonly PackageLoadFailure[] =>
  Array.isArray(value) && value.every(isPackageLoadFailure)

const isPackageLoadFailure = (value: unknown): value is PackageLoadFailure =>
  isPlainObject(value) &&
  typeof value.kind === 'string' &&
  (value.kind === 'validation' || value.kind === 'internal' || Object.hasOwn(LOAD_FAILURE_KINDS, value.kind)) &&
  typeof value.message === 'string' &&
  (value.localization === undefined || isMessageLocalization(value.localization))
