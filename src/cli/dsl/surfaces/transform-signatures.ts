import type { SurfaceParameters } from '#cli/dsl/references/surface-document.ts'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { diagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { sortedMap } from './surface-maps.ts'

/** A package whose names are used. */
export type NamingPackage = { readonly project: Project; readonly pkg: Package }

/** A type as people read it, by the names that the package knows. */
export const typeTextIn =
  ({ project, pkg }: NamingPackage) =>
  (type: PropertyType): string =>
    PropertyType.format(type, (id) => {
      const label = diagnosticTypeLabel(pkg, id, project)
      return label.kind === 'resolved' ? label.name : id
    })

/** What a transform takes, as its own package names the types. */
export const transformParametersOf = (owner: NamingPackage, { parameters }: ActionTransform): SurfaceParameters => {
  const typeText = typeTextIn(owner)
  return sortedMap(parameters.toArray().map(({ name, type, required }) => [name, { type: typeText(type), required }]))
}
