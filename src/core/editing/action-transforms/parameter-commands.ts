/*
 * Renames or removes a parameter of a transform together with the arguments that calls in the
 * whole project hand over for it. Both commands describe their change as two functions, one for
 * the transform and one for an argument, and leave the rest to one shared routine. That routine
 * checks the changed transform first, then goes through the packages and collects the new
 * revisions in a project value. The project is handed back only when every step succeeds, so a
 * refusal leaves no half-made change behind.
 */
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { introducedTransformSaveBlockers } from '#core/model/action-transforms/save-blockers.ts'
import type { ActionTransformOutput } from '#core/model/action-transforms/transform-output.ts'
import { ActionTransformParameterCollection } from '#core/model/action-transforms/transform-parameter.ts'
import { collectTransformStructuralIssues } from '#core/model/action-transforms/transform-structure.ts'
import { TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import { editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import { mapPackageCalls, type PackageCall } from '#core/model/packages/package-calls.ts'
import type { PackageCommand, PackageCommandContext } from '#core/model/project/edits/package-command.ts'
import { updateProjectPackage } from '#core/model/project/edits/project-revisions.ts'
import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import {
  ApplicationErrorMapping,
  nameValidationCause,
  toApplicationError,
} from '#core/values/errors/application-error-mapping.ts'
import { CoreError } from '#core/values/errors/core-error.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { withConvertedConditions } from './condition-changes.ts'

type ParameterToRename = {
  readonly transformId: ActionTransformId
  readonly from: TransformParameterName
  /** As it was typed. */
  readonly to: string
}

/**
 * Calls hand their arguments over by name. Those in all packages of the project take the new one, and one that nobody can
 * edit refuses it: its argument would be lost.
 */
export const renameTransformParameter =
  ({ transformId, from, to }: ParameterToRename): PackageCommand<undefined, ApplicationError> =>
  (question) => {
    // Blanks around the typed name are dropped before the check, so " amount " becomes "amount",
    // while "1 a" is refused. This happens before the project is looked at.
    const name = TransformParameterName.create(to.trim())
    if (name.kind === 'failure') {
      const cause = nameValidationCause(name.error)
      return Result.failure(typedValidationError({ field: 'name', code: 'invalidName', cause }))
    }
    return changeWithCalls(question, {
      transformId,
      parameter: from,
      changeTransform: (transform) => withRenamedParameter(transform, { from, to: name.value }),
      // Only the name of the argument changes; its source stays as it is.
      changeArgument: (argument) => ({ ...argument, parameterName: name.value }),
    })
  }

/** Calls in all packages no longer hand it over; one that nobody can edit refuses, since nobody could mend it. */
export const removeTransformParameter =
  ({
    transformId,
    parameter,
  }: Pick<ParameterChange, 'transformId' | 'parameter'>): PackageCommand<undefined, ApplicationError> =>
  (question) =>
    changeWithCalls(question, {
      transformId,
      parameter,
      changeTransform(transform) {
        const parameters = transform.parameters.toArray()
        // The index is never -1 here, because the caller has made sure that the name exists. With
        // -1, toSpliced would take away the last parameter instead.
        const index = parameters.findIndex(({ name }) => name === parameter)
        return { ...transform, parameters: ActionTransformParameterCollection.of(parameters.toSpliced(index, 1)) }
      },
      // Undefined stands for an argument that is dropped from its call.
      changeArgument: () => undefined,
    })

type ParameterChange = {
  readonly transformId: ActionTransformId
  /**
   * The name before the change, by which the arguments in calls are found.
   */
  readonly parameter: TransformParameterName
  readonly changeTransform: (transform: ActionTransform) => ActionTransform
  /** Nothing takes the argument away. */
  readonly changeArgument: <Argument extends PackageCall['arguments'][number]>(
    argument: Argument,
  ) => Argument | undefined
}

/**
 * Makes the change in the package that owns the transform and in each package that calls it. The
 * order matters: the parameter must exist before the change functions run, and the structure is
 * checked before any package is touched.
 */
function changeWithCalls(
  { project, pkg }: PackageCommandContext,
  change: ParameterChange,
): ReturnType<PackageCommand<undefined, ApplicationError>> {
  const { transformId, parameter, changeTransform } = change
  const present = pkg.actionTransforms.get(transformId)
  if (present === undefined) return refused(CoreError.notFound('ActionTransform', transformId))
  if (!present.parameters.hasName(parameter)) return refused(CoreError.notFound('TransformParameter', parameter))
  // The transform before the change goes along, so that its conditions can be brought in line with
  // the changed parameters.
  const changed = withConvertedConditions(changeTransform(present), present)
  // The present transform is handed in too, as the question is which blockers this change
  // introduces.
  const blockers = introducedTransformSaveBlockers(present, changed, collectTransformStructuralIssues(changed))
  if (blockers.length > 0) return refused({ kind: 'invalidActionTransformStructure', errors: blockers })
  let edited = project
  // The loop reads the project as it was, while new revisions go into edited. Each package has one
  // id and is visited once, so no revision is based on an outdated holder.
  for (const holder of project) {
    const next = withChangedCalls(holder, pkg.id, change, holder.id === pkg.id ? changed : undefined)
    // Unchanged packages are recognised by identity. They are passed over before the check for
    // editing, so a locked package that has no affected call does not refuse the change.
    if (next === holder) continue
    const own = editablePackageFromPackage(holder)
    if (own.kind === 'failure') {
      // The error names the calling package, so that the user can see where the call sits.
      // Revisions collected so far are simply given up with edited.
      return Result.failure(
        ApplicationErrorMapping.typedValidation('name', 'transformParameterCalledElsewhere', { ...holder.toRef() }),
      )
    }
    // Builds on the project of the previous round; starting from project again would lose the
    // packages changed before.
    const updated = updateProjectPackage(edited, holder.id, next)
    if (updated.kind === 'failure') return refused(updated.error)
    edited = updated.value
  }
  return Result.success({ project: edited, result: undefined })
}

/**
 * The never in the result lets it be returned wherever a command result is expected.
 */
const refused = (error: Parameters<typeof toApplicationError>[0]): Result<never, ApplicationError> =>
  Result.failure(toApplicationError(error))

/** The transform with the name wherever it reads its own parameter. */
export function withRenamedParameter(
  transform: ActionTransform,
  { from, to }: { readonly from: TransformParameterName; readonly to: TransformParameterName },
): ActionTransform {
  const parameters = transform.parameters.toArray()
  // Of two that share the name the first one is meant.
  const index = parameters.findIndex(({ name }) => name === from)
  // Hands back the same object when it reads another parameter, which lets the surrounding lists
  // be recognised as unchanged.
  const inSource = <Reader extends { readonly sourceParameter?: TransformParameterName }>(reader: Reader): Reader =>
    reader.sourceParameter === from ? { ...reader, sourceParameter: to } : reader
  return {
    ...transform,
    parameters: ActionTransformParameterCollection.of(
      parameters.map((parameter, position) => (position === index ? { ...parameter, name: to } : parameter)),
    ),
    outputs: mapIfChanged(transform.outputs, (output): ActionTransformOutput => {
      // A direct output reads parameters in its mappings and in its conditions; static values and
      // placeholders name none.
      if (output.kind === 'direct') {
        return withMembers(output, {
          parameterMappings: mapIfChanged(output.parameterMappings, (mapping) =>
            mapping.kind === 'parameter' ? inSource(mapping) : mapping,
          ),
          conditions: mapIfChanged(output.conditions, inSource),
        })
      }
      // Here the transform calls another one. Only the source is its own parameter; parameterName
      // belongs to the called transform. When times becomes n, an argument count that reads times
      // still is called count.
      const args = mapIfChanged(output.invocation.arguments, (argument) =>
        argument.source.kind === 'parameter' ? withMembers(argument, { source: inSource(argument.source) }) : argument,
      )
      return withMembers(output, { invocation: withMembers(output.invocation, { arguments: args }) })
    }),
  }
}

/** The package with the change in every call of the transform, and with the changed transform when that is its own. */
function withChangedCalls(
  pkg: Package,
  ownerId: PackageId,
  { transformId, parameter, changeArgument }: ParameterChange,
  changed: ActionTransform | undefined,
): Package {
  const target = TransformTarget.selected(ownerId, transformId)
  // The changed transform goes in before the calls are mapped. Its own outputs may hold calls too,
  // and putting it in afterwards would overwrite what was changed in them.
  const own =
    changed === undefined
      ? pkg
      : pkg.withFields({ actionTransforms: pkg.actionTransforms.withUpserted(changed, transformId) })
  return mapPackageCalls(own, (call) => {
    // The target is compared by package and transform, so an equally named argument of another
    // transform keeps its name.
    if (!TransformTarget.equals(call.target, target)) return call
    // Without the argument the very same call goes back, so that a package with nothing to change
    // can stay the same object.
    if (!call.arguments.some(({ parameterName }) => parameterName === parameter)) return call
    // Every argument with the name is changed, and the empty list drops it when the change gives
    // undefined. Removing bonus from count and bonus leaves count alone.
    const args = call.arguments.flatMap((argument) =>
      argument.parameterName === parameter ? (changeArgument(argument) ?? []) : [argument],
    )
    return { ...call, arguments: args }
  })
}
