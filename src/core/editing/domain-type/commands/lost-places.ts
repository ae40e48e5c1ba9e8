import type { PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { declarationsOfChangedTypes } from './follow-property-names.ts'

/** An own property that took the place of an inherited one by its name, until that one got another name. */
export type LostPlace = {
  readonly package: PackageRef
  readonly typeId: DomainTypeId
  readonly propertyId: PropertyId
  readonly property: PropertyName
  readonly inheritedId: PropertyId
  /** What the inherited one is called now. */
  readonly name: PropertyName
}

/** From such a change on both exist, and whatever reads them by name reads another one than before. */
export const lostPlacesBetween = (before: Project, after: Project): readonly LostPlace[] =>
  declarationsOfChangedTypes({ before, after }).flatMap(({ pkg, domainType, resolution: { resolved } }) =>
    resolved.properties.held().flatMap(({ state, property: { id: inheritedId, name: formerName } }) => {
      const own = state === 'replaced' ? domainType.declared.find(({ name }) => name === formerName) : undefined
      if (own === undefined) return []
      const place = { package: pkg.toRef(), typeId: domainType.id, propertyId: own.id, property: own.name, inheritedId }
      const name = nameBeside(place, after)
      return name === undefined ? [] : [{ ...place, name }]
    }),
  )

/** What the inherited property is called now; nothing when the own one has its place, or has got another name itself. */
export function nameBeside(
  { package: { packageId }, typeId, propertyId, property, inheritedId }: Omit<LostPlace, 'name'>,
  project: Project,
): PropertyName | undefined {
  const pkg = project.getPackage(packageId)
  const properties = pkg && project.typeIndex.resolvedTypeInPackage(pkg, typeId)?.resolved.properties
  const isSame = pkg?.domainTypes.get(typeId)?.declared.get(propertyId)?.name === property
  const inherited = properties?.getResolvedById(inheritedId)
  return isSame && inherited?.state === 'effective' && inherited.property.name !== property
    ? inherited.property.name
    : undefined
}
