import { Collection, EditableCollection } from '#core/values/collections/collection.ts'
import { reorderByKeys } from '#core/values/collections/ordered-map.ts'
import { CoreError, type DuplicateError, type NotFoundError } from '#core/values/errors/core-error.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { PackageSource } from './package-source.ts'

/** A package's declaration that it needs another one. */
export type PackageDependency = {
  readonly packageId: PackageId
  /** Where the dependent expects it from. A feature package is expected from the project folder. */
  readonly source: PackageSource
  /** Semantic versions that the installed one must be among. */
  readonly versionRange?: string
}

/** What lies in another folder or ships with the application has the version that it has. */
const TAKES_VERSION_RANGE: Readonly<Record<PackageSource['kind'], boolean>> = {
  project: true,
  bundled: false,
  npm: true,
  github: true,
  localFile: false,
}

const FIELDS = ['packageId', 'source', 'versionRange']

export const PackageDependency = {
  takesVersionRange: (source: PackageSource): boolean => TAKES_VERSION_RANGE[source.kind],

  unranged: (packageId: PackageId, source: PackageSource): PackageDependency => ({ packageId, source }),

  isRemote: ({ source }: PackageDependency): boolean => PackageSource.isRemote(source),

  /** The same declaration with another source; a range goes when that source takes none. */
  withSource(dependency: PackageDependency, source: PackageSource): PackageDependency {
    if (PackageSource.equals(dependency.source, source)) return dependency
    return PackageDependency.takesVersionRange(source)
      ? { ...dependency, source }
      : PackageDependency.unranged(dependency.packageId, source)
  },

  renamePackageId: (dependency: PackageDependency, oldId: PackageId, newId: PackageId): PackageDependency =>
    dependency.packageId === oldId ? { ...dependency, packageId: newId } : dependency,

  /** Two declarations share a key exactly when they are equal. */
  declarationKey: ({ packageId, source, versionRange }: PackageDependency): string =>
    [packageId, PackageSource.toKey(source), ...(versionRange === undefined ? [] : [versionRange])].join('/'),

  toSnapshotDto: ({ packageId, source, versionRange }: PackageDependency): PackageDependency =>
    versionRange === undefined ? { packageId, source } : { packageId, source, versionRange },

  restore(json: unknown): Result<PackageDependency, RestoreError> {
    const refusal = RestoreError.unlessClosedObject(json, 'package dependency', FIELDS)
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    const restored = Result.combine({
      packageId: () => RestoreError.parseAt(['packageId'], fields.packageId, PackageId),
      versionRange: () =>
        fields.versionRange === undefined
          ? Result.success(undefined)
          : RestoreError.textAt(['versionRange'], fields.versionRange),
      source: () => RestoreError.at(['source'], PackageSource.restore(fields.source)),
    })
    if (restored.kind === 'failure') return restored
    const { source, versionRange } = restored.value
    if (versionRange !== undefined && !PackageDependency.takesVersionRange(source)) {
      const reason = `a ${source.kind} dependency has no version range`
      return Result.failure(RestoreError.invalidValue(['versionRange'], reason, versionRange))
    }
    return Result.success(PackageDependency.toSnapshotDto(restored.value))
  },
}

const RULES = {
  keyOf: (dependency: PackageDependency): PackageId => dependency.packageId,
  duplicateError: (dependency: PackageDependency): DuplicateError =>
    CoreError.duplicate('DependencyPackageId', dependency.packageId),
}

/** The dependencies of one package, in the order in which its manifest keeps them. */
export class PackageDependencyCollection extends EditableCollection<
  PackageId,
  PackageDependency,
  PackageDependencyCollection
> {
  static readonly #empty = new PackageDependencyCollection(new Map())

  private constructor(byKey: ReadonlyMap<PackageId, PackageDependency>) {
    super(inManifestOrder(byKey))
  }

  static empty(): PackageDependencyCollection {
    return PackageDependencyCollection.#empty
  }

  static from(dependencies: Iterable<PackageDependency>): Result<PackageDependencyCollection, DuplicateError> {
    const build = (byKey: ReadonlyMap<PackageId, PackageDependency>) =>
      byKey.size === 0 ? PackageDependencyCollection.empty() : new PackageDependencyCollection(byKey)
    return Collection.buildUnique({ items: dependencies, ...RULES, build })
  }

  protected override regenerate(byKey: ReadonlyMap<PackageId, PackageDependency>): PackageDependencyCollection {
    return new PackageDependencyCollection(byKey)
  }

  addNew(dependency: PackageDependency): Result<PackageDependencyCollection, DuplicateError> {
    return this.addUnique(dependency, RULES)
  }

  /** Replaces the dependency on the package in its place, or appends it. */
  upsert(dependency: PackageDependency): PackageDependencyCollection {
    return this.withUpserted(dependency, dependency.packageId)
  }

  remove(packageId: PackageId): Result<PackageDependencyCollection, NotFoundError> {
    return this.removeExisting(packageId, (missing) => CoreError.notFound('Dependency', missing))
  }

  renamePackageId(oldId: PackageId, newId: PackageId): Result<PackageDependencyCollection, DuplicateError> {
    return this.mapUniqueEntries((dependency) => PackageDependency.renamePackageId(dependency, oldId, newId), RULES)
  }
}

/** A manifest is a JSON object, which puts keys that are whole numbers first, in ascending order. */
function inManifestOrder(byKey: ReadonlyMap<PackageId, PackageDependency>): ReadonlyMap<PackageId, PackageDependency> {
  const ids = Object.keys(Object.fromEntries(byKey)).map(PackageId.trusted)
  return Result.unwrapInvariant(reorderByKeys(byKey, ids), 'an object has exactly the keys that it was built from')
}
