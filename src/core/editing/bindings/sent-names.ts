import type { Catalog } from '#core/catalog/catalog.ts'
import { masterDataRootBuild } from '#core/deploy/build/master-data-root-build.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { inNaturalOrder } from '#core/values/collections/ordinal-order.ts'

type SentModel = {
  readonly project: Project
  /** Looks for resources in itself and in all that it depends on. */
  readonly pkg: Package
  readonly catalog: Catalog
  readonly location: KvxResourceLocation
}

/**
 * The names under which resources of a model are sent, such as the items that a price can be paid in: a mistyped one
 * would go out without a word. It looks at rows, so that it is computed when a list opens.
 */
export function sentNamesOf({ project, pkg, catalog, location }: SentModel): readonly string[] {
  const keyField = catalog.getModelFor(location)?.keys.at(-1)?.fieldName
  if (keyField === undefined) return []
  const names = project.dependencyGraph.getDependencyClosurePackages(pkg).flatMap((holder) =>
    holder.masterDataResources
      .toArray()
      .filter(({ parent, location: { service } }) => parent.kind === 'root' && service === location.service)
      .flatMap(({ id: rootResourceId }) => {
        const build = masterDataRootBuild({ project, catalog, pkg: holder, rootResourceId })
        if (build.kind === 'failure' || build.value.kind === 'refused') return []
        return build.value.trace.rows.flatMap(({ scope, json }) => {
          const name = KvxResourceLocation.equals(scope.location, location) ? json[keyField] : undefined
          return typeof name === 'string' && name !== '' ? [name] : []
        })
      }),
  )
  return inNaturalOrder([...new Set(names)], (name) => name)
}
