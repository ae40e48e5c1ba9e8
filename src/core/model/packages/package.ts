/*
 * Models a package as an immutable pair of structure and rows, and the packages of a project as a
 * collection keyed by id. The getters read through to the structure, so callers see one flat
 * object, while anything remembered by structure has a key that an edit of rows leaves alone.
 * Edits go through withFields, which gives back the same object when nothing changed, so callers
 * can detect a change by identity. The collection uses one set of rules for its keys and errors
 * and shares a single empty instance.
 */
import { valid } from 'semver'
import { ActionTransformCollection } from '#core/model/action-transforms/action-transform.ts'
import { DomainTypeCollection } from '#core/model/domain-types/domain-type-collection.ts'
import { AuthoredInstanceCollection, OverlayInstanceCollection } from '#core/model/instances/instance-collections.ts'
import { CodeTemplateCollection } from '#core/model/package-sources/code-template.ts'
import { PackageDependencyCollection } from '#core/model/package-sources/package-dependency.ts'
import { type InvalidPackageVersion, PackageError } from '#core/model/package-sources/package-error.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { MasterDataResourceCollection, UserDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { isUserDataResource, UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { UiComponentCollection } from '#core/model/ui-components/component-definition.ts'
import { Collection, EditableCollection, withMembers } from '#core/values/collections/collection.ts'
import { CoreError, type DuplicateError, type NotFoundError } from '#core/values/errors/core-error.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { LocalizedDisplay } from '#core/values/types/localized-display.ts'

/**
 * A field added here is stored by Package.of without further work, because its rest pattern picks
 * it up, but it needs a getter of its own to be read from the package directly.
 */
type StructureFields = {
  readonly id: PackageId
  readonly name: PackageName
  /** A canonical semantic version. */
  readonly version: string
  readonly source: PackageSource
  readonly dependencies: PackageDependencyCollection
  readonly domainTypes: DomainTypeCollection
  readonly masterDataResources: MasterDataResourceCollection
  readonly userDataResources: UserDataResourceCollection
  readonly actionTransforms: ActionTransformCollection
  readonly codeTemplates: CodeTemplateCollection
  readonly uiComponents: UiComponentCollection
  readonly display: LocalizedDisplay
}

/**
 * A package without its rows. Functions that read no rows take this, so that what is remembered for it outlives every
 * edit of a row.
 */
export type PackageStructure = StructureFields & {
  /** Keeps a package, whose fields are the same, from being taken for its structure. */
  readonly authoredInstances?: never
}

type PackageRows = {
  /** Rows that the package writes whole. */
  readonly authoredInstances: AuthoredInstanceCollection
  /** What it changes in rows of other packages. */
  readonly overlayInstances: OverlayInstanceCollection
}

export type PackageFields = StructureFields & PackageRows

/** How messages and issues name a package. */
export type PackageRef = { readonly packageId: PackageId; readonly packageName: PackageName }

/** The same for a package that the project holds, which may offer an edit. */
export type StandingPackageRef = PackageRef & { readonly editable: boolean }

/** The unit of a project: what a game team authors, ships and depends on. */
export class Package {
  /**
   * Stored as it was given and never copied, since its identity is what other code can remember
   * results by.
   */
  readonly structure: PackageStructure
  readonly authoredInstances: AuthoredInstanceCollection
  readonly overlayInstances: OverlayInstanceCollection

  /**
   * Private, so a package comes from one of the static methods or from withFields. It takes a
   * finished structure and not loose fields, because withFields must be able to hand the old
   * structure on to a new package.
   */
  private constructor(structure: PackageStructure, { authoredInstances, overlayInstances }: PackageRows) {
    this.structure = structure
    this.authoredInstances = authoredInstances
    this.overlayInstances = overlayInstances
  }

  /**
   * Splits flat fields into the two parts: whatever is not a collection of rows lands in the
   * structure. Each call builds a new structure even from the same fields, so an edit should use
   * withFields instead. The default for the display also covers an explicit undefined.
   */
  static of({
    authoredInstances,
    overlayInstances,
    display = LocalizedDisplay.empty,
    ...structure
  }: Omit<PackageFields, 'display'> & { readonly display?: LocalizedDisplay | undefined }): Package {
    return new Package({ ...structure, display }, { authoredInstances, overlayInstances })
  }

  /** A new package of the project, without any content. */
  static createLocal(id: PackageId, name: PackageName): Package {
    return Package.of({
      id,
      name,
      version: INITIAL_VERSION,
      source: PackageSource.project(),
      ...createEmptyPackageCollections(),
    })
  }

  get id(): PackageId {
    return this.structure.id
  }

  get name(): PackageName {
    return this.structure.name
  }

  get version(): string {
    return this.structure.version
  }

  get source(): PackageSource {
    return this.structure.source
  }

  get dependencies(): PackageDependencyCollection {
    return this.structure.dependencies
  }

  get domainTypes(): DomainTypeCollection {
    return this.structure.domainTypes
  }

  get masterDataResources(): MasterDataResourceCollection {
    return this.structure.masterDataResources
  }

  get userDataResources(): UserDataResourceCollection {
    return this.structure.userDataResources
  }

  get actionTransforms(): ActionTransformCollection {
    return this.structure.actionTransforms
  }

  get codeTemplates(): CodeTemplateCollection {
    return this.structure.codeTemplates
  }

  get uiComponents(): UiComponentCollection {
    return this.structure.uiComponents
  }

  get display(): LocalizedDisplay {
    return this.structure.display
  }

