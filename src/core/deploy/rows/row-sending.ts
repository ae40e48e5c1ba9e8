/*
 * Settles in three steps whether a resource has rows to send: root models drop out through the
 * catalog, unplaced resources through their placement, and the rest through a look at the rows the
 * package has now. Only after that does the placement give the answer.
 */
import { bindMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { DeployRowSelection } from '#core/rows/identity/deploy/deploy-row-selection.ts'
import type { RowSending } from '#core/transforms/binding-checks/analysis/resource-analysis.ts'
import type { ResourceQuestion } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { rowPlacementOf } from '#core/transforms/resource-facts/row-placement.ts'
import { ownedMountDeployRows } from './resource-deploy-rows.ts'

/** Whether the rows of a resource reach the backend. */
export function rowSending({ catalog, pkg, project, resource }: ResourceQuestion): RowSending {
  if (catalog.isRootModel(resource.location)) return 'notSent'
  const placement = rowPlacementOf(catalog, bindMasterDataResource(pkg.structure, resource))
  // Emptiness must be ruled out before the placement counts, since a placed resource with zero
  // rows would otherwise come out as 'sent'.
  if (placement === 'notPlaced' || hasNoRows(project, pkg, resource)) return 'notSent'
  return placement === 'placed' ? 'sent' : 'parentRowDecides'
}

function hasNoRows(project: Project, pkg: Package, resource: MasterDataResource): boolean {
  const mount = pkg.masterDataResources.resolveEffectiveMountPath(resource)
  if (mount?.kind === 'inlineElement') {
    const owned = ownedMountDeployRows(pkg, project, mount)
    // A failed lookup is not taken as empty, so the placement still decides there.
    return owned.kind === 'success' && owned.value.selection.isEmpty
  }
  // Without a local mount on a type of this package nothing proves that rows are lacking, hence
  // false.
  if (mount?.kind !== 'local' || !pkg.domainTypes.has(mount.typeId)) return false
  const selection = DeployRowSelection.forLocalType(project, pkg, mount.typeId)
  return selection.kind === 'selected' && selection.rows.length === 0
}
