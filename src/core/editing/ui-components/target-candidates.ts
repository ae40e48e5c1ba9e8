/*
 * Lists the places in a package that a UI component can be bound to, and narrows them to those
 * still free. A target is a host type plus a path of property ids, where the empty path means the
 * type itself. Targets are compared by UiComponentTarget.key, since the objects are built anew on
 * each call.
 */
import {
  type DomainTypeProperty,
  elementSchemaOf,
  InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { UiComponentTarget } from '#core/model/ui-components/component-target.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'

/** The types of a package, each before the lists inside it. */
export const listUiComponentTargets = ({ pkg, project }: ProjectPackage): readonly UiComponentTarget[] =>
  pkg.domainTypes.toArray().flatMap(({ id: hostTypeId }) => {
    const properties = project.typeIndex.resolvedTypeInPackage(pkg, hostTypeId)?.resolved.effectiveProperties.ordered
    // A type that cannot be resolved still yields its own target, just without lists.
    return [[], ...listPathsIn(properties ?? [])].map((propertyPath) => ({ hostTypeId, propertyPath }))
  })

const listPathsIn = (properties: readonly DomainTypeProperty[]): readonly (readonly PropertyId[])[] =>
  properties.flatMap(({ id, type }) => {
    const schema = elementSchemaOf(type)
    if (schema === undefined) return []
    // Parent before child: a list a whose elements hold a list b gives [a] and then [a, b].
    return [[id], ...listPathsIn(InlineElementSchema.effectiveProperties(schema).ordered).map((path) => [id, ...path])]
  })

/** One component is enough for each target; one that is there may stay with its own. */
export function freeUiComponentTargets(bound: ProjectPackage, own?: UiComponentTarget): readonly UiComponentTarget[] {
  const taken = new Set(bound.pkg.uiComponents.toArray().map(({ target }) => UiComponentTarget.key(target)))
  // Without this, the target of the component being edited would be missing from its own choices.
  if (own !== undefined) taken.delete(UiComponentTarget.key(own))
  return listUiComponentTargets(bound).filter((target) => !taken.has(UiComponentTarget.key(target)))
}
