import type { DomainTypeProperty, EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import {
  buildRefTargetOwnerResolver,
  type ProjectTypeIndex,
  type RefTargetOwner,
} from '#core/model/project/types/type-index.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'

/** Whether it is certain which package's type a reference means. */
type HostRefTarget =
  | { readonly kind: 'resolved' }
  | { readonly kind: 'definerAmbiguous'; readonly definerPackageIds: readonly PackageId[] }

/** The properties of a host that refer to one type, in their order. */
type HostRef = {
  readonly refPropertyNames: readonly [PropertyName, ...PropertyName[]]
  readonly target: HostRefTarget
}

/** By the text key of the type where it is introduced. */
type HostRefs = ReadonlyMap<string, HostRef>

/** What the rows of a host can be asked for, by the names that the host gives. */
export type HostNames = {
  readonly hostPropertyName: (propertyId: PropertyId) => PropertyName | undefined
  /** The references to a type that the package declares under that id. */
  readonly hostRefTo: (packageId: PackageId, typeId: DomainTypeId) => HostRef | undefined
}

/** Lists of references are left out, since no key can be read through them. */
export function collectHostRefs(
  properties: Iterable<DomainTypeProperty>,
  ownerOf: (property: DomainTypeProperty, targetTypeId: DomainTypeId) => RefTargetOwner,
): HostRefs {
  const refs = new Map<string, HostRef>()
  for (const property of properties) {
    const { name, type } = property
    if (type.kind !== 'ref' || type.targetTypeId === undefined) continue
    const definerPackageIds = definersOf(ownerOf(property, type.targetTypeId))
    const target: HostRefTarget =
      definerPackageIds.length === 1 ? { kind: 'resolved' } : { kind: 'definerAmbiguous', definerPackageIds }
    for (const packageId of definerPackageIds) {
      const key = PackageTypeKey.toKeyString({ packageId, domainTypeId: type.targetTypeId })
      const known = refs.get(key)
      // The target no longer matters with a second property: no key can be read through either.
      refs.set(
        key,
        known
          ? { ...known, refPropertyNames: [...known.refPropertyNames, name] }
          : { refPropertyNames: [name], target },
      )
    }
  }
  return refs
}

function definersOf(owner: RefTargetOwner): readonly PackageId[] {
  switch (owner.kind) {
    case 'resolved':
      return [owner.ownerPackageId]
    case 'ambiguous':
      return owner.ownerPackageIds
    case 'notFound':
      return []
    default:
      return assertNever(owner)
  }
}

type NamedHost = {
  readonly properties: EffectiveProperties
  readonly declaringPackageOf: (propertyId: PropertyId) => PackageId
  readonly typeIndex: ProjectTypeIndex<PackageStructure>
}

/** For a domain type or for the elements of an inline list. */
export function createHostNames({ properties, declaringPackageOf, typeIndex }: NamedHost): HostNames {
  const ownerOf = buildRefTargetOwnerResolver(typeIndex)
  let refs: HostRefs | undefined
  const refsOfHost = () => {
    refs ??= collectHostRefs(properties.ordered, ({ id }, typeId) => ownerOf(declaringPackageOf(id), typeId))
    return refs
  }
  return {
    hostPropertyName: (propertyId) => properties.byId.get(propertyId)?.name,
    hostRefTo(packageId, typeId) {
      // A resource may be mounted on an overlay, while references name the type that it lies over.
      const resolution = typeIndex.resolve({ packageId, domainTypeId: typeId })
      return resolution.kind === 'resolved' ? refsOfHost().get(PackageTypeKey.toKeyString(resolution.root)) : undefined
    },
  }
}
