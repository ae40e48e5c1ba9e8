import type { Catalog } from '#core/catalog/catalog.ts'
import type { PropertyWrite, PropertyWriter, UserDataWriter } from '#core/model/bindings/checks/property-writes.ts'
import { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { Project } from '#core/model/project/project.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import {
  type BindingWriter,
  ResourceBindingWrite,
  type ResourceBindingWriteChecks,
} from '#core/rows/binding-access/access-records.ts'
import { resolveUnadoptedArrayMemberships } from '#core/rows/binding-access/array-membership-adoption.ts'
import { iterateResourceBindingAccess } from '#core/rows/binding-access/resource-access.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'

/** Whether a property is written can only be told with the catalog. */
export type WriterScope = PackageReadScope & { readonly catalog: Catalog }

/** Who writes which property of the project while a resource is edited, stored or not. */
export function predictedProjectWrites({
  scope,
  resource,
}: {
  /** Of the package that is edited. */
  readonly scope: WriterScope
  readonly resource: UserDataResource
}): readonly PropertyWrite[] {
  return Array.from(scope.project).flatMap((stored) => {
    const isEdited = stored.id === scope.pkg.id
    const pkg = isEdited ? scope.pkg : stored
    const ofPackage = { ...PackageReadScope.withPackage(scope, pkg), catalog: scope.catalog }
    const userData = isEdited ? pkg.userDataResources.withUpserted(resource, resource.id) : pkg.userDataResources
    return [
      ...userData.toArray().flatMap((each) => writersOf(each, userData, ofPackage)),
      ...pkg.masterDataResources.toArray().flatMap((each) => masterWritersOf(each, ofPackage)),
    ]
  })
}

/** What player data writes back into rows. `among` stands for the user data of the package. */
export function writersOf(
  resource: UserDataResource,
  among: UserDataResourceCollection,
  scope: WriterScope,
): readonly PropertyWrite[] {
  const ofResource = { resourceKind: 'userData', packageId: scope.pkg.id, resourceId: resource.id } as const
  return writesOf(resource, scope, among).flatMap((write) => {
    const binding = writerBindingOf(write)
    const written = binding && ResourceBindingWrite.writtenTargetKey(write, scope.bound)
    if (binding === undefined || written === undefined) return []
    const { targetKey, propertyName } = written
    return [{ targetKey, origin: { ...ofResource, propertyName, ...binding } }]
  })
}

/** What the game client reads of master data back into rows. */
export function masterWritersOf(resource: MasterDataResource, scope: WriterScope): readonly PropertyWrite[] {
  const ofResource = { resourceKind: 'masterData', packageId: scope.pkg.id, resourceId: resource.id } as const
  return writesOf(resource, scope).flatMap((write) => {
    const { writer } = write
    if (writer.kind !== 'fieldAssignment') return []
    const written = ResourceBindingWrite.writtenTargetKey(write, scope.bound)
    if (written === undefined) return []
    const { parameterName } = writer.binding
    return [{ targetKey: written.targetKey, origin: { ...ofResource, parameterName } }]
  })
}

function writesOf(
  resource: UserDataResource | MasterDataResource,
  { bound, catalog }: WriterScope,
  userDataResources?: UserDataResourceCollection,
): readonly ResourceBindingWrite[] {
  const checks = isUserDataResource(resource) ? membershipChecks(resource, { bound, catalog }) : NO_MEMBERSHIPS
  return Array.from(iterateResourceBindingAccess({ bound, catalog, resource, checks, userDataResources })).filter(
    (access) => access.kind === 'write',
  )
}

const NO_MEMBERSHIPS: ResourceBindingWriteChecks = { arrayMembership: () => 'refused' }

function membershipChecks(
  resource: UserDataResource,
  { bound, catalog }: Pick<WriterScope, 'bound' | 'catalog'>,
): ResourceBindingWriteChecks {
  const unadopted = new Set(
    resolveUnadoptedArrayMemberships(resource, bound, catalog).flatMap(({ mappings }) => mappings),
  )
  return { arrayMembership: (binding) => (unadopted.has(binding) ? 'refused' : 'written') }
}

type BindingOf<Writer> = Writer extends UserDataWriter
  ? Omit<Writer, 'resourceKind' | 'packageId' | 'resourceId' | 'propertyName'>
  : never

/** Which binding writes a property; nothing for one that fills elements of a list. */
export function writerBindingOf({
  writer,
  location,
}: Pick<ResourceBindingWrite, 'writer' | 'location'>): BindingOf<UserDataWriter> | undefined {
  return location.kind === 'listElement' ? undefined : bindingOf(writer)
}

function bindingOf(writer: BindingWriter): BindingOf<UserDataWriter> | undefined {
  switch (writer.kind) {
    case 'existence':
      return { kind: 'existence' }
    case 'zuqRef':
      return {
        kind: 'zuqRef',
        parameterName: writer.binding.parameterName,
        keyName: writer.mapping.extractedKeyName,
      }
    case 'projection':
    case 'decoder':
      return { kind: writer.binding.kind, parameterName: writer.binding.parameterName }
    case 'fieldAssignment': {
      const { kind, parameterName } = writer.binding
      return kind === 'domainProperty' || kind === 'domainProperties' ? { kind, parameterName } : undefined
    }
    default:
      return assertNever(writer)
  }
}

/** The one order of planned writes: by package; in it player data, master data, then assets of types. */
export function orderPropertyWritesByProject<Write extends Pick<PropertyWrite, 'origin'>>(
  writes: readonly Write[],
  project: Project,
): readonly Write[] {
  const origins = Array.from(project).flatMap(({ id, userDataResources, masterDataResources, domainTypes }) => [
    ...Array.from(userDataResources, (resource) => originKey(id, 'userData', resource.id)),
    ...Array.from(masterDataResources, (resource) => originKey(id, 'masterData', resource.id)),
    ...Array.from(domainTypes, (type) => originKey(id, 'assetDelivery', type.id)),
  ])
  const ranks = new Map(origins.map((key, rank) => [key, rank]))
  return writes
    .map((write) => ({ write, rank: rankOf(write.origin, ranks) }))
    .sort((a, b) => a.rank - b.rank)
    .map(({ write }) => write)
}

const originKey = (...origin: [packageId: string, resourceKind: PropertyWriter['resourceKind'], id: string]): string =>
  JSON.stringify(origin)

function rankOf(origin: PropertyWriter, ranks: ReadonlyMap<string, number>): number {
  const { packageId, resourceKind } = origin
  const id = resourceKind === 'assetDelivery' ? origin.domainTypeId : origin.resourceId
  return (
    ranks.get(originKey(packageId, resourceKind, id)) ??
    invariantViolation(
      `planned write from '${packageId}' ${resourceKind} '${id}' is not in the project it was planned from`,
    )
  )
}
