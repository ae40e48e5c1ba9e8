/*
 * Finds the resources whose fixed keys can fill a reference field of another resource, and sets or
 * removes the link by which the field names one of them. An entry from nameableResources goes into
 * withNamedResource, which clears the field's own value and then stores a mount with one mapping
 * for each known key. withoutNamedResource takes only the mount away. The resource passed in is
 * not changed: edits return a copy with new links or bindings.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ZuqRefSchemaType } from '#core/catalog/schema/schema-type.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { ZuqMountLink } from '#core/model/resources/master-data/zuq-mount-link.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { collectMountCandidateExternalResources } from '#core/rows/binding-analysis/choices/mount-candidates.ts'
import { isZuqMountCompatible } from '#core/rows/binding-analysis/zuq-keys/zuq-field-mounts.ts'
import {
  createPackageMountedZuqKeyResolver,
  readMountedZuqKeyValue,
} from '#core/rows/binding-analysis/zuq-keys/zuq-key-values.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { putBindingsAt } from './put-binding.ts'

/** A resource that a field can name, with the keys of the name that are the same for all its rows. */
export type NameableResource = {
  /**
   * The package in which the resource was found, which may be a dependency of the one that holds
   * the field.
   */
  readonly packageId: PackageId
  readonly resource: MasterDataResource
  /**
   * Key name to fixed value, in the order of the field's own keys. nameableResources leaves out a
   * resource for which this would be empty.
   */
  readonly keys: ReadonlyMap<string, string>
}

type NamingField = {
  readonly type: ZuqRefSchemaType
  /** Whose field it is. */
  readonly resourceId: MasterDataResourceId
  readonly bound: ProjectPackage
  readonly catalog: Catalog
}

/**
 * What the field is about stands first, then what gives only some of the keys, such as a namespace. Those of the
 * package stand before those of its dependencies.
 */
export function nameableResources({ type, resourceId, bound, catalog }: NamingField): readonly NameableResource[] {
  const { pkg, project } = bound
  const keysOf = createPackageMountedZuqKeyResolver({ bound, catalog })
  const others = collectMountCandidateExternalResources({ pkg, project }).externalResources
  // The package's own ids come first, and the stable sort at the end keeps that order within each
  // group.
  const ids = [
    ...pkg.masterDataResources.toArray().map(({ id }) => id),
    ...others.flatMap((ref) => (ref.resourceKind === 'masterData' ? [ref.resourceId] : [])),
  ]
  const wanted = { service: type.service, modelName: type.model }
  const nameable = ids.flatMap((id) => {
    // A resource is not offered to its own field.
    const found = id === resourceId ? undefined : keysOf(id)
    // Without resolved keys there is nothing to compare or to show, so the resource drops out.
    if (found?.keyValues.kind !== 'resolved') return []
    const { model, values } = found.keyValues
    if (!isZuqMountCompatible(catalog, model, wanted)) return []
    const known: ReadonlyMap<string, Parameters<typeof readMountedZuqKeyValue>[0]> = values
    // Goes through the keys that the field needs, not those that the resource has. A key without a
    // readable value is skipped, so a namespace may give one key out of two. A type without
    // zuqFormat needs no keys and is offered nothing.
    const keys = (type.zuqFormat?.userKeys ?? []).flatMap(({ name }) => {
      const value = readMountedZuqKeyValue(known.get(name))
      return value === undefined ? [] : [[name, value] as const]
    })
    return keys.length === 0
      ? []
      : [{ packageId: found.resourcePackage.id, resource: found.resource, keys: new Map(keys) }]
  })
  const isMeant = ({ resource }: NameableResource) => Number(KvxResourceLocation.equals(resource.location, wanted))
  // The flags are 1 for the model that the field is about and 0 for others, so b - a puts 1 first.
  // With Plan (0) before Festival (1), the difference is 1 and Festival moves ahead.
  return nameable.toSorted((a, b) => isMeant(b) - isMeant(a))
}

/** The field names this resource: its fixed keys come from there, and the others are still to be given. */
export function withNamedResource(
  resource: MasterDataResource,
  fieldName: KvxPropertyName,
  { resource: named, keys }: NameableResource,
): MasterDataResource {
  // Both sides have the same name because the values were looked up in the named resource under
  // the field's own key names. A key missing from the map gets no mapping.
  const keyMappings = Array.from(keys.keys(), (name) => ({ zuqKeyName: name, sourceKeyName: name }))
  // The value is removed before the link is added, so that the field isn't filled by its old
  // binding and by the mount at once.
  return withMount(withoutValue(resource, fieldName), fieldName, { mountedResourceId: named.id, keyMappings })
}

/** The field names no resource of the project any more; whatever its keys hold stays. */
export const withoutNamedResource = (resource: MasterDataResource, fieldName: KvxPropertyName): MasterDataResource =>
  withMount(resource, fieldName, undefined)

function withMount(
  resource: MasterDataResource,
  fieldName: KvxPropertyName,
  mount: (Pick<ZuqMountLink, 'keyMappings'> & { readonly mountedResourceId: MasterDataResourceId }) | undefined,
): MasterDataResource {
  const { resourceLinks } = resource
  // The field's earlier mount is dropped in either case, so naming another resource replaces the
  // link instead of adding a second one.
  const others = resourceLinks.zuqMounts.filter(({ parameterName }) => parameterName !== fieldName)
  const zuqMounts = mount === undefined ? others : [...others, { parameterName: fieldName, ...mount }]
  return { ...resource, resourceLinks: { ...resourceLinks, zuqMounts } }
}

function withoutValue(resource: MasterDataResource, fieldName: KvxPropertyName): MasterDataResource {
  // With an empty list to put, the bindings at the field and inside it go and nothing takes their
  // place.
  const cleared = putBindingsAt(resource.declaredBindings.toArray(), BindingParameterPath.trusted(fieldName), [])
  const bindings = Result.valueOrUndefined(cleared)
  // If the bindings can't be opened up, the resource keeps them as they are, and the caller gets
  // no error.
  return bindings === undefined ? resource : { ...resource, declaredBindings: ValueBindingCollection.of(bindings) }
}
