/*
 * Bundles what the checks of one root package share, building the bound package and both helpers
 * from the same project.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { bindPackage, type ProjectPackage } from '#core/model/project/project-package.ts'
import { ActionTransformResolver } from '#core/transforms/requests/transform-expansion.ts'
import { ProjectRefTargetCompatibility } from '#core/transforms/transform-checks/arguments/ref-compatibility.ts'

/** What all checks of transforms share that one package makes. */
export type TransformValidationContext = {
  readonly bound: ProjectPackage
  readonly catalog: Catalog
  readonly resolution: ActionTransformResolver
  /**
   * Depends on the project alone, unlike `bound` and `resolution`, which also depend on the root
   * package.
   */
  readonly scoped: ProjectRefTargetCompatibility
}

/**
 * Each call builds new helpers, so pass one context on rather than creating another for each
 * check.
 */
export const createTransformValidationContext = ({
  catalog,
  rootPkg,
  project,
}: {
  readonly catalog: Catalog
  readonly rootPkg: Package
  readonly project: Project
}): TransformValidationContext => ({
  bound: bindPackage(project, rootPkg),
  catalog,
  resolution: new ActionTransformResolver({ project, rootPkg, catalog }),
  scoped: new ProjectRefTargetCompatibility(project),
})
