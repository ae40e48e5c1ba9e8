import type { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import { UiComponentTarget } from '#core/model/ui-components/component-target.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { Project } from './project.ts'
import { type TypeResolution, typeResolutionLineage } from './types/type-resolutions.ts'

export type PackageComponent = { readonly packageId: PackageId; readonly definition: UiComponentDefinition }

/**
 * The UI components of a type, or of a list inside it, in all packages whose declarations it is made of. That of the
 * type's own package comes last: where two name one class, the later one counts.
 */
export function componentsOfTarget(
  project: Project,
  resolution: TypeResolution,
  propertyPath: readonly PropertyId[],
): readonly PackageComponent[] {
  const declarations = [resolution, ...typeResolutionLineage(resolution)].map(({ declaration }) => declaration)
  return declarations.reverse().flatMap(({ packageId, domainTypeId }) => {
    const key = UiComponentTarget.key({ hostTypeId: domainTypeId, propertyPath })
    const components = project.getPackage(packageId)?.uiComponents.toArray() ?? []
    return components
      .filter(({ target }) => UiComponentTarget.key(target) === key)
      .map((definition) => ({ packageId, definition }))
  })
}
