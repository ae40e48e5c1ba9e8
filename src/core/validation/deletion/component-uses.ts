import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import { uiComponentPropertyReads, uiComponentReferencedTypeIds } from '#core/model/ui-components/property-reads.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'

/** The UI components of a package that show rows of the type or read one of them, by whichever declaration. */
export const componentsWithType = (user: ProjectPackage, type: PackageTypeKey): readonly ProblemSubject[] =>
  componentsThat(user, type, (definition, isMeant) => uiComponentReferencedTypeIds(definition).some(isMeant))

/** Those that read the property, or something inside it. */
export const componentsWithProperty = (
  user: ProjectPackage,
  type: PackageTypeKey,
  propertyId: PropertyId,
): readonly ProblemSubject[] =>
  componentsThat(user, type, (definition, isMeant) =>
    uiComponentPropertyReads(definition).some((read) => read.propertyId === propertyId && isMeant(read.typeId)),
  )

function componentsThat(
  { pkg, project }: ProjectPackage,
  type: PackageTypeKey,
  uses: (definition: UiComponentDefinition, isMeant: (typeId: DomainTypeId) => boolean) => boolean,
): readonly ProblemSubject[] {
  if (pkg.uiComponents.size === 0) return []
  const declarations = project.typeIndex.declarationsOfCanonicalType(project.typeIndex.rowTypeOf(type))
  const typeIds = new Set(
    declarations.flatMap((declaration) => (declaration.pkg.id === pkg.id ? [declaration.domainType.id] : [])),
  )
  return pkg.uiComponents
    .toArray()
    .filter((definition) => uses(definition, (typeId) => typeIds.has(typeId)))
    .map(({ id: definitionId }) => ({ kind: 'uiComponent', packageId: pkg.id, definitionId }))
}
