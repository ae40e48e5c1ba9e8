import type { Catalog } from '#core/catalog/catalog.ts'
import { masterDataRootBuildInSteps, masterDataRootsOf } from '#core/deploy/master-data/master-data-root-build.ts'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { judgeInstancesInSteps } from '#core/validation/instances/instance-validation.ts'
import { judgedTypes } from '#core/validation/instances/row-checks.ts'
import type { Steps } from '#core/values/steps.ts'
import { checkPackageInSteps } from './package-details.ts'

type JudgedPackage = { readonly pkg: Package; readonly project: Project; readonly catalog: Catalog }

/** What takes longest of a report, with pauses in which a window can draw. The report finds it done. */
export function* preparePackageReport({ pkg, project, catalog }: JudgedPackage): Steps<void> {
  const bound = requirePackageRevision(project, pkg)
  for (const type of judgedTypes(bound)) {
    yield* judgeInstancesInSteps({ project, catalog, pkg, type })
  }
  for (const { id: rootResourceId } of masterDataRootsOf(pkg, catalog)) {
    yield* masterDataRootBuildInSteps({ project, catalog, pkg, rootResourceId })
  }
  yield* checkPackageInSteps({ bound, catalog })
  prepareDeployTemplatePreview({ project, catalog, pkg })
}
