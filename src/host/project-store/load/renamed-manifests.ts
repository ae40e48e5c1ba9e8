import { basename, join } from 'node:path'
import { packageFileStem } from '#core/model/persistence/persistence-naming.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { type ProjectLoadDiagnostic, ProjectLoadDiagnostics } from '#host/packages/load-diagnostics.ts'
import { MANIFEST_FILE_NAME } from '#host/packages/package-files/package-to-files.ts'
import type { StoredPackage } from '#host/packages/package-folder/read-packages-folder.ts'

/**
 * Packages whose ID was changed in the manifest alone, by their folders: others still need them by the name of the
 * folder, and the next save would take that name away too. `missing` are the dependencies that no package meets.
 */
export function renamedManifests(
  missing: readonly ProjectLoadDiagnostic[],
  stored: Iterable<StoredPackage>,
): ReadonlyMap<string, ProjectLoadDiagnostic> {
  const neededIds = new Map(
    missing.flatMap(({ localization }) => {
      const id = localization?.params.packageId
      return id === undefined ? [] : [[packageFileStem(PackageId.trusted(id)), id] as const]
    }),
  )
  const renamed = new Map<string, ProjectLoadDiagnostic>()
  for (const { id, directory } of stored) {
    const folderName = basename(directory)
    const packageId = neededIds.get(folderName)
    if (packageId === undefined || packageFileStem(id) === folderName) continue
    const path = join(directory, MANIFEST_FILE_NAME)
    const text = { key: 'packageNeededAs', params: { path, packageId } } as const
    renamed.set(directory, ProjectLoadDiagnostics.invalidEntry([path], text))
  }
  return renamed
}
