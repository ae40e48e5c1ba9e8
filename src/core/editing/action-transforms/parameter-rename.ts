/*
 * Renames a parameter of a transform and carries the new name into the calls in all packages of
 * the project. The command first tries the rename on the transform alone and looks for new
 * blockers; only then does it rewrite the packages one after the other, each on top of the project
 * from the step before. One function that renames the arguments of a call is passed down to master
 * data, player data, transforms and domain types. Unchanged parts are told by identity on the way,
 * so helpers have to return the same object when they change nothing.
 */
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { introducedTransformSaveBlockers } from '#core/model/action-transforms/save-blockers.ts'
import type { ActionTransformOutput } from '#core/model/action-transforms/transform-output.ts'
import { ActionTransformParameterCollection } from '#core/model/action-transforms/transform-parameter.ts'
import { collectTransformStructuralIssues } from '#core/model/action-transforms/transform-structure.ts'
import { TransformCall, TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import { editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { updateProjectPackage } from '#core/model/project/edits/project-revisions.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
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
import { withSuitedConditions } from './condition-changes.ts'

/**
 * What the user asks for; the name is still unchecked here, unlike in the renaming that is passed
 * on later.
 */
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
  ({ project, pkg }) => {
    const present = pkg.actionTransforms.get(transformId)
    if (present === undefined) return refused(CoreError.notFound('ActionTransform', transformId))
    // Surrounding blanks do not count as part of the name. Past this check only the validated
    // value is used.
    const name = TransformParameterName.create(to.trim())
    if (name.kind === 'failure') {
      const cause = nameValidationCause(name.error)
      return Result.failure(typedValidationError({ field: 'name', code: 'invalidName', cause }))
    }
    // The package id goes along because calls in other packages point at the transform by package
    // and transform together.
    const renaming = { packageId: pkg.id, transformId, from, to: name.value }
    // Asked before the rename, which would otherwise find no parameter and quietly change nothing.
    if (!present.parameters.hasName(from)) return refused(CoreError.notFound('TransformParameter', from))
    // Serves the check alone. The version that is stored is made in the loop, when its own package
    // has its turn.
    const renamed = withRenamedParameter(present, renaming)
    // Compares with the transform before the rename, so the question is what this rename adds.
    // Taking the name of another parameter, say count to bonus, ends here.
    const blockers = introducedTransformSaveBlockers(present, renamed, collectTransformStructuralIssues(renamed))
    if (blockers.length > 0) return refused({ kind: 'invalidActionTransformStructure', errors: blockers })
    // Collects the new revisions. The loop itself goes over the project as it was, so replacing a
    // package does not disturb it.
    let edited = project
    for (const holder of project) {
      const changed = withRenamedArguments(holder, renaming)
      // Only packages that come back as another object have to be editable; the others are left
      // out before that question is put.
      if (changed === holder) continue
      const own = editablePackageFromPackage(holder)
      // One locked caller stops the whole rename, and the revisions in edited are dropped with it.
      // The package in the error tells where that call is.
      if (own.kind === 'failure') {
        return Result.failure(
          ApplicationErrorMapping.typedValidation('name', 'transformParameterCalledElsewhere', {
            ...holder.toRef(),
          }),
        )
      }
      const updated = updateProjectPackage(edited, holder.id, changed)
      if (updated.kind === 'failure') return refused(updated.error)
      // The next package must be put into this project, or the revisions made so far would be
      // lost.
      edited = updated.value
    }
    return Result.success({ project: edited, result: undefined })
  }

const refused = (error: Parameters<typeof toApplicationError>[0]): Result<never, ApplicationError> =>
  Result.failure(toApplicationError(error))

/**
 * The checked form of the request, with the owner of the transform added. Each package gets the
 * same one, also those that only call the transform.
 */
type Renaming = {
  readonly packageId: PackageId
  readonly transformId: ActionTransformId
  readonly from: TransformParameterName
  readonly to: TransformParameterName
}

/** The transform with the name wherever it reads its own parameter. */
export function withRenamedParameter(
  transform: ActionTransform,
  { from, to }: Pick<Renaming, 'from' | 'to'>,
): ActionTransform {
  const parameters = transform.parameters.toArray()
  // Of two that share the name the first one is meant.
  const index = parameters.findIndex(({ name }) => name === from)
  // Used for mappings, conditions and argument sources alike, since all of them name the parameter
  // in sourceParameter. A reader of another parameter comes back as the same object.
  const inSource = <Reader extends { readonly sourceParameter?: TransformParameterName }>(reader: Reader): Reader =>
    reader.sourceParameter === from ? { ...reader, sourceParameter: to } : reader
  // The parameter is replaced by position but its readers by name. With two parameters called
  // count, only the first is renamed to amount, and whatever read count then reads amount.
  return {
    ...transform,
    parameters: ActionTransformParameterCollection.of(
      parameters.map((parameter, position) => (position === index ? { ...parameter, name: to } : parameter)),
    ),
    outputs: mapIfChanged(transform.outputs, (output): ActionTransformOutput => {
      if (output.kind === 'direct') {
        return withMembers(output, {
          parameterMappings: mapIfChanged(output.parameterMappings, (mapping) =>
            mapping.kind === 'parameter' ? inSource(mapping) : mapping,
          ),
          conditions: mapIfChanged(output.conditions, inSource),
        })
      }
      // The source is looked at and not parameterName, which is a name of the called transform and
      // must not follow this rename.
      const args = mapIfChanged(output.invocation.arguments, (argument) =>
        argument.source.kind === 'parameter' ? withMembers(argument, { source: inSource(argument.source) }) : argument,
      )
      return withMembers(output, { invocation: withMembers(output.invocation, { arguments: args }) })
    }),
  }
}

/**
 * The least that a call must have for its arguments to be renamed. The kinds of call differ in
 * their other members, and the generic functions below keep those in the type.
 */
type Call = {
  readonly target: TransformTarget
  readonly arguments: readonly { readonly parameterName: TransformParameterName }[]
}

/** The package with the new name in every call of the transform, and in the transform itself. */
function withRenamedArguments(pkg: Package, renaming: Renaming): Package {
  const { packageId, transformId, from, to } = renaming
  const target = TransformTarget.selected(packageId, transformId)
  // Looks only at the arguments of the call it is given; finding calls, also nested ones, is left
  // to whoever applies it.
  function inCall<Calling extends Call>(call: Calling): Calling {
    // Arguments of other transforms may have the same name, so the target decides and not the name
    // alone.
    if (!TransformTarget.equals(call.target, target)) return call
    const args = mapIfChanged(call.arguments, (argument) =>
      argument.parameterName === from ? { ...argument, parameterName: to } : argument,
    )
    // A call that does not hand over the parameter goes back unchanged, so that its holder need
    // not count as changed.
    return args === call.arguments ? call : { ...call, arguments: args }
  }
  // Calls can sit in these four collections. A new place for calls has to be added here, or its
  // arguments would keep the old name and no longer reach the parameter.
  return pkg.withFields({
    masterDataResources: pkg.masterDataResources.mapRevisions((resource) =>
      MasterDataResource.mapCalls(resource, inCall),
    ),
    userDataResources: pkg.userDataResources.mapRevisions((resource) => withDecodedCalls(resource, inCall)),
    actionTransforms: pkg.actionTransforms.mapRevisions((transform) => {
      // Both ids are needed, as a transform in another package may have the same id.
      const isRenamed = pkg.id === packageId && transform.id === transformId
      // The conditions are suited against the transform before the rename, so both versions are
      // handed over. Transforms that merely call the renamed one skip this step.
      const own = isRenamed ? withSuitedConditions(withRenamedParameter(transform, renaming), transform) : transform
      // Comes after the transform's own rename and applies to each transform of the package, since
      // any of them may delegate to the renamed one. Direct outputs hold no call.
      const outputs = mapIfChanged(own.outputs, (output) =>
        output.kind === 'delegation' ? withMembers(output, { invocation: inCall(output.invocation) }) : output,
      )
      return withMembers(own, { outputs })
    }),
    domainTypes: pkg.domainTypes.mapRevisions((type) => withLaidCalls(type, inCall)),
  })
}

/**
 * Player data keeps its calls as entries of transformDecode bindings; other kinds of binding pass
 * through untouched.
 */
function withDecodedCalls(
  resource: UserDataResource,
  inCall: <Calling extends Call>(call: Calling) => Calling,
): UserDataResource {
  const bindings = resource.declaredBindings.toArray()
  const mapped = mapIfChanged(bindings, (binding) =>
    binding.kind === 'transformDecode'
      ? withMembers(binding, { entries: mapIfChanged(binding.entries, inCall) })
      : binding,
  )
  // The collection is built anew only when a binding has changed; otherwise the resource itself
  // goes back and counts as unchanged.
  return mapped === bindings ? resource : { ...resource, declaredBindings: ValueBindingCollection.of(mapped) }
}

function withLaidCalls(type: DomainType, inCall: <Calling extends Call>(call: Calling) => Calling): DomainType {
  // Local types are left as they are; the transforms laid over action properties are read from the
  // other kinds only.
  if (type.kind === 'local') return type
  let { actionPropertyTransforms } = type
  // The array is taken from the original collection, so replacing entries in the variable does not
  // affect the loop.
  for (const transform of actionPropertyTransforms.toArray()) {
    // Goes through the invocation with all calls nested in its arguments, so an outer call of
    // another transform can stay while the inner one is renamed.
    const invocation = TransformCall.mapCalls(transform.invocation, inCall)
    if (invocation === transform.invocation) continue
    // Stored under the same property id, so the entry is replaced and not doubled.
    actionPropertyTransforms = actionPropertyTransforms.withUpserted(
      { ...transform, invocation },
      transform.targetPropertyId,
    )
  }
  // Without a hit the variable still holds the original collection, which gives withMembers
  // nothing new to set.
  return withMembers(type, { actionPropertyTransforms })
}
