import { ownedModelNames } from '#codegen/binders/context/owned-models.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { componentsOfTarget } from '#core/model/project/target-components.ts'
import type { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import type { UiComponentItem } from '#core/model/ui-components/component-item.ts'
import type { UiComponentContext } from '#core/validation/ui-components/component-context.ts'

/** The names of packages that have components of the same target too, by the classes of these. */
export type OtherClasses = ReadonlyMap<string, readonly string[]>

export function otherClassesOf(
  { project, pkg }: Pick<ProjectPackage, 'project' | 'pkg'>,
  { id, target }: Pick<UiComponentDefinition, 'id' | 'target'>,
): OtherClasses {
  const resolution = project.typeIndex.resolvedTypeInPackage(pkg, target.hostTypeId)
  const others = resolution ? componentsOfTarget(project, resolution, target.propertyPath) : []
  const classes = others
    .filter(({ packageId, definition }) => packageId !== pkg.id || definition.id !== id)
    .flatMap(({ packageId, definition }) =>
      Array.from(definition.items.values(), ({ componentClassName }) => ({ packageId, componentClassName })),
    )
  return new Map(
    Array.from(
      Map.groupBy(classes, ({ componentClassName }) => componentClassName),
      ([className, found]): [string, readonly string[]] => [
        className,
        [...new Set(found.map(({ packageId }) => project.getPackage(packageId)?.name ?? packageId))],
      ],
    ),
  )
}

/** The first half of the name of each class; nothing as long as the component shows nothing that the package has. */
export const classPrefixOf = (reads: UiComponentContext | undefined): string =>
  reads ? ownedModelNames(reads.owner.hostClassName, reads.owner.steps).modelName : ''

/** What scenes lose with the items. They keep a class that a component of another package gives too. */
export const lostClassesOf = (
  items: Iterable<Pick<UiComponentItem, 'componentClassName'>>,
  { classPrefix, otherClasses }: { readonly classPrefix: string; readonly otherClasses: OtherClasses },
): readonly string[] =>
  Array.from(items, ({ componentClassName }) => componentClassName)
    .filter((name) => name !== '' && !otherClasses.has(name))
    .map((name) => classPrefix + name)
