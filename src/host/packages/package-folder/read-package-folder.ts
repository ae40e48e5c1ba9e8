import { join, resolve } from 'node:path'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { PackageSource } from '#core/model/package-sources/package-source.ts'
import { varnRequirement } from '#core/model/package-sources/version-requirement.ts'
import type { Package } from '#core/model/packages/package.ts'
import { APP_VERSION } from '#core/values/app-identity.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { inSlices } from '#host/files/in-slices.ts'
import { type ProjectLoadDiagnostic, ProjectLoadDiagnostics } from '#host/packages/load-diagnostics.ts'
import type { StoredManifest } from '#host/packages/package-files/file-schemas.ts'
import { MANIFEST_FILE_NAME } from '#host/packages/package-files/package-to-files.ts'
import { isFatal, PACKAGE_PARTS, type PackageFinding } from './package-finding.ts'
import { PackageFolderReader } from './package-folder-reader.ts'
import { restorePersistedPackage } from './restore-package.ts'

type PackageFolderInput = {
  readonly packageDir: string
  readonly manifest: StoredManifest
  readonly catalog: Catalog
  /** Packages beside this one, on which it may depend; not given for a package that came from elsewhere. */
  readonly projectPackageIds?: ReadonlySet<PackageId> | undefined
  /** Where the package was found, when that counts more than what its manifest says. */
  readonly source?: PackageSource | undefined
}

type PackageFolderProblems = {
  /** Paths of entries that belong to no package. */
  readonly strays: readonly string[]
  readonly errors: readonly ProjectLoadDiagnostic[]
  readonly warnings: readonly ProjectLoadDiagnostic[]
}

/** A package is given only whole. The errors beside it take nothing from it. */
type PackageFolder = PackageFolderProblems & { readonly package: Package }

/** Reads one package with all its files, inside the read boundary of the running operation. */
export async function readPackageFolder({
  packageDir,
  manifest,
  catalog,
  projectPackageIds,
  source,
}: PackageFolderInput): Promise<Result<PackageFolder, PackageFolderProblems>> {
  const unmet = varnRequirement.unmetBy(manifest.engines?.kvxvarn, APP_VERSION)
  if (unmet !== undefined) {
    const path = join(packageDir, MANIFEST_FILE_NAME)
    const given = { path, packageId: manifest.id, required: unmet.minimum, running: APP_VERSION }
    return Result.failure({ strays: [], errors: [ProjectLoadDiagnostics.varnVersionUnsupported(given)], warnings: [] })
  }
  const reader = new PackageFolderReader(packageDir)
  const records = await inSlices(reader.read(manifest))
  const restored = await restorePersistedPackage(records, reader.origins).restore({
    resolveLocalFile: (path) => (path.trim() === '' ? path : resolve(packageDir, path)),
    projectPackages: projectPackageIds,
    catalog,
    source,
  })
  const findings = [...reader.findings, ...restored.findings].sort(compareFindings)
  const problems = {
    strays: reader.strays,
    errors: findings.filter(({ severity }) => severity === 'error').map(({ diagnostic }) => diagnostic),
    warnings: findings.filter(({ severity }) => severity === 'warning').map(({ diagnostic }) => diagnostic),
  }
  return restored.package === undefined || findings.some(isFatal)
    ? Result.failure(problems)
    : Result.success({ ...problems, package: restored.package })
}

/** Part by part, file by file. */
const compareFindings = (a: PackageFinding, b: PackageFinding): number =>
  PACKAGE_PARTS.indexOf(a.part) - PACKAGE_PARTS.indexOf(b.part) ||
  compareIdentifierOrdinal(a.diagnostic.paths[0], b.diagnostic.paths[0])
