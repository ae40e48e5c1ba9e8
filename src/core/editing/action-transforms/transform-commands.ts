import type { Catalog } from '#core/catalog/catalog.ts'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { introducedTransformSaveBlockers } from '#core/model/action-transforms/save-blockers.ts'
import { ActionTransformParameterCollection } from '#core/model/action-transforms/transform-parameter.ts'
import { collectTransformStructuralIssues } from '#core/model/action-transforms/transform-structure.ts'
import { TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import { mapPackageCalls } from '#core/model/packages/package-calls.ts'
import { commitPackageMutation, type PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { nameValidationCause, toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { CoreError } from '#core/values/errors/core-error.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { ActionTransformName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { convertedValue } from '#core/values/types/converted-value.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { withConvertedConditions } from './condition-changes.ts'
import { rebaseTransform, type TransformEdit } from './rebase-transform.ts'

type NewActionTransform = {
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

/** What an edit did to a stored transform: `base` is what it found there, `edited` what it left. */
export type StoredTransformEdit = TransformEdit & { readonly packageId: PackageId }

/**
 * Unfinished outputs are taken; what would write one field twice is not, unless it was there before. All that others have
 * changed since stays.
 */
export const editActionTransform =
  (edit: TransformEdit): PackageCommand<StoredTransformEdit, ApplicationError> =>
  ({ project, pkg }) => {
    const present = pkg.actionTransforms.get(edit.base.id)
    if (present === undefined) {
      return Result.failure(toApplicationError(CoreError.notFound('ActionTransform', edit.base.id)))
    }
    const next = withConvertedConditions(rebaseTransform(edit, present), present)
    const blockers = introducedTransformSaveBlockers(present, next, collectTransformStructuralIssues(next))
    if (blockers.length > 0) {
      return Result.failure(toApplicationError({ kind: 'invalidActionTransformStructure', errors: blockers }))
    }
    const editable = Result.mapError(editablePackageFromPackage(pkg), toApplicationError)
    return Result.flatMap(editable, (own) => {
      const result = { packageId: pkg.id, base: present, edited: next }
      const after = Result.flatMap(EditablePackage.updateActionTransform(own, next), (changed) =>
        commitPackageMutation(project, pkg.id, { edit: changed, result }),
      )
      return Result.map(Result.mapError(after, toApplicationError), (changed) => ({
        project: withConvertedArguments(changed, result),
        result,
      }))
    })
  }

/** What calls in all packages state for a parameter takes its new type, as far as it can be read there. */
function withConvertedArguments(project: Project, { packageId, base, edited }: StoredTransformEdit): Project {
  const typesBefore = new Map(base.parameters.toArray().map(({ name, type }) => [name, type]))
  const changed = edited.parameters.toArray().filter(({ name, type }) => (typesBefore.get(name) ?? type) !== type)
  if (changed.length === 0) return project
  const types = new Map(changed.map(({ name, type }) => [name, type]))
  const target = TransformTarget.selected(packageId, edited.id)
  return Array.from(project).reduce((current, pkg) => {
    if (!pkg.isEditable) return current
    const converted = mapPackageCalls(pkg, (call) => {
      if (!TransformTarget.equals(call.target, target)) return call
      const args = mapIfChanged(call.arguments, (argument) => {
        const { source, parameterName } = argument
        const type = types.get(parameterName)
        if (source.kind !== 'static' || type === undefined) return argument
        return withMembers(argument, { source: withMembers(source, { value: convertedValue(source.value, type) }) })
      })
      return args === call.arguments ? call : { ...call, arguments: args }
    })
    return Result.unwrapInvariant(current.withReplacedPackage(converted), 'the project holds its packages')
  }, project)
}

/** Two edits in a row of the same place, as one: what was changed and taken back leaves what others have put there. */
export function joinedTransformEdit(
  first: StoredTransformEdit | undefined,
  second: StoredTransformEdit | undefined,
): StoredTransformEdit | undefined {
  if (first === undefined || second === undefined || first.edited !== second.base) return undefined
  const place = changedPlace(first)
  return place !== undefined && place === changedPlace(second) ? { ...second, base: first.base } : undefined
}

/** The only one that the edit changes. With several, or after others have come or gone, each edit tells more by itself. */
function changedPlace({ base, edited }: TransformEdit): string | undefined {
  const [before, after] = [placesOf(base), placesOf(edited)]
  const [place, ...others] = [...after.keys()].filter((key) => after.get(key) !== before.get(key))
  return before.size === after.size && others.length === 0 ? place : undefined
}

const placesOf = ({ name, importedResourceRefs, parameters, outputs }: ActionTransform): ReadonlyMap<string, unknown> =>
  new Map<string, unknown>([
    ['name', name],
    ['imports', importedResourceRefs],
    ...parameters.toArray().map((parameter, index) => [`parameter ${index}`, parameter] as const),
    ...outputs.map((output, index) => [`output ${index}`, output] as const),
  ])

export const replayOfTransformEdit =
  ({ packageId, ...edit }: StoredTransformEdit) =>
  (project: Project, catalog: Catalog): Result<Project, unknown> => {
    const pkg = project.getPackage(packageId)
    if (pkg === undefined) return Result.failure(CoreError.notFound('Package', packageId))
    return Result.flatMap(editActionTransform(edit)({ project, pkg, catalog }), (value) =>
      commitPackageMutation(project, packageId, value),
    )
  }
