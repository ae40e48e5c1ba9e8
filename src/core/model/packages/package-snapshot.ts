/*
 * Turns a package into a plain object and back. Writing sends the members of the collections
 * through their own snapshot functions and remembers the result for the package object. Reading
 * first refuses an object with unknown keys, then restores each field under its own path and joins
 * the fields into one package. A failed field refuses the package, but the two resource lists can
 * also succeed with parts left out, and these are gathered in one array that is returned beside
 * the package.
 */
import {
  ActionTransform,
  ActionTransformCollection,
  type ActionTransformSnapshot,
  restoreActionTransform,
} from '#core/model/action-transforms/action-transform.ts'
import { DomainType, type DomainTypeDto } from '#core/model/domain-types/domain-type.ts'
import { DomainTypeCollection } from '#core/model/domain-types/domain-type-collection.ts'
import { restoreDomainType } from '#core/model/domain-types/restore-domain-type.ts'
import { AuthoredInstanceCollection, OverlayInstanceCollection } from '#core/model/instances/instance-collections.ts'
import {
  AuthoredDomainInstance,
  createRowRestore,
  OverlayDomainInstance,
} from '#core/model/instances/instance-records.ts'
import { CodeTemplate, CodeTemplateCollection } from '#core/model/package-sources/code-template.ts'
import { PackageDependency, PackageDependencyCollection } from '#core/model/package-sources/package-dependency.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { MasterDataResourceCollection, UserDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { UiComponentCollection } from '#core/model/ui-components/component-definition.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DuplicateError } from '#core/values/errors/core-error.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { RestoreRejection, type SalvagingResult } from '#core/values/errors/restore-rejection.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { LocalizedDisplay, type LocalizedDisplayDto } from '#core/values/types/localized-display.ts'
import { normalizeVersion, Package, type PackageFields } from './package.ts'

/** The form in which packages are handed to the host and cross between processes. */
export type PackageSnapshotDto = {
  readonly id: PackageId
  readonly name: PackageName
  /**
   * Reading passes it through normalizeVersion, so a stored "v2.0.0-rc.1" comes back as
   * "2.0.0-rc.1".
   */
  readonly version: string
  readonly source: PackageSource
  readonly dependencies: readonly PackageDependency[]
  readonly domainTypes: readonly DomainTypeDto[]
  /**
   * Derived from the function that writes the rows, so a change of their form reaches this type by
   * itself.
   */
  readonly authoredInstances: readonly ReturnType<typeof AuthoredDomainInstance.toSnapshotDto>[]
  readonly overlayInstances: readonly ReturnType<typeof OverlayDomainInstance.toSnapshotDto>[]
  readonly masterDataResources: readonly object[]
  readonly userDataResources: readonly object[]
  readonly actionTransforms: readonly ActionTransformSnapshot[]
  readonly codeTemplates: readonly CodeTemplate[]
  readonly uiComponents: readonly object[]
  /** Left out when it is empty. */
  readonly display?: LocalizedDisplayDto
}

/**
 * The keys that restorePackage accepts; the values are not read. The satisfies clause makes the
 * compiler refuse a missing key as well as an extra one, so a field added to the type must be
 * added here too. That includes the optional display, which would otherwise be refused as unknown
 * whenever it is present.
 */
const FIELDS = {
  id: true,
  name: true,
  version: true,
  source: true,
  dependencies: true,
  domainTypes: true,
  authoredInstances: true,
  overlayInstances: true,
  masterDataResources: true,
  userDataResources: true,
  actionTransforms: true,
  codeTemplates: true,
  uiComponents: true,
  display: true,
} satisfies Record<keyof PackageSnapshotDto, true>

/**
 * Held weakly, so an entry does not keep its package alive. Remembering by object works because
 * the fields of a package are readonly and withFields gives another object for a change; a package
 * changed in place would keep its old snapshot.
 */
const snapshots = new WeakMap<Package, PackageSnapshotDto>()

/** The same object for the same package. */
export const packageToSnapshotDto = (pkg: Package): PackageSnapshotDto =>
  cachedCompute(snapshots, pkg, () => ({
    id: pkg.id,
    name: pkg.name,
    version: pkg.version,
    source: pkg.source,
    dependencies: pkg.dependencies.toArray().map(PackageDependency.toSnapshotDto),
    domainTypes: pkg.domainTypes.toArray().map(DomainType.toSnapshotDto),
    authoredInstances: pkg.authoredInstances.toArray().map(AuthoredDomainInstance.toSnapshotDto),
    overlayInstances: pkg.overlayInstances.toArray().map(OverlayDomainInstance.toSnapshotDto),
    masterDataResources: pkg.masterDataResources.toArray().map(MasterDataResource.toSnapshotDto),
    userDataResources: pkg.userDataResources.toArray().map(UserDataResource.toSnapshotDto),
    actionTransforms: pkg.actionTransforms.toArray().map(ActionTransform.toSnapshotDto),
    codeTemplates: pkg.codeTemplates.toArray(),
    uiComponents: pkg.uiComponents.toSnapshotDto(),
    ...(pkg.display.isEmpty ? {} : { display: pkg.display.toSnapshotDto() }),
  }))

