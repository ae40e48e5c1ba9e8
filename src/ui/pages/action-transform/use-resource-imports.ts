/*
 * Gathers the resources a transform can refer to and words them for display. The options of the
 * package and of its dependencies are worked out first and then joined with the references the
 * transform has imported. The two steps are memoized apart, so a change of the imported references
 * does not work out the options again.
 */
import { useMemo } from 'react'
import {
  type ResourceOption,
  resourceOptionsOf,
  TransformResourceImports,
} from '#core/editing/action-transforms/resource-imports.ts'
import { CatalogResourceDisplayLabeler } from '#core/messages/labels/resource-labels.ts'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'

/** What the transform can name of its own package and of others. */
export function useResourceImports({
  importedResourceRefs,
}: Pick<ActionTransform, 'importedResourceRefs'>): TransformResourceImports {
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  // biome-ignore lint/correctness/useExhaustiveDependencies: resources follow from the structure alone
  const { local, ofDependencies } = useMemo(
    () => resourceOptionsOf(project, pkg, catalog),
    [project.structure, pkg.id, catalog],
  )
  // Keeps its identity while its three inputs do. useTransformEditing depends on that, for it
  // lists this object among the dependencies of the shared value.
  return useMemo(
    () =>
      new TransformResourceImports({
        importedResourceRefs,
        localResources: local,
        dependencyResourceOptions: ofDependencies,
      }),
    [importedResourceRefs, local, ofDependencies],
  )
}

/**
 * Returns a function, so that one call of the hook can label a whole list of options.
 */
export function useResourceLabel(): (option: ResourceOption) => string {
  const t = useTranslate()
  const { project } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  // The label is made within the option's own package, which may be a dependency and not the one
  // on the page. That package is looked up in the project by its id.
  return ({ pkg, resource }) =>
    CatalogResourceDisplayLabeler.of(requirePackage(project, pkg.id), catalog, t)(resource).label
}
