import { ActionProgram, restoreStoredActionProgram } from '#core/model/bindings/action-program.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { RestoreRejection, type SalvagingResult } from '#core/values/errors/restore-rejection.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** The action that fills an action property of the model; several groups of one property are a fault. */
export type ActionPropertyBindings = {
  readonly propertyName: KvxPropertyName
  /** Absent until one is chosen. */
  readonly program?: ActionProgram
}

/** Where a master data resource holds an action program. */
export type ProgramScope =
  | { readonly kind: 'rootProgram' }
  | {
      readonly kind: 'actionProperty'
      readonly propertyName: KvxPropertyName
      /** Counts the groups of the same property before this one. */
      readonly programIndex: number
    }

export const isSameScope = (scope: ProgramScope, other: ProgramScope): boolean =>
  scope.kind === 'rootProgram' || other.kind === 'rootProgram'
    ? scope.kind === other.kind
    : scope.propertyName === other.propertyName && scope.programIndex === other.programIndex

/** The same place, with the position of the group among all groups of the resource. */
export type MasterDataProgramSlot =
  { readonly kind: 'rootProgram' } | { readonly kind: 'actionProperty'; readonly groupIndex: number }

export const MasterDataProgramSlot = {
  key: (slot: MasterDataProgramSlot): string =>
    slot.kind === 'rootProgram' ? slot.kind : `${slot.kind}/${slot.groupIndex}`,
}

/** Where a master data resource holds bindings: for its model, or for the request of an action. */
export type MasterDataBindingScope = { readonly kind: 'modelBindings' } | ProgramScope

export type ProgramSite = {
  readonly scope: ProgramScope
  readonly program?: ActionProgram
  /** Position of the action property group; the root has none. */
  readonly actionPropertyIndex?: number
}

/** Tells the transforms whose references are counted. */
export type TransformMatcher = (packageId: PackageId, transformId: ActionTransformId) => boolean

type ProgramHolder = {
  readonly actionProgram?: ActionProgram
  readonly actionPropertyBindings: readonly ActionPropertyBindings[]
}

const ROOT_PROGRAM: ProgramScope = { kind: 'rootProgram' }

/** The root first, then the action property groups in their order. */
export function programScopesOf(
  { actionProgram, actionPropertyBindings }: ProgramHolder,
  includeEmptyRoot: boolean,
): readonly ProgramSite[] {
  const groupCounts = new Map<KvxPropertyName, number>()
  const groups = actionPropertyBindings.map(({ propertyName, program }, actionPropertyIndex): ProgramSite => {
    const programIndex = groupCounts.get(propertyName) ?? 0
    groupCounts.set(propertyName, programIndex + 1)
    return { scope: { kind: 'actionProperty', propertyName, programIndex }, program, actionPropertyIndex }
  })
  const hasRoot = actionProgram !== undefined || includeEmptyRoot
  return hasRoot ? [{ scope: ROOT_PROGRAM, program: actionProgram }, ...groups] : groups
}

/** What the program binds of its action's request; nothing for programs that leave the request to others. */
export const materializedRequestBindings = (
  program: ActionProgram | undefined,
): ValueBindingCollection<RuntimeValueBinding> =>
  program?.kind === 'concrete' ? program.requestBindings : ValueBindingCollection.empty()

export const ActionPropertyBindings = {
  toSnapshotDto: ({ propertyName, program }: ActionPropertyBindings): object => ({
    propertyName,
    ...(program === undefined ? {} : { program: ActionProgram.toSnapshotDto(program) }),
  }),

  restore(json: unknown): SalvagingResult<ActionPropertyBindings> {
    const refusal = RestoreError.unlessClosedObject(json, 'action property bindings', ['propertyName', 'program'])
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    const propertyName = RestoreError.parseAt(['propertyName'], fields.propertyName, KvxPropertyName)
    if (propertyName.kind === 'failure') return propertyName
    if (fields.program === undefined) {
      return { kind: 'success', value: { propertyName: propertyName.value }, rejections: [] }
    }
    const rejections: RestoreRejection[] = []
    const program = RestoreRejection.collectAt(['program'], restoreStoredActionProgram(fields.program), rejections)
    return program.kind === 'failure'
      ? program
      : { ...Result.success({ propertyName: propertyName.value, program: program.value }), rejections }
  },
}
