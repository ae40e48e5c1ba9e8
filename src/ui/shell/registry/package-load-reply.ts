import type { HostBridge } from '#core/contract/channels.ts'
import type { PackageLoadReply } from '#core/contract/package-channels.ts'
import type { MessageTexts } from '#core/contract/project-channels.ts'
import { packageLoadDiagnostic, packageLoadFailure } from '#core/editing/packages/dependency-change.ts'
import type { ReadPackages } from '#core/editing/packages/local-install.ts'
import type { Package } from '#core/model/packages/package.ts'
import { restorePackage } from '#core/model/packages/package-snapshot.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { hostContractBroken } from '#ui/shell/host-reply.ts'
import { packageLoadThrew } from './package-load-threw.ts'

/** Packages that the host has read from a folder. */
type LoadedPackages = ReadPackages & {
  /** Folders by package id. */
  readonly sourcePaths: MessageTexts
  readonly warnings: readonly Diagnostic[]
}

type PackageLoadChannel = 'loadPackageFromDirectory' | 'loadBundledFeaturePackage'

export async function loadPackages(
  channel: PackageLoadChannel,
  call: (bridge: HostBridge) => Promise<PackageLoadReply>,
): Promise<Result<LoadedPackages, DisplayError>> {
  try {
    return readPackageLoadReply(channel, await call(requireHostBridge()))
  } catch (thrown) {
    return Result.failure(packageLoadThrew(thrown))
  }
}

function readPackageLoadReply(
  channel: PackageLoadChannel,
  reply: PackageLoadReply,
): Result<LoadedPackages, DisplayError> {
  switch (reply.kind) {
    case 'failed':
      return Result.failure(packageLoadFailure(reply.errors))
    case 'loaded': {
      const { packages, sourcePaths, warnings } = reply
      const importedId = PackageId.create(reply.importedPackageId)
      if (importedId.kind === 'failure') return Result.failure(hostContractBroken(channel, ['importedPackageId']))
      return Result.map(
        Result.traverse([...packages.entries()], ([index, snapshot]) => restoredPackage(channel, index, snapshot)),
        (restored) => ({
          packages: restored,
          importedPackageId: importedId.value,
          sourcePaths,
          warnings: warnings.map((warning) => packageLoadDiagnostic(warning, 'warning')),
        }),
      )
    }
    default:
      return assertNever(reply)
  }
}

function restoredPackage(channel: PackageLoadChannel, index: number, snapshot: unknown): Result<Package, DisplayError> {
  const restored = restorePackage(snapshot)
  const refused = restored.kind === 'failure' ? restored.error : restored.rejections[0]
  return restored.kind === 'success' && refused === undefined
    ? Result.success(restored.value)
    : Result.failure(hostContractBroken(channel, ['packages', index, ...(refused?.path ?? [])]))
}
