import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { introducedTransformSaveBlockers } from '#core/model/action-transforms/save-blockers.ts'
import { ActionTransformParameterCollection } from '#core/model/action-transforms/transform-parameter.ts'
import { collectTransformStructuralIssues } from '#core/model/action-transforms/transform-structure.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { type AddedText, addedTexts } from '#core/values/collections/occurrence-matching.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { nameValidationCause, toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { CoreError } from '#core/values/errors/core-error.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { ActionTransformId } from '#core/values/names/identifiers.ts'
import { ActionTransformName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'

export type NewActionTransform = {
  /** Made before the command, which may run again. */
  readonly id: ActionTransformId
  /** As it was typed. */
  readonly name: string
  readonly category: ActionCategory
}

/** A transform that takes nothing and sends nothing yet. */
export const createActionTransform =
  ({ id, name: typed, category }: NewActionTransform): PackageCommand<ActionTransformId, ApplicationError> =>
  ({ pkg }) => {
    const editable = Result.mapError(editablePackageFromPackage(pkg), toApplicationError)
    const name = Result.mapError(ActionTransformName.create(typed.trim()), (error) =>
      typedValidationError({ field: 'name', code: 'invalidName', cause: nameValidationCause(error) }),
    )
    return Result.flatMap(Result.combine({ editable: () => editable, name: () => name }), (input) => {
      const transform: ActionTransform = {
        id,
        name: input.name,
        category,
        parameters: ActionTransformParameterCollection.of([]),
        outputs: [],
        importedResourceRefs: [],
      }
      const added = EditablePackage.addActionTransform(input.editable, transform)
      return Result.map(Result.mapError(added, toApplicationError), (edit) => ({ edit, result: id }))
    })
  }

/** An edit of a transform, told by what it was made on and what came of it. */
export type TransformEdit = { readonly base: ActionTransform; readonly edited: ActionTransform }

/**
 * Unfinished outputs are taken; what would write one field twice is not, unless it was there before. All that others have
 * changed since stays.
 */
export const editActionTransform =
  (edit: TransformEdit): PackageCommand<undefined, ApplicationError> =>
  ({ pkg }) => {
    const present = pkg.actionTransforms.get(edit.base.id)
    if (present === undefined) {
      return Result.failure(toApplicationError(CoreError.notFound('ActionTransform', edit.base.id)))
    }
    const next = rebaseTransform(edit, present)
    const blockers = introducedTransformSaveBlockers(present, next, collectTransformStructuralIssues(next))
    if (blockers.length > 0) {
      return Result.failure(toApplicationError({ kind: 'invalidActionTransformStructure', errors: blockers }))
    }
    const editable = Result.mapError(editablePackageFromPackage(pkg), toApplicationError)
    return Result.flatMap(editable, (own) => {
      const updated = EditablePackage.updateActionTransform(own, next)
      return Result.map(Result.mapError(updated, toApplicationError), (changed) => ({
        edit: changed,
        result: undefined,
      }))
    })
  }

/** The present transform with what the edit changes. */
export function rebaseTransform({ base, edited }: TransformEdit, present: ActionTransform): ActionTransform {
  if (present === base) return edited
  const merged = <Item>(listOf: (transform: ActionTransform) => readonly Item[]) =>
    rebaseItems(listOf(base), listOf(edited), listOf(present))
  return {
    ...present,
    name: edited.name === base.name ? present.name : edited.name,
    parameters: ActionTransformParameterCollection.of(merged(({ parameters }) => parameters.toArray())),
    outputs: merged(({ outputs }) => outputs),
    importedResourceRefs: merged(({ importedResourceRefs }) => importedResourceRefs),
  }
}

/** Items have no ids: each is known by its content, and one that others have changed too by its position. */
function rebaseItems<Item>(base: readonly Item[], edited: readonly Item[], present: readonly Item[]): readonly Item[] {
  const [before, after, now] = [base, edited, present].map((items) => items.map(DomainFingerprint.canonicalize))
  if (before === undefined || after === undefined || now === undefined || isSameList(before, now)) return edited
  const removed = addedTexts(after, before)
  const added = addedTexts(before, after).flatMap(({ index }) => edited.slice(index, index + 1))
  const merged: (Item | undefined)[] = [...present]
  const homeless = added.filter((item, position) => {
    const replaced = removed[position]
    const place = replaced === undefined ? undefined : placeOf(replaced, before, now)
    if (place !== undefined) merged[place] = item
    return place === undefined
  })
  for (const item of removed.slice(added.length)) {
    const place = now.indexOf(item.text)
    if (place >= 0) merged[place] = undefined
  }
  return [...merged.filter((item) => item !== undefined), ...homeless]
}

function placeOf(item: AddedText, before: readonly string[], now: readonly string[]): number | undefined {
  const found = now.indexOf(item.text)
  if (found >= 0) return found
  return now.length === before.length ? item.index : undefined
}

const isSameList = (one: readonly string[], other: readonly string[]): boolean =>
  one.length === other.length && one.every((text, index) => text === other[index])
