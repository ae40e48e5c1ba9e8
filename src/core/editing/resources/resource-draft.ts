import type { Package } from '#core/model/packages/package.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import {
  changedFields,
  contestedFields,
  type EditedResource,
  fillsField,
  type RebasedEdit,
  type ResourceEdit,
  type ResourceField,
  rebaseResource,
  withFieldsOf,
} from './edited-fields.ts'

/** A field that a resource below the edited one fills since the edit began. */
export type TakenOverField = { readonly field: ResourceField; readonly childId: MasterDataResourceId }

/** An edit on top of the resource as it is stored now. */
export type FollowedEdit<Resource extends EditedResource> = {
  readonly resource: Resource
  /** What of the edit is in it. */
  readonly changed: readonly ResourceField[]
  /** Of these, what others have changed as well. */
  readonly contested: readonly ResourceField[]
  /** What is no longer in it: written here it would never be sent. */
  readonly takenOver: readonly TakenOverField[]
}

export function followStored<Resource extends EditedResource>(
  edit: RebasedEdit<Resource>,
  pkg: Package,
): FollowedEdit<Resource> {
  const { present } = edit
  const takenOver = takenOverFields(edit, pkg)
  const lost = takenOver.map(({ field }) => field)
  const isKept = (field: ResourceField) => !lost.includes(field)
  return {
    resource: withFieldsOf(rebaseResource(edit), present, lost),
    changed: changedFields(edit).filter(isKept),
    contested: contestedFields(edit).filter(isKept),
    takenOver,
  }
}

function takenOverFields({ base, edited, present }: RebasedEdit, pkg: Package): readonly TakenOverField[] {
  if ('projectionBindings' in present || present === base) return []
  const children = pkg.masterDataResources
    .toArray()
    .flatMap(({ id, parent }) =>
      parent.kind === 'arrayElement' && parent.parentId === present.id ? [{ id, parent }] : [],
    )
  if (children.length === 0) return []
  return changedFields({ base, edited }).flatMap((field) => {
    const child = children.find(({ parent }) => field === `model.${parent.arrayProperty}`)
    // Whoever corrects a field that both fill has to be let in.
    const isTaken = child !== undefined && fillsField(edited, field) && !fillsField(present, field)
    return isTaken ? [{ field, childId: child.id }] : []
  })
}

/**
 * The edit after a further one of the resource that it shows; nothing when that took back the last change. What others
 * have changed meanwhile is no part of it, and neither is a value that they have entered as well.
 */
export function continuedEdit<Resource extends EditedResource>(
  { base, present }: RebasedEdit<Resource>,
  { resource, changed }: FollowedEdit<Resource>,
  next: Resource,
): ResourceEdit<Resource> | undefined {
  const differing = new Set(changedFields({ base: present, edited: next }))
  const own = changed.filter((field) => differing.has(field))
  const others = changed.filter((field) => !differing.has(field))
  const continued = { base: withFieldsOf(withFieldsOf(resource, base, own), next, others), edited: next }
  return changedFields(continued).length === 0 ? undefined : continued
}
