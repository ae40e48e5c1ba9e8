/*
 * Indexes by class name the UI items that other packages define for the same type and property
 * path, then looks up the items of this package there. A hit becomes one warning; kinds are not
 * compared, so an item can be told to replace one of another kind.
 */
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { componentsOfTarget } from '#core/model/project/target-components.ts'
import { invariantViolation } from '#core/values/invariant.ts'

/** Items of the package that take the place of those of other packages, because their classes have one name. */
export const uiClassNameReplacementWarnings = (pkg: Package, project: Project): readonly string[] =>
  pkg.uiComponents.toArray().flatMap(({ target: { hostTypeId, propertyPath }, items }) => {
    const resolution =
      project.typeIndex.resolvedTypeInPackage(pkg, hostTypeId) ??
      invariantViolation(
        'Programming invariant violated: UI components are listed only for a declaration the project resolves',
      )
    // Without this filter a component of the package itself would get into the map, and its items
    // would be told to replace themselves.
    const others = componentsOfTarget(project, resolution, propertyPath).filter(({ packageId }) => packageId !== pkg.id)
    // A `Map` keeps the last value for a key: if two other packages use one class name, the
    // warning names only the later of them.
    const replaced = new Map(
      others.flatMap(({ packageId, definition }) =>
        Array.from(definition.items.values(), (item) => [item.componentClassName, { item, packageId }] as const),
      ),
    )
    return Array.from(items.values()).flatMap(({ kind, componentClassName }) => {
      const other = replaced.get(componentClassName)
      if (other === undefined) return []
      return [
        `${pkg.id}:${resolution.domainType.name}: UiItem.${kind}("${componentClassName}", ...) in ` +
          `defineUiComponent(...) replaces the ${other.item.kind} of that class name in ${other.packageId}'s UI ` +
          'component, because code generation gives both the same class and file. Give the item another class name ' +
          `unless it is meant to replace that one; the surface of ${other.packageId} lists the class names in use under ` +
          'uiComponents',
      ]
    })
  })
