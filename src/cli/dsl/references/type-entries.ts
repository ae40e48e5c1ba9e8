import type { ListTarget, LocalTypeDefinition, Target, TypeDefinition } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext, TypeEntry } from '#cli/dsl/records/build-context.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { DependencyTypeFacts } from './dependency-type.ts'
import { NO_PROPERTIES, type PropertySlots, slotsOfEntry } from './property-slots.ts'

export const canonicalKeyOf = ({ packageId, domainTypeId }: TypeEntry['canonicalType']): string =>
  PackageTypeKey.toKeyString({
    packageId: PackageId.trusted(packageId),
    domainTypeId: DomainTypeId.trusted(domainTypeId),
  })

/** A type of another package has an entry when this package extends it. */
export const entryOfType = (context: BuildContext, type: TypeDefinition): TypeEntry | undefined =>
  type.kind === 'dependencyDomainType'
    ? context.domainTypeByCanonicalKey.get(canonicalKeyOf(type.source.canonicalType))
    : context.domainTypeByDef.get(type)

/** What another package publishes of the type. */
export const publishedFactsOfType = (type: Exclude<TypeDefinition, LocalTypeDefinition>): DependencyTypeFacts =>
  type.kind === 'overlayDomainType' ? type.source : type

/** The type at the root of all overlays, to which rows and references belong. */
export function canonicalTypeOf(context: BuildContext, type: TypeDefinition): TypeEntry['canonicalType'] {
  if (type.kind !== 'localDomainType') return publishedFactsOfType(type).source.canonicalType
  const domainTypeId = context.domainTypeByDef.get(type)?.id ?? type.name
  return { packageId: context.packageId, domainTypeId }
}

export const isListTarget = (target: Target): target is ListTarget => 'host' in target

/** What the names of properties mean on a type; a type that was not registered has none. */
export function slotsOfType(context: BuildContext, type: TypeDefinition): PropertySlots {
  const entry = entryOfType(context, type)
  if (entry !== undefined) return slotsOfEntry(entry)
  const published = type.kind === 'dependencyDomainType' ? new Map(Object.entries(type.publishedProperties)) : undefined
  return { typeName: type.name, declared: NO_PROPERTIES, published: published ?? NO_PROPERTIES }
}
