import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { withoutHiddenValues } from './hidden-values.ts'
import { replayOfResourceEdit } from './resource-commands.ts'

type PlacedEdit = {
  readonly project: Project
  readonly pkg: Package
  readonly catalog: Catalog
  readonly stored: MasterDataResource
  readonly edited: MasterDataResource
}

/**
 * What would be wrong with the resource if the edit were applied, with what only a deployment finds, and as bad as it is
 * for one. It builds the master data of the package, which takes longer than a frame.
 */
export function deployFindingsOfEdit({ project, pkg, catalog, stored, edited }: PlacedEdit): readonly Finding[] {
  const { id: packageId } = pkg
  const edit = { packageId, base: stored, edited: withoutHiddenValues({ base: stored, edited }, catalog) }
  const applied = replayOfResourceEdit(edit)(project)
  const after = applied.kind === 'success' ? applied.value.getPackage(packageId) : undefined
  if (applied.kind === 'failure' || after === undefined) return []
  const details = collectPackageValidationDetails({ pkg: after, project: applied.value, catalog })
  return details.findingsOf({ kind: 'masterDataResource', packageId, resourceId: edited.id })
}
