/*
 * Restores the records of a built package into model objects and gathers them, with the catalog
 * and the ids of the dependencies, into the one view that the checks read. Types are restored
 * once, and each result goes either into the map of types or into the list of unreadable ones.
 * Resources that fail are left out without an error. A helper words a fault at a field of a
 * resource as an error with a path.
 */
import type { BuildError } from '#cli/dsl/records/build-error.ts'
import type { BuiltPackage } from '#cli/dsl/records/built-package.ts'
import { tellDefinition } from '#cli/dsl/records/definition-places.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import { restoreDomainType } from '#core/model/domain-types/restore-domain-type.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import {
  type DomainTypeId,
  type MasterDataResourceId,
  PackageId,
  type UserDataResourceId,
} from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { DomainTypeTargets } from '#host/packages/package-files/target-references.ts'
import { unreadableTypeError } from './unreadable-types.ts'

/** A built package as the model reads it. What cannot be restored is missing. */
export type BuiltPackageView = {
  readonly built: BuiltPackage
  readonly catalog: Catalog
  readonly packageId: PackageId
  /**
   * The keys of the package's dependencies, and empty when the package names none.
   */
  readonly dependencyIds: ReadonlySet<string>
  readonly types: ReadonlyMap<DomainTypeId, DomainType>
  readonly masterData: ReadonlyMap<MasterDataResourceId, MasterDataResource>
  readonly userData: ReadonlyMap<UserDataResourceId, UserDataResource>
  /** Of types that are declared and cannot be restored. */
  readonly unreadableTypes: readonly BuildError[]
}

export function packageView(built: BuiltPackage, catalog: Catalog): BuiltPackageView {
  const packageId = PackageId.trusted(built.package.id)
  // Keeps each record beside its result, since a failure is told with the name in the record and
  // with the record itself. The second step of restoring runs only on what the first one could
  // read.
  const types = built.domainTypes.map((record) => ({
    record,
    restored: Result.flatMap(DomainTypeTargets.fromFile(record, packageId), restoreDomainType),
  }))
  // In both resource maps the parent is set after the spread of the dto, so it wins over a parent
  // in the dto itself.
  return {
    built,
    catalog,
    packageId,
    dependencyIds: new Set(Object.keys(built.package.dependencies ?? {})),
    types: byId(types, ({ restored }) => restored),
    unreadableTypes: types.flatMap(({ record, restored }) =>
      restored.kind === 'failure' ? [tellDefinition(unreadableTypeError(record, restored.error), record)] : [],
    ),
    masterData: byId(built.masterDataResources, ({ dto, parent }) => MasterDataResource.restore({ ...dto, parent })),
    userData: byId(built.userDataResources, ({ dto, parent }) => UserDataResource.restore({ ...dto, parent })),
  }
}

/**
 * Failed items drop out. When two items restore to the same id, the later one replaces the
 * earlier, so the map can be smaller than the list.
 */
const byId = <Item, Thing extends { readonly id: string }>(
  items: readonly Item[],
  restore: (item: Item) => Result<Thing, unknown>,
): ReadonlyMap<Thing['id'], Thing> =>
  new Map(
    items.flatMap((item) => {
      const restored = restore(item)
      return restored.kind === 'success' ? [[restored.value.id, restored.value] as const] : []
    }),
  )

/** Tells a fault at a field of a resource. */
export const resourceFinding = (
  { built }: BuiltPackageView,
  kind: 'masterDataResource' | 'userDataResource',
  resourceId: string,
  field: string,
  message: string,
): BuildError => ({
  kind: 'schemaValidation',
  path: `package[${built.package.name}].${kind}[${resourceId}].${field}`,
  message,
})
