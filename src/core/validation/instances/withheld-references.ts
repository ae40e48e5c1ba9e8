import type { Catalog } from '#core/catalog/catalog.ts'
import type { Project } from '#core/model/project/project.ts'
import { collectDeployWithheldReferences, type DeployWithheldReference } from '#core/rows/checks/withheld-references.ts'
import { cachedInstanceValidation } from './instance-validation.ts'

/** References to rows that other packages, unknown to the referring one, keep from being sent. */
export const deployWithheldReferences = ({
  project,
  catalog,
}: {
  readonly project: Project
  readonly catalog: Catalog
}): readonly DeployWithheldReference[] =>
  collectDeployWithheldReferences({
    project,
    validateForDeploy: (pkg, type) => cachedInstanceValidation({ project, catalog, pkg, type }),
  })
