/*
 * Tells which properties of rows a resource writes to, as pairs of a target key and the origin of
 * the write. User data and master data go through the same walk over binding accesses, from which
 * only the writes are kept. They part in what they accept afterwards: user data may write through
 * several kinds of binding, master data through field assignments alone. Writes whose target
 * cannot be told are dropped without an error.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { PropertyWrite, UserDataWriter } from '#core/model/bindings/checks/property-writes.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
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
import { assertNever } from '#core/values/invariant.ts'

/** Whether a property is written can only be told with the catalog. */
type WriterScope = PackageReadScope & { readonly catalog: Catalog }

/** What player data writes back into rows. `among` stands for the user data of the package. */
export function writersOf(
  resource: UserDataResource,
  among: UserDataResourceCollection,
  scope: WriterScope,
): readonly PropertyWrite[] {
  const ofResource = { resourceKind: 'userData', packageId: scope.pkg.id, resourceId: resource.id } as const
  return writesOf(resource, scope, among).flatMap((write) => {
    // A write falls out for one of two reasons: its binding does not count as a writer, or its
    // target has no key. The key is not even looked up in the first case.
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
    // Unlike for user data, the kind of the assigned binding is not looked at here; the target key
    // alone decides whether the write counts.
    if (writer.kind !== 'fieldAssignment') return []
    const written = ResourceBindingWrite.writtenTargetKey(write, scope.bound)
    if (written === undefined) return []
    const { parameterName } = writer.binding
    // The origin names the parameter but not the property, which user data does include.
    return [{ targetKey: written.targetKey, origin: { ...ofResource, parameterName } }]
  })
}

function writesOf(
  resource: UserDataResource | MasterDataResource,
  { bound, catalog }: WriterScope,
  userDataResources?: UserDataResourceCollection,
): readonly ResourceBindingWrite[] {
  // Only user data can add to lists, so only there are the memberships worked out; master data
  // gets checks that refuse each of them.
  const checks = isUserDataResource(resource) ? membershipChecks(resource, { bound, catalog }) : NO_MEMBERSHIPS
  return Array.from(iterateResourceBindingAccess({ bound, catalog, resource, checks, userDataResources })).filter(
    (access) => access.kind === 'write',
  )
}

/**
 * Shared by all master data, as the answer depends on no resource.
 */
const NO_MEMBERSHIPS: ResourceBindingWriteChecks = { arrayMembership: () => 'refused' }

function membershipChecks(
  resource: UserDataResource,
  { bound, catalog }: Pick<WriterScope, 'bound' | 'catalog'>,
): ResourceBindingWriteChecks {
  // Worked out once, before the walk begins. The set compares by identity, so the walk has to pass
  // the very binding objects that `mappings` holds; a copy would not be found and would count as
  // written.
  const unadopted = new Set(
    resolveUnadoptedArrayMemberships(resource, bound, catalog).flatMap(({ mappings }) => mappings),
  )
  return { arrayMembership: (binding) => (unadopted.has(binding) ? 'refused' : 'written') }
}

/**
 * The condition makes `Omit` apply to each member of the union on its own. Applied to the union
 * directly, it would keep only the fields that all members share and lose such ones as `keyName`.
 */
type BindingOf<Writer> = Writer extends UserDataWriter
  ? Omit<Writer, 'resourceKind' | 'packageId' | 'resourceId' | 'propertyName'>
  : never

/** Which binding writes a property; nothing for one that fills elements of a list. */
function writerBindingOf({
  writer,
  location,
}: Pick<ResourceBindingWrite, 'writer' | 'location'>): BindingOf<UserDataWriter> | undefined {
  // An element of a list is not the property itself, so the write is not credited to one.
  return location.kind === 'listElement' ? undefined : bindingOf(writer)
}

function bindingOf(writer: BindingWriter): BindingOf<UserDataWriter> | undefined {
  switch (writer.kind) {
    case 'existence':
      return { kind: 'existence' }
    case 'zuqRef':
      // The key name comes from the mapping, the parameter from the binding; one binding can thus
      // appear with different keys.
      return {
        kind: 'zuqRef',
        parameterName: writer.binding.parameterName,
        keyName: writer.mapping.extractedKeyName,
      }
    // Both take their kind from the binding, not from the writer.
    case 'projection':
    case 'decoder':
      return { kind: writer.binding.kind, parameterName: writer.binding.parameterName }
    case 'fieldAssignment': {
      const { kind, parameterName } = writer.binding
      // Only assignments that refer to properties of rows count; those of another kind give
      // undefined, and the caller drops the write.
      return kind === 'domainProperty' || kind === 'domainProperties' ? { kind, parameterName } : undefined
    }
    // A new kind of writer fails to compile here until it has a case of its own.
    default:
      return assertNever(writer)
  }
}