/** Tells beside the package which parts of its resources it lacks because they could not be restored. */
export function restorePackage(json: unknown): SalvagingResult<Package> {
  // Has to come before the fields are read: input that is not a closed object is refused here, and
  // an unknown key such as "author" is reported at its own path.
  const refusal = RestoreError.unlessClosedObject(json, 'package', Object.keys(FIELDS))
  if (refusal) return refusal
  const fields = RestoreError.fieldsOf(json)
  // Filled as a side effect while the resource fields below are restored, so it is complete only
  // after Result.combine has returned.
  const rejections: RestoreRejection[] = []
  // The strict way to read a list: an element that fails refuses the list and with it the package.
  // The name serves both as the key to read and as the first step of the path.
  const listAt = <Item, Items>(
    name: keyof PackageFields,
    restore: (element: unknown) => Result<Item, RestoreError>,
    collect: (items: readonly Item[]) => Result<Items, DuplicateError>,
  ) => collectionAt(name, RestoreError.traverseArray([name], fields[name], restore), collect)
  // The lenient way: an element may succeed and still report parts that it lost. These go into the
  // shared array with their full path, such as masterDataResources, 0, actionProgram,
  // requestBindings, 1.
  const salvagedAt = <Item, Items>(
    name: keyof PackageFields,
    restore: (element: unknown) => SalvagingResult<Item>,
    collect: (items: readonly Item[]) => Result<Items, DuplicateError>,
  ) => collectionAt(name, RestoreRejection.traverseAt([name], fields[name], restore, rejections), collect)
  // Made once for each call, so that the authored and the overlay rows of one package go through
  // the same restorer.
  const rows = createRowRestore()
  const restored = Result.combine({
    id: () => RestoreError.parseAt(['id'], fields.id, PackageId),
    name: () => RestoreError.parseAt(['name'], fields.name, PackageName),
    // parseAt takes something with a create method, so the plain function is wrapped in an object.
    version: () => RestoreError.parseAt(['version'], fields.version, { create: normalizeVersion }),
    // An empty display is left out of the snapshot, so create has to cope with undefined here.
    display: () => RestoreError.rejected(['display'], fields.display, LocalizedDisplay.create(fields.display)),
    source: () => RestoreError.at(['source'], PackageSource.restore(fields.source)),
    dependencies: () => listAt('dependencies', PackageDependency.restore, PackageDependencyCollection.from),
    domainTypes: () => listAt('domainTypes', restoreDomainType, DomainTypeCollection.from),
    authoredInstances: () => listAt('authoredInstances', rows.authored, AuthoredInstanceCollection.from),
    overlayInstances: () => listAt('overlayInstances', rows.overlay, OverlayInstanceCollection.from),
    masterDataResources: () =>
      salvagedAt('masterDataResources', MasterDataResource.restore, MasterDataResourceCollection.from),
    userDataResources: () => salvagedAt('userDataResources', UserDataResource.restore, UserDataResourceCollection.from),
    actionTransforms: () => listAt('actionTransforms', restoreActionTransform, ActionTransformCollection.from),
    codeTemplates: () => listAt('codeTemplates', CodeTemplate.restore, CodeTemplateCollection.from),
    // The collection restores its own members, so there is no element function to pass; this line
    // adds the name of the field to the path of an error.
    uiComponents: () => RestoreError.at(['uiComponents'], UiComponentCollection.restore(fields.uiComponents)),
  })
  // A failure is returned as it is, without the rejections gathered so far. A success carries the
  // array even when it is empty, which tells the caller that nothing was lost.
  return restored.kind === 'failure' ? restored : { ...Result.success(Package.of(restored.value)), rejections }
}

/**
 * Puts restored items into their collection. A failed element already has its path and passes
 * through flatMap unchanged. A failure of collect concerns the list and not one element, so it is
 * placed at the name alone: two rows with one key give the path "authoredInstances" without an
 * index.
 */
const collectionAt = <Item, Items>(
  name: string,
  items: Result<readonly Item[], RestoreError>,
  collect: (items: readonly Item[]) => Result<Items, DuplicateError>,
): Result<Items, RestoreError> => Result.flatMap(items, (restored) => RestoreError.at([name], collect(restored)))
