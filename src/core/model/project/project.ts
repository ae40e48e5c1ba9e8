import { AuthoredInstanceCollection, OverlayInstanceCollection } from '#core/model/instances/instance-collections.ts'
import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { validateEditableTargetPackage } from '#core/model/packages/editable-package.ts'
import { Package, PackageCollection, type PackageRef, type StandingPackageRef } from '#core/model/packages/package.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { PackageNotEditable } from '#core/values/errors/application-error.ts'
import { CoreError, type DuplicateError, type NotFoundError } from '#core/values/errors/core-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { unknownPackage } from './dependency-facts.ts'
import { PackageDependencyGraph } from './dependency-graph.ts'
import { type ProjectStructure, projectStructureOf } from './project-structure.ts'
import { ProjectTypeIndex } from './types/type-index.ts'

/** A revision of a package in the project that holds it. */
type PackageRevision = { readonly project: Project; readonly pkg: Package }

export type PackageIdRefusal = NotFoundError | DuplicateError | PackageNotEditable

const projectsWithoutRows = new WeakMap<ProjectStructure, Project>()

/** The packages that are edited, checked, generated and deployed together. Every edit gives a new project. */
export class Project {
  readonly packages: PackageCollection
  /** Stands before the names of all generated namespaces. */
  readonly namespacePrefix: string | undefined
  #structure: ProjectStructure | undefined
  #dependencyGraph?: PackageDependencyGraph<Package>
  #typeIndex?: ProjectTypeIndex
  /** Projects in which another revision of a package stands in the place of the one held here. */
  readonly #revisions = new WeakMap<Package, Result<PackageRevision, NotFoundError>>()

  constructor(packages: PackageCollection, namespacePrefix?: string) {
    this.packages = packages
    this.namespacePrefix = namespacePrefix
  }

  /** A new project with one empty package. */
  static createLocal(id: PackageId, name: PackageName): Project {
    const packages = PackageCollection.from([Package.createLocal(id, name)])
    return new Project(Result.unwrapInvariant(packages, 'one package repeats no id'))
  }

  [Symbol.iterator](): IterableIterator<Package> {
    return this.packages.values()
  }

  /** The packages without their rows; the same object as in all revisions that differ in rows alone. */
  get structure(): ProjectStructure {
    this.#structure ??= projectStructureOf(this.packages)
    return this.#structure
  }

  /**
   * The same packages without their rows, as one object for each structure. What is remembered for a structure takes
   * this: it would keep the rows of the project that asked first, and all that was computed for them.
   */
  withoutRows(): Project {
    return cachedCompute(projectsWithoutRows, this.structure, () => {
      const noRows = {
        authoredInstances: AuthoredInstanceCollection.empty(),
        overlayInstances: OverlayInstanceCollection.empty(),
      }
      const packages = PackageCollection.from(Array.from(this, (pkg) => pkg.withFields(noRows)))
      return new Project(Result.unwrapInvariant(packages, 'no package gets another id'), this.namespacePrefix)
    })
  }

  get dependencyGraph(): PackageDependencyGraph<Package> {
    this.#dependencyGraph ??= new PackageDependencyGraph(this.packages, this.structure.dependencies)
    return this.#dependencyGraph
  }

  get typeIndex(): ProjectTypeIndex {
    this.#typeIndex ??= new ProjectTypeIndex(this.packages, this.dependencyGraph, this.structure)
    return this.#typeIndex
  }

  getPackage(id: PackageId): Package | undefined {
    return this.packages.get(id)
  }

  packageRef(id: PackageId): PackageRef {
    return this.#requireHeld(id).toRef()
  }

  standingPackageRef(id: PackageId): StandingPackageRef {
    return this.#requireHeld(id).toStandingRef()
  }

  /** Without a name when the project lacks the package. */
  possiblyAbsentPackageRef(id: PackageId): Pick<PackageRef, 'packageId'> & Partial<PackageRef> {
    return this.getPackage(id)?.toRef() ?? { packageId: id }
  }

  /**
   * The given revision of one of the project's packages, in this project when it holds that very object, else in the
   * project that holds it instead. The same project for the same revision, so that drafts are analysed once.
   */
  forPackageRevision(pkg: Package): Result<PackageRevision, NotFoundError> {
    return cachedCompute(this.#revisions, pkg, () =>
      Result.map(this.withReplacedPackage(pkg), (project) => ({ project, pkg })),
    )
  }

  withAddedPackage(pkg: Package): Result<Project, DuplicateError> {
    if (pkg.isEditable && this.#isAwaited(pkg.id)) return Result.failure(CoreError.duplicate('PackageId', pkg.id))
    return Result.map(this.packages.addNew(pkg), (packages) => this.#withPackages(packages))
  }

  /** Takes an edit of a package of the project folder. */
  withUpdatedPackage(pkg: Package): Result<Project, NotFoundError | PackageNotEditable> {
    return Result.flatMap(validateEditableTargetPackage(this, pkg.id), () => this.withReplacedPackage(pkg))
  }

  /** Takes another revision of any package, such as one that was fetched again. */
  withReplacedPackage(pkg: Package): Result<Project, NotFoundError> {
    const keepsStructure = this.getPackage(pkg.id)?.structure === pkg.structure
    return Result.map(this.packages.replace(pkg), (packages) => {
      const project = this.#withPackages(packages)
      if (keepsStructure) project.#structure = this.#structure
      return project
    })
  }

  withRemovedPackage(id: PackageId): Result<Project, NotFoundError> {
    return Result.map(this.packages.remove(id), (packages) => this.#withPackages(packages))
  }

  /** Nothing when the package may get the new id. */
  localPackageRenameRefusal(id: PackageId, nextId: PackageId): PackageIdRefusal | undefined {
    const pkg = validateEditableTargetPackage(this, id)
    if (pkg.kind === 'failure') return pkg.error
    const isTaken = this.packages.has(nextId) || this.#isAwaited(nextId)
    return isTaken ? CoreError.duplicate('PackageId', nextId) : undefined
  }

  /** Whether the id belongs to a package from elsewhere that is missing for now, as without network. */
  #isAwaited(id: PackageId): boolean {
    return this.dependencyGraph
      .findMissingDependencies()
      .some(({ dependency }) => dependency.packageId === id && PackageDependency.isRemote(dependency))
  }

  withNamespacePrefix(namespacePrefix: string): Project {
    return namespacePrefix === (this.namespacePrefix ?? '') ? this : new Project(this.packages, namespacePrefix)
  }

  #withPackages(packages: PackageCollection): Project {
    return packages === this.packages ? this : new Project(packages, this.namespacePrefix)
  }

  #requireHeld(id: PackageId): Package {
    return this.getPackage(id) ?? unknownPackage(id)
  }
}