  /** Only packages of the project folder are; all others are read. */
  get isEditable(): boolean {
    return PackageSource.isProject(this.source)
  }

  toRef(): PackageRef {
    return { packageId: this.id, packageName: this.name }
  }

  toStandingRef(): StandingPackageRef {
    return { ...this.toRef(), editable: this.isEditable }
  }

  /**
   * Runs lazily, with all master data before any user data. An iterator can be used up once; call
   * the method again for another pass.
   */
  *iterateResources(): IterableIterator<MasterDataResource | UserDataResource> {
    yield* this.masterDataResources
    yield* this.userDataResources
  }

  /** The package with these fields, or the same one when it has them already. Its structure outlives edits of rows. */
  withFields(changes: Partial<PackageFields>): Package {
    // Taking the rows out first leaves only keys of the structure. For an edit of rows the
    // remainder is empty, and withMembers then returns the structure that it was given.
    const { authoredInstances, overlayInstances, ...structural } = changes
    const structure = withMembers(this.structure, structural)
    // An undefined collection means no change here. To clear the rows, pass an empty collection.
    const rows = {
      authoredInstances: authoredInstances ?? this.authoredInstances,
      overlayInstances: overlayInstances ?? this.overlayInstances,
    }
    // Compares by reference, so an equal collection that was built anew counts as a change.
    const isSame =
      structure === this.structure &&
      rows.authoredInstances === this.authoredInstances &&
      rows.overlayInstances === this.overlayInstances
    // A change of the name alone gives a new structure beside the old collections of rows; a
    // change of rows alone gives the old structure beside the new rows.
    return isSame ? this : new Package(structure, rows)
  }
}

/** The domain types of its package that a resource names, as often as it names them. */
export const referencedTypeIds = (resource: MasterDataResource | UserDataResource): readonly DomainTypeId[] =>
  isUserDataResource(resource)
    ? UserDataResource.referencedTypeIds(resource)
    : MasterDataResource.referencedTypeIds(resource)

/**
 * Declared after the class that reads it. That works because createLocal reads it when called; a
 * call during the set-up of the class would throw a ReferenceError.
 */
const INITIAL_VERSION = '1.0.0'

/**
 * Derived by leaving fields out, so a collection added to the package fields does not compile
 * until it gets an empty value below.
 */
type PackageCollections = Omit<PackageFields, 'id' | 'name' | 'version' | 'source' | 'display'>

export const createEmptyPackageCollections = (): PackageCollections => ({
  dependencies: PackageDependencyCollection.empty(),
  domainTypes: DomainTypeCollection.empty(),
  authoredInstances: AuthoredInstanceCollection.empty(),
  overlayInstances: OverlayInstanceCollection.empty(),
  masterDataResources: MasterDataResourceCollection.empty(),
  userDataResources: UserDataResourceCollection.empty(),
  actionTransforms: ActionTransformCollection.empty(),
  codeTemplates: CodeTemplateCollection.empty(),
  uiComponents: UiComponentCollection.empty(),
})

/** The release of a package in its canonical form. */
export function normalizeVersion(text: string): Result<string, InvalidPackageVersion> {
  // Besides checking the text, valid brings it into canonical form: "v2.0.0-rc.1" becomes
  // "2.0.0-rc.1". For "1.2" or an empty text it returns null.
  const version = valid(text.trim())
  // The error carries the text as it was given, before trimming.
  return version === null ? Result.failure(PackageError.invalidVersion(text)) : Result.success(version)
}

/**
 * Shared by the methods of the collection, so that building and editing report the same error for
 * the same fault.
 */
const RULES = {
  keyOf: ({ id }: Package): PackageId => id,
  duplicateError: ({ id }: Package): DuplicateError => CoreError.duplicate('PackageId', id),
  missingError: (id: PackageId): NotFoundError => CoreError.notFound('Package', id),
}

/** The packages of one project. */
export class PackageCollection extends EditableCollection<PackageId, Package, PackageCollection> {
  /**
   * Made with the constructor, because regenerate itself relies on this instance for an empty map.
   */
  static readonly #empty = new PackageCollection(new Map())

  static empty(): PackageCollection {
    return PackageCollection.#empty
  }

  static from(packages: Iterable<Package>): Result<PackageCollection, DuplicateError> {
    // regenerate is an instance method, so a static one needs some instance to call it on. The
    // empty collection serves for that, and its own content plays no part.
    const build = (byId: ReadonlyMap<PackageId, Package>) => PackageCollection.#empty.regenerate(byId)
    return Collection.buildUnique({ items: packages, ...RULES, build })
  }

  /**
   * Gives the shared instance for an empty map, so a collection that lost its last package is
   * identical to PackageCollection.empty(). Any other map gives a new collection.
   */
  protected override regenerate(byId: ReadonlyMap<PackageId, Package>): PackageCollection {
    return byId.size === 0 ? PackageCollection.#empty : new PackageCollection(byId)
  }

  addNew(pkg: Package): Result<PackageCollection, DuplicateError> {
    return this.addUnique(pkg, RULES)
  }

  /**
   * Finds the place by the id of the package passed in. A package whose id was just changed
   * therefore does not take the place of its former self: with no package under the new id, the
   * result is a notFound error.
   */
  replace(pkg: Package): Result<PackageCollection, NotFoundError> {
    return this.replaceUnique(pkg, RULES)
  }

  remove(id: PackageId): Result<PackageCollection, NotFoundError> {
    return this.removeExisting(id, RULES.missingError)
  }
}
