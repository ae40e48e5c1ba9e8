import { actionKinds } from '#core/messages/bindings/values.ts'
import { packagesInvolved } from '#core/messages/findings/finding-names.ts'
import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { ActionPropertyTransformDiagnostic } from '#core/transforms/transform-checks/overlays/overlay-transform-diagnostics.ts'
import { LOST_LAID_TRANSFORM, wordTransformError } from './transform-errors.ts'

const LAID_TRANSFORMS: WordingTable<'findings:laidTransform', ActionPropertyTransformDiagnostic, 'kind'> = {
  transformUnselected: ['validation:structure.transformUnselected', 'chooseTransform'],
  transformNotFound: LOST_LAID_TRANSFORM,
  transformCategoryMismatch: ['findings:transform.actionCategoryMismatch', 'chooseOtherTransform', actionKinds],
  argumentPropertyNotFound: ['chooseOtherProperty'],
  argumentTypeMismatch: ['findings:transform.argumentTypeMismatch', 'chooseOtherProperty'],
  argumentInvalid: ({ error }, names) => wordTransformError(error, names),
  sourceUnreadable: ['restoreSource'],
  targetNotActionType: ['removeTransform'],
  orphanedTarget: ['removeTransform'],
  replaceConflict: ['keepOneVersion', ({ hostPackages }, names) => packagesInvolved(hostPackages, names)],
}

/** What is wrong with an action transform that an extension of a type lays over one of its actions. */
export const wordLaidTransform = wordedBy(
  'findings:laidTransform',
  LAID_TRANSFORMS,
  ({ kind }: ActionPropertyTransformDiagnostic) => kind,
)
