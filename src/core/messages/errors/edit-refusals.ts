import { RESOURCE_STRUCTURE, wordResourceStructure } from '#core/messages/bindings/structure.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { type FindingText, isWordedIn, type Remedy } from '#core/messages/findings/wording-table.ts'
import { TRANSFORM_STRUCTURE, wordTransformStructure } from '#core/messages/transforms/transform-structure.ts'
import type { ActionTransformStructuralIssue } from '#core/model/action-transforms/transform-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ResourceStructuralError } from '#core/model/resources/resource-error.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import { Result } from '#core/values/result.ts'
import { carried, memberOf, type RefusalTable } from './refusals.ts'

const plainly = (
  code: 'actionTransformStructure' | 'resourceStructure',
  remedy: Remedy,
  names: FindingNames,
): FindingText => ({
  fact: names.t(`validation:refusal.${code}`),
  remedy: names.t(`validation:remedy.${remedy}`),
})

/** What rows, resources and transforms cannot become. */
export const EDIT_REFUSALS: RefusalTable<
  | 'actionTransformInUse'
  | 'actionTransformStructure'
  | 'duplicateInstanceReassignment'
  | 'instanceReferencePropertiesUnavailable'
  | 'instanceWriteRefused'
  | 'intermediateResource'
  | 'masterDataResource'
  | 'resourceParentCycle'
  | 'resourceStructure'
> = {
  actionTransformInUse: ['removeUses', carried('count')],
  actionTransformStructure: ({ cause }, names) =>
    isWordedIn<ActionTransformStructuralIssue>(TRANSFORM_STRUCTURE, 'code', cause)
      ? wordTransformStructure(cause, names)
      : plainly('actionTransformStructure', 'chooseOtherTransform', names),
  duplicateInstanceReassignment: ['giveOwnIds'],
  instanceReferencePropertiesUnavailable: ['checkDependencies', typeOfRow],
  instanceWriteRefused: ['enterOtherValue'],
  'intermediateResource.duplicated': ['removeOtherResource', carried('propertyName')],
  'intermediateResource.unexpectedLocation': ['removeOtherResource', carried('propertyName')],
  'masterDataResource.modelNotMasterData': ['chooseOtherParent', carried('modelName')],
  resourceParentCycle: ['chooseOtherParent'],
  resourceStructure: ({ cause }, names) =>
    isWordedIn<ResourceStructuralError>(RESOURCE_STRUCTURE, 'code', cause)
      ? wordResourceStructure(cause, names)
      : plainly('resourceStructure', 'enterOtherValue', names),
}

function typeOfRow(error: TypedValidationError, names: FindingNames) {
  const type = Result.valueOrUndefined(PackageTypeKey.restore(memberOf(error, 'type')))
  return { type: type === undefined ? '' : names.type(type) }
}
