/*
 * Turns what is done to a transform's parameter list into edits. Changes that concern the list
 * alone go through the shared transform editing and rebuild the collection from the stored
 * parameters. Renaming and the usual removal run package commands of their own, which identify the
 * parameter by transform id and name.
 */
import {
  removeTransformParameter,
  renameTransformParameter,
} from '#core/editing/action-transforms/parameter-commands.ts'
import {
  type ActionTransformParameter,
  ActionTransformParameterCollection,
} from '#core/model/action-transforms/transform-parameter.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { type LateText, refusalOf } from '#ui/kit/status/error-wording-context.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { runPackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { useEditing } from './transform-editing.ts'

/** Parameters are known by their position, for they have nothing but their names. */
export function useParameterEdits() {
  const { pkg } = usePackagePage()
  const { errorLine } = useErrorWording()
  const { transform, edit, tryEdit } = useEditing()
  // The list as drawn, used to look up names and bounds. inList works on the stored list, so an
  // index is taken to mean the same parameter in both.
  const parameters = transform.parameters.toArray()

  const inList = (change: (present: readonly ActionTransformParameter[]) => readonly ActionTransformParameter[]) =>
    edit((present) => ({
      ...present,
      parameters: ActionTransformParameterCollection.of(change(present.parameters.toArray())),
    }))
  return {
    update(index: number, changes: Partial<ActionTransformParameter>): void {
      // An index that matches no parameter leaves the entries as they are, though the edit still
      // runs.
      inList((present) => present.map((parameter, at) => (at === index ? { ...parameter, ...changes } : parameter)))
    },
    /** Gives the reason when the name is refused. */
    rename(index: number, to: string): LateText | undefined {
      const from = parameters[index]?.name
      // There is nothing to do for an index without a parameter, or for a name that is unchanged
      // once trimmed.
      if (from === undefined || from === to.trim()) return undefined
      const command = renameTransformParameter({ transformId: transform.id, from, to })
      return refusalOf(runPackageCommand(pkg.id, command, { silent: true }))
    },
    remove(index: number | undefined): Result<unknown, string> {
      const parameter = index === undefined ? undefined : parameters[index]?.name
      // No index, or one outside the list, counts as success: there is nothing to remove.
      if (parameter === undefined) return Result.success(undefined)
      // The command knows a parameter by its name and could not tell two of the same name apart,
      // so here the position decides. With a, b, a and index 2, the list becomes a, b.
      if (parameters.filter(({ name }) => name === parameter).length > 1) {
        // Calls still mean the other one.
        inList((present) => present.filter((_, at) => at !== index))
        return Result.success(undefined)
      }
      const command = removeTransformParameter({ transformId: transform.id, parameter })
      // Unlike rename, this gives a finished line of text as the error.
      return Result.mapError(runPackageCommand(pkg.id, command, { silent: true }), errorLine)
    },
    add(typed: string): LateText | undefined {
      const name = TransformParameterName.create(typed.trim())
      // A name that cannot be created is refused here, before any edit runs.
      if (name.kind === 'failure') return refusalOf(Result.mapError(name, toApplicationError))
      const added = { name: name.value, description: '', type: PropertyType.primitive('string'), required: true }
      return tryEdit((present) => ({
        ...present,
        parameters: ActionTransformParameterCollection.of([...present.parameters, added]),
      }))
    },
    move(from: number, to: number): void {
      // A target outside the list is ignored, so the first entry cannot move up nor the last one
      // down.
      if (to < 0 || to >= parameters.length) return
      inList((present) => {
        // The target counts positions after the removal: moving 0 to 2 in a, b, c first leaves b,
        // c and then gives b, c, a. Taking a slice means that a start past the end removes nothing
        // and inserts nothing.
        const moved = present.slice(from, from + 1)
        return present.toSpliced(from, 1).toSpliced(to, 0, ...moved)
      })
    },
  }
}
