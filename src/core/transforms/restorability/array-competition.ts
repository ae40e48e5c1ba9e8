import type { Catalog } from '#core/catalog/catalog.ts'
import { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataResourceId, PropertyId } from '#core/values/names/identifiers.ts'
import {
  type ActionDiscriminator,
  branchKeyOf,
  haveOverlap,
  type RestorabilityReason,
  type RestoreBranch,
} from './output-classes.ts'
import { actionFieldsOf } from './program-actions.ts'
import type { RestorabilityUnit } from './resource-units.ts'

/** The resources whose rows stand in the same array as those of the given one; nothing when there are none. */
export function collectCompetingActionResourceIds(
  pkg: Package,
  resource: MasterDataResource,
): readonly MasterDataResourceId[] | undefined {
  const { parent, location } = resource
  if (parent.kind !== 'arrayElement') return undefined
  const ids = pkg.masterDataResources.toArray().flatMap((other) => {
    const isBeside =
      other.parent.kind === 'direct' ||
      (other.parent.kind === 'arrayElement' && other.parent.arrayProperty === parent.arrayProperty)
    const competes = isBeside && other.parent.parentId === parent.parentId && other.id !== resource.id
    return competes && KvxResourceLocation.equals(other.location, location) ? [other.id] : []
  })
  return ids.length === 0 ? undefined : ids
}

/** What the rows of a resource that is an action can send; nothing when that is not known before there are rows. */
function collectCompetingActions(
  bound: ProjectPackage,
  resource: MasterDataResource,
  catalog: Catalog,
): readonly ActionDiscriminator[] | undefined {
  const isOpen = MasterDataResource.programScopes(resource).some(
    ({ program }) =>
      program !== undefined &&
      ActionProgram.transformInvocations(program).some(({ target }) => target.kind === 'unselected'),
  )
  const fields = actionFieldsOf(bound, resource, catalog)
  if (isOpen || fields.kind === 'failure') return undefined
  const isKnown = fields.value.every(
    ({ hasStoredActions, calls }) => !hasStoredActions && calls.every(({ call }) => !call.hasUnresolvedOutputs),
  )
  return isKnown ? fields.value.flatMap(({ calls }) => calls.flatMap(({ call }) => call.outputs)) : undefined
}

type ActionArray = {
  readonly bound: ProjectPackage
  readonly catalog: Catalog
  readonly competingResourceIds?: readonly MasterDataResourceId[] | undefined
  /** Where several resources fill one property, what each of them reads. */
  readonly arraySelectionBranchesByPropertyId?: ReadonlyMap<PropertyId, readonly RestoreBranch[]>
}

/** Takes what a resource could read out of the action of another one for "ambiguous". */
export function constrainActionArray(
  units: readonly RestorabilityUnit[],
  { bound, catalog, competingResourceIds = [], arraySelectionBranchesByPropertyId = new Map() }: ActionArray,
): readonly RestorabilityUnit[] {
  if (competingResourceIds.length === 0 && arraySelectionBranchesByPropertyId.size === 0) return units
  const actionsOf = new Map<MasterDataResourceId, readonly ActionDiscriminator[] | undefined>()
  const findActions = (id: MasterDataResourceId) => {
    const resource = bound.pkg.masterDataResources.get(id)
    if (!actionsOf.has(id)) actionsOf.set(id, resource && collectCompetingActions(bound, resource, catalog))
    return actionsOf.get(id)
  }
  const competitionFor = (
    resourceId: MasterDataResourceId,
    branches: readonly RestoreBranch[],
    competitorRole: 'source' | 'sibling',
  ): RestorabilityReason | undefined => {
    const actions = findActions(resourceId)
    const overlaps = actions?.some((action) => branches.some((branch) => haveOverlap(action, branch))) ?? true
    if (!overlaps) return undefined
    return {
      kind: 'arrayCompetition',
      competitor: { sourcePackageId: bound.pkg.id, resourceKind: 'masterData', resourceId },
      competitorRole,
      competition: actions === undefined ? 'unresolved' : 'overlapping',
    }
  }
  return units.map((unit) => {
    if (unit.verdict !== 'restorable') return unit
    const { discriminator, ...rest } = unit
    const selected = arraySelectionBranchesByPropertyId.get(unit.sourcePropertyId)
    const own = new Set(discriminator.branches.map(branchKeyOf))
    const ofOthers = selected?.filter((branch) => !own.has(branchKeyOf(branch))) ?? []
    let reason: RestorabilityReason | undefined
    for (const id of competingResourceIds) reason ??= competitionFor(id, selected ?? discriminator.branches, 'sibling')
    if (ofOthers.length > 0) reason ??= competitionFor(unit.resourceId, ofOthers, 'source')
    return reason === undefined ? unit : { ...rest, verdict: 'ambiguous', reasons: [...unit.reasons, reason] }
  })
}
