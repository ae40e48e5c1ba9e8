import { type Remedy, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { ActionProgramIssue, TransformCallIssue } from '#core/model/bindings/checks/program-structure.ts'
import type { BindingStructuralError, RequiredCollection } from '#core/model/bindings/checks/structural-error.ts'
import type { ResourceStructuralError } from '#core/model/resources/resource-error.ts'
import type { BindingPathConflict } from '#core/values/paths/binding-path-conflict.ts'

type PathConflict = BindingPathConflict extends infer Conflict
  ? Conflict extends BindingPathConflict
    ? Omit<Conflict, 'parameterName'>
    : never
  : never

const PATH_CONFLICTS: WordingTable<'validation:pathConflict', PathConflict, 'code'> = {
  MIXED_BINDING_CONFLICT: ['removeOne', ({ otherParameterName }) => ({ other: otherParameterName })],
  ANCESTOR_DESCENDANT_BINDING_CONFLICT: [
    'validation:pathConflict.MIXED_BINDING_CONFLICT',
    'removeOne',
    ({ otherParameterName }) => ({ other: otherParameterName }),
  ],
  CONTAINER_SHAPE_BINDING_CONFLICT: ['removeOne', ({ otherParameterName }) => ({ other: otherParameterName })],
  DUPLICATE_BINDING: ['removeOne'],
  DUPLICATE_BINDING_CASE_MISMATCH: ['removeOne', ({ otherParameterName }) => ({ other: otherParameterName })],
  NON_CONTIGUOUS_ARRAY_INDICES: [
    'fillGaps',
    ({ indices }) => ({ positions: indices.map((index) => String(index + 1)) }),
  ],
}

/** Two values of one request that cannot stand together. */
export const wordPathConflict = wordedBy('validation:pathConflict', PATH_CONFLICTS, ({ code }: PathConflict) => code)

/** What to do about an empty list, and which variant of the text says what it is for. */
const EMPTY_COLLECTIONS: Readonly<Record<RequiredCollection['collection'], readonly [Remedy, string?]>> = {
  sources: ['addEntry'],
  keyMappings: ['chooseTarget', 'targets'],
  fieldMappings: ['chooseTarget', 'targets'],
  projections: ['chooseTarget', 'targets'],
  entries: ['addEntry'],
  selectors: ['enterValue', 'selectors'],
}

export const BINDING_STRUCTURE: WordingTable<'validation:structure', BindingStructuralError, 'code'> = {
  requiredCollectionEmpty: [
    ({ collection }) => EMPTY_COLLECTIONS[collection][0],
    ({ collection }) => ({ context: EMPTY_COLLECTIONS[collection][1] }),
  ],
  requiredFieldBlank: ['enterValue'],
  duplicateExtractedZuqKey: ['removeOne', ({ extractedKeyName }) => ({ key: extractedKeyName })],
  duplicateTargetProperty: ['removeOne'],
  duplicateTransformArgument: ['removeOne', ({ argumentName }) => ({ argument: argumentName })],
  duplicateBindingParameterName: ['validation:pathConflict.DUPLICATE_BINDING', 'removeOne'],
}

/** What a value of a field lacks or contradicts by itself. */
export const wordBindingStructure = wordedBy(
  'validation:structure',
  BINDING_STRUCTURE,
  ({ code }: BindingStructuralError) => code,
)

const TRANSFORM_CALLS: WordingTable<'validation:structure', TransformCallIssue, 'code'> = {
  duplicateTransformArgument: ['removeOne', ({ argumentName }) => ({ argument: argumentName })],
  transformUnselected: ['chooseTransform'],
}

const wordTransformCall = wordedBy('validation:structure', TRANSFORM_CALLS, ({ code }: TransformCallIssue) => code)

const PROGRAMS: WordingTable<'validation:structure', ActionProgramIssue, 'code'> = {
  actionProgramMissing: ['chooseAction'],
  actionNameMissing: ['validation:structure.actionProgramMissing', 'chooseAction'],
  actionSourceMissing: ['fillIn'],
  actionEntriesEmpty: ['validation:structure.actionProgramMissing', 'chooseAction'],
  actionNameInvalid: ['chooseOtherAction', ({ actionName }) => ({ action: actionName })],
  actionRequestIssue: ({ cause }, names) => wordBindingStructure(cause, names),
  actionTransformIssue: ({ cause }, names) => wordTransformCall(cause, names),
}

/** What the action of a resource lacks or contradicts. */
export const wordProgram = wordedBy('validation:structure', PROGRAMS, ({ code }: ActionProgramIssue) => code)

export const RESOURCE_STRUCTURE: WordingTable<'validation:structure', ResourceStructuralError, 'code'> = {
  duplicateActionPropertyGroup: ['removeOne', ({ propertyName }) => ({ field: propertyName })],
  actionPropertyRootConflict: ['removeOne', ({ propertyName }) => ({ field: propertyName })],
  actionProgramIssue: ({ cause }, names) => wordProgram(cause, names),
  zuqMountEmptyField: ['chooseResource', ({ parameterName }) => ({ field: parameterName })],
  zuqMountInvalidName: ['chooseOtherField', ({ value }) => ({ field: value })],
  duplicateZuqKeyMapping: [
    'validation:structure.duplicateExtractedZuqKey',
    'removeOne',
    ({ zuqKeyName }) => ({ key: zuqKeyName }),
  ],
  duplicateZuqMountParameterName: ['removeOne', ({ parameterName }) => ({ field: parameterName })],
}

/** What a resource lacks or contradicts beside the values of its fields. */
export const wordResourceStructure = wordedBy(
  'validation:structure',
  RESOURCE_STRUCTURE,
  ({ code }: ResourceStructuralError) => code,
)
