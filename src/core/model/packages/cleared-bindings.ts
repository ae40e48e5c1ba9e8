import {
  type BindingSlot,
  clearedSlots,
  type HeldValue,
  heldInBindings,
  heldInProgram,
  heldInProjections,
} from '#core/model/bindings/held-values.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { PackageStructure } from './package.ts'

/** A place of a resource that lost its binding. */
export type ClearedBinding = { readonly resource: ProblemSubject; readonly binding: BindingSlot }

/** What an edit cleared in resources that are still there after it. */
export const collectClearedPackageBindings = (
  before: PackageStructure,
  after: PackageStructure,
): readonly ClearedBinding[] => [
  ...before.masterDataResources.toArray().flatMap((resource) => {
    const target = { kind: 'masterDataResource', packageId: before.id, resourceId: resource.id } as const
    return cleared(resource, after.masterDataResources.get(resource.id), heldInMasterData, target)
  }),
  ...before.userDataResources.toArray().flatMap((resource) => {
    const target = { kind: 'userDataResource', packageId: before.id, resourceId: resource.id } as const
    return cleared(resource, after.userDataResources.get(resource.id), heldInUserData, target)
  }),
]

function cleared<Resource>(
  before: Resource,
  after: Resource | undefined,
  heldIn: (resource: Resource) => readonly HeldValue[],
  resource: ProblemSubject,
): readonly ClearedBinding[] {
  if (after === undefined || after === before) return []
  return clearedSlots(heldIn(before), heldIn(after)).map((binding) => ({ resource, binding }))
}

const heldInMasterData = (resource: MasterDataResource): readonly HeldValue[] => [
  ...heldInBindings(resource.declaredBindings),
  ...(resource.actionProgram === undefined ? [] : heldInProgram(resource.actionProgram)),
  ...resource.actionPropertyBindings.flatMap(({ propertyName, program }) =>
    program === undefined ? [] : heldInProgram(program, propertyName),
  ),
]

const heldInUserData = ({ declaredBindings, projectionBindings }: UserDataResource): readonly HeldValue[] => [
  ...heldInBindings(declaredBindings),
  ...heldInProjections(projectionBindings),
]
