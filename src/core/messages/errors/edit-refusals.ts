/*
 * Pairs refusals of edits to rows, resources and transforms with a remedy and the values for their
 * text. Most rows are plain data; a structural fault of a transform is worded by a function,
 * because its text depends on the cause.
 */
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { isWordedIn } from '#core/messages/findings/wording-table.ts'
import { TRANSFORM_STRUCTURE, wordTransformStructure } from '#core/messages/transforms/transform-structure.ts'
import type { ActionTransformStructuralIssue } from '#core/model/action-transforms/transform-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import { Result } from '#core/values/result.ts'
import { carried, memberOf, otherPackage, type RefusalTable } from './refusals.ts'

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
  | 'transformParameterCalledElsewhere'
> = {
  actionTransformInUse: ['removeUses', carried('count')],
  // A cause whose code is in TRANSFORM_STRUCTURE gets its specific wording. Any other cause falls
  // back to a general fact and the advice to choose another transform, so this refusal has a text
  // either way.
  actionTransformStructure: ({ cause }, names) =>
    isWordedIn<ActionTransformStructuralIssue>(TRANSFORM_STRUCTURE, 'code', cause)
      ? wordTransformStructure(cause, names)
      : {
          fact: names.t('validation:refusal.actionTransformStructure'),
          remedy: names.t('validation:remedy.chooseOtherTransform'),
        },
  duplicateInstanceReassignment: ['giveOwnIds'],
  instanceReferencePropertiesUnavailable: ['checkDependencies', typeOfRow],
  instanceWriteRefused: ['enterOtherValue'],
  'intermediateResource.duplicated': ['removeOtherResource', carried('propertyName')],
  'intermediateResource.unexpectedLocation': ['removeOtherResource', carried('propertyName')],
  'masterDataResource.modelNotMasterData': ['chooseOtherParent', carried('modelName')],
  resourceParentCycle: ['chooseOtherParent'],
  transformParameterCalledElsewhere: ['changeDescription', otherPackage],
}

/**
 * Supplies the type's display name for the text about unavailable reference properties.
 */
function typeOfRow(error: TypedValidationError, names: FindingNames) {
  // The error carries the type in a raw form that must be restored to a key first. Restoring can
  // fail, and names.type is called only with a key that was restored.
  const type = Result.valueOrUndefined(PackageTypeKey.restore(memberOf(error, 'type')))
  return { type: type === undefined ? '' : names.type(type) }
}
