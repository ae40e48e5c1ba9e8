/*
 * Converts a package into the content of its "package.json" and reads dependency specs and the
 * package's own source back out of such content. Writing turns each dependency into a prefixed
 * spec, such as `npm:` or `file:`, and adds optional members only when they say something. Reading
 * splits a spec by its prefix and passes the parts through the `PackageSource` factories, so
 * malformed names come back as failures. Project siblings carry no prefix: their spec is just the
 * range. A change to the spec format has to be made in both `dependencySpecOf` and
 * `parseDependencySpec`.
 */
import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import type { PackageError } from '#core/model/package-sources/package-error.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { varnRequirement } from '#core/model/package-sources/version-requirement.ts'
import type { Package } from '#core/model/packages/package.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { LocalizedDisplayDto } from '#core/values/types/localized-display.ts'
import { requiredAppVersionOf } from './required-version.ts'

/** Where a package comes from that does not live in the project folder to be edited there. */
type StoredSource = Exclude<PackageSource, { readonly kind: 'project' }>

/**
 * Kept apart from the full manifest so that a source can be read from content of which only this
 * section is known.
 */
type SourceSection = { readonly varn2?: { readonly source?: StoredSource | undefined } | undefined }

/** The content of "package.json", with its members in the order of the file. */
type PackageManifest = SourceSection & {
  readonly id: PackageId
  readonly name: PackageName
  readonly version: string
  readonly engines?: { readonly kvxvarn: string }
  /** Specs by package id. */
  readonly dependencies?: Readonly<Record<string, string>>
  readonly display?: LocalizedDisplayDto
}

/** Gives the text under which a manifest names a folder of this computer. */
export type PathMapper = (path: string) => string

export function serializePackageManifest(
  pkg: Package,
  pathMapper: PathMapper,
): Result<PackageManifest, ApplicationError> {
  // One dependency that cannot be written fails the whole manifest, so no file content is produced
  // with an entry silently left out.
  const specs = Result.traverse(pkg.dependencies, (dependency) => dependencySpecOf(dependency, pathMapper))
  if (specs.kind === 'failure') return specs
  const { id, name, version, source, display } = pkg
  const requirement = requiredAppVersionOf(pkg)
  // The order of these members is the order in the file. Each conditional spread adds no key at
  // all when its condition is false.
  return Result.success({
    id,
    name,
    version,
    ...(requirement !== undefined && { engines: { kvxvarn: varnRequirement.text(requirement) } }),
    ...(specs.value.length > 0 && {
      dependencies: Object.fromEntries(specs.value.map(({ key, value }) => [key, value])),
    }),
    ...(source.kind !== 'project' && { varn2: { source } }),
    ...(!display.isEmpty && { display: display.toSnapshotDto() }),
  })
}

const ANY_VERSION = '*'

/** The entry of a dependency in the manifest of the package that declares it. */
export function dependencySpecOf(
  { packageId, source, versionRange }: PackageDependency,
  pathMapper: PathMapper,
): Result<{ readonly key: PackageId; readonly value: string }, ApplicationError> {
  // A blank range counts as no range; any other range is written exactly as given, without
  // trimming.
  const range = versionRange?.trim() === '' ? undefined : versionRange
  const entry = (value: string) => Result.success({ key: packageId, value })
  switch (source.kind) {
    case 'project':
      return entry(range ?? ANY_VERSION)
    case 'npm':
      return entry(`npm:${source.packageName}@${range ?? ANY_VERSION}`)
    case 'github':
      // Unlike npm, a missing range adds no `@*` here. An explicit `*` is written and read back as
      // a range, so the two cases stay distinct for GitHub.
      return entry(`github:${source.owner}/${source.repo}${range === undefined ? '' : `@${range}`}`)
    case 'localFile': {
      // The check follows the mapping because the mapped path is what gets written, and a bare
      // `file:` could not be read back.
      const path = pathMapper(source.path)
      if (path.trim() !== '') return entry(`file:${path}`)
      return refused(`Local file dependency "${packageId}" resolved to an empty path`)
    }
    case 'bundled':
      return refused(`Bundled package dependency "${packageId}" must resolve as a local project sibling`)
    default:
      return assertNever(source)
  }
}

/** The declaration that an entry of a manifest stands for. The path of a folder is as it was written. */
export function parseDependencySpec(packageId: PackageId, spec: string): Result<PackageDependency, PackageError> {
  // The `s` flag lets the rest span line breaks. Without a known prefix the match is null, both
  // parts fall back, and the spec is handled as a plain range.
  const [, prefix, rest = ''] = /^(npm|github|file):(.*)$/s.exec(spec) ?? []
  // The scope of a registry name begins with "@" too.
  const rangeStart = rest.indexOf('@', 1)
  const name = rangeStart === -1 ? rest : rest.slice(0, rangeStart)
  const range = rangeStart === -1 ? '' : rest.slice(rangeStart + 1)
  switch (prefix) {
    case 'npm':
      return declarationOf(packageId, PackageSource.npm(name), range === ANY_VERSION ? '' : range)
    case 'github': {
      // Everything after the first slash goes into the repository, so `studio/gems/inner` is
      // checked as `gems/inner` and refused instead of losing its last part.
      const [owner = '', ...repo] = name.split('/')
      return declarationOf(packageId, PackageSource.github(owner, repo.join('/')), range)
    }
    case 'file':
      // Takes the whole rest, not `name`, because a path may contain "@" itself; a folder
      // therefore has no range.
      return declarationOf(packageId, PackageSource.localFile(rest), '')
    default:
      return declarationOf(packageId, Result.success(PackageSource.project()), spec === ANY_VERSION ? '' : spec)
  }
}

const declarationOf = (
  packageId: PackageId,
  source: Result<PackageSource, PackageError>,
  range: string,
): Result<PackageDependency, PackageError> =>
  Result.map(source, (checked) => {
    const declaration = PackageDependency.unranged(packageId, checked)
    // A blank range leaves the declaration unranged, which is how the cases above express "any
    // version".
    return range.trim() === '' ? declaration : { ...declaration, versionRange: range }
  })

const refused = (message: string) => Result.failure(ApplicationError.serializationError(message))

/**
 * A missing section or source means a project package, matching the writer, which omits the
 * section for that kind. Stored names and paths are validated again because the manifest may have
 * been edited or come from elsewhere.
 */
export function packageSourceFromManifest({ varn2 }: SourceSection): Result<PackageSource, PackageError> {
  const source = varn2?.source
  switch (source?.kind) {
    case undefined:
      return Result.success(PackageSource.project())
    case 'bundled':
      return Result.success(PackageSource.bundled())
    case 'npm':
      return PackageSource.npm(source.packageName)
    case 'github':
      return PackageSource.github(source.owner, source.repo)
    case 'localFile':
      return PackageSource.localFile(source.path)
    default:
      return assertNever(source)
  }
}
