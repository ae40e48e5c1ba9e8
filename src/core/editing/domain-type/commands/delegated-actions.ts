/*
 * Adds, changes and removes the delegated actions of a type. Input from a form is turned into a
 * checked action, which is then written into the type through withDomainType. An update first asks
 * whether the action is inherited, by looking at the resolved type: an inherited action accepts
 * changed parameter values, kept in a copy under the same stable key, while an own action can also
 * be renamed or pointed at another target. Updates that change no value hand back the object they
 * were given.
 */
import {
  DelegatedAction,
  type DelegatedActionDto,
  DelegatedActionMethodName,
  DelegatedActionOrigin,
  type ParameterOverride,
} from '#core/model/domain-types/actions/delegated-action.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import {
  addDelegatedAction,
  removeDelegatedAction,
  replaceDelegatedAction,
} from '#core/model/domain-types/domain-type-edits.ts'
import type { PackageCommandContext } from '#core/model/project/edits/package-command.ts'
import type { HeldDelegatedAction } from '#core/model/project/types/resolved-type.ts'
import { ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import {
  type MappableError,
  restoreFailureOf,
  toApplicationError,
} from '#core/values/errors/application-error-mapping.ts'
import type { RestoreError } from '#core/values/errors/restore-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type DomainTypeCommand, resolvedTypeOf, withDomainType } from './command-input.ts'

/** As a form holds it: names and IDs are checked by the command. */
export type DelegatedActionInput = {
  /**
   * Follows the stored form member by member, with plain strings in place of checked names and
   * IDs, so a new member of the stored form shows up here too.
   */
  readonly [Member in keyof DelegatedActionDto]: Member extends 'parameterOverrides'
    ? readonly ParameterOverride[]
    : Member extends 'targetResource'
      ? { readonly [Field in keyof DelegatedActionDto['targetResource']]: string }
      : string
}

/** One parameter gets its value, or gives back the value that it has from elsewhere. */
export type ParameterOverrideChange = {
  readonly parameterName: KvxActionParameterName
  /**
   * Null takes the override away, so that the value from elsewhere counts again.
   */
  readonly source: ParameterOverride['source'] | null
}

/**
 * The kinds are kept apart because an inherited action accepts just the last one.
 */
export type DelegatedActionUpdate =
  | { readonly kind: 'rename'; readonly methodName: string }
  | ({ readonly kind: 'retarget' } & Pick<DelegatedActionInput, 'targetResource' | 'targetActionKey'>)
  /** Parameters that it does not name stay as they are. */
  | { readonly kind: 'overrides'; readonly parameterOverrides: readonly ParameterOverrideChange[] }

export const addDelegatedActionInPackage =
  ({
    typeId,
    action: input,
  }: {
    readonly typeId: DomainTypeId
    readonly action: DelegatedActionInput
  }): DomainTypeCommand<string> =>
  (context) => {
    // The input is checked before the type is touched, since the stable key needed for the lookup
    // below comes from the checked action.
    const entered = actionFrom(input)
    return Result.flatMap(entered, (action) => {
      // An action with the key of an inherited one is refused, because an entry under that key is
      // how an extension states changed values of the inherited action.
      const edited = withDomainType(context.pkg, typeId, (type) =>
        inheritedActionOf(context, typeId, action.stableKey) === undefined
          ? mapped(addDelegatedAction(type, action))
          : Result.failure(inheritedAction('add', action.stableKey)),
      )
      return Result.map(edited, (edit) => ({ edit, result: action.stableKey }))
    })
  }

type ActionToUpdate = {
  readonly typeId: DomainTypeId
  /**
   * The key before the update; a retarget can give the action another one.
   */
  readonly targetStableKey: string
  readonly update: DelegatedActionUpdate
}

/** Gives the key of the action, which follows from its target. */
export const updateDelegatedActionInPackage =
  ({ typeId, targetStableKey, update }: ActionToUpdate): DomainTypeCommand<string> =>
  (context) => {
    // Set inside the callback below and read after it. It keeps the old key for an inherited
    // action, which cannot get another target.
    let stableKey = targetStableKey
    const edited = withDomainType(context.pkg, typeId, (type) => {
      // This comes before the lookup among own actions, because the copy with an extension's
      // changed values is stored there under the same key. Taken for an own action, it could be
      // renamed or retargeted.
      const inherited = inheritedActionOf(context, typeId, targetStableKey)
      if (inherited !== undefined) return withInheritedOverrides(type, inherited, update)
      const own = type.delegatedActions.get(targetStableKey)
      if (own === undefined) return Result.failure(ApplicationError.notFound('DelegatedAction', targetStableKey))
      return Result.flatMap(updatedAction(own, update), (action) => {
        stableKey = action.stableKey
        // Checked when the key changes, so that a retarget cannot land on the key of an inherited
        // action.
        const isTaken = stableKey !== targetStableKey && inheritedActionOf(context, typeId, stableKey) !== undefined
        return isTaken
          ? Result.failure(inheritedAction('add', stableKey))
          : mapped(replaceDelegatedAction(type, targetStableKey, action))
      })
    })
    return Result.map(edited, (edit) => ({ edit, result: stableKey }))
  }

/** For an action that comes from the source of an extension, this takes back what the extension has changed. */
export const removeDelegatedActionInPackage =
  ({ typeId, stableKey }: { readonly typeId: DomainTypeId; readonly stableKey: string }): DomainTypeCommand =>
  ({ pkg }) => {
    const edited = withDomainType(pkg, typeId, (type) => Result.success(removeDelegatedAction(type, stableKey)))
    return Result.map(edited, (edit) => ({ edit, result: undefined }))
  }

/**
 * Searches the resolved type, because an inherited action that the extension has not changed is
 * missing from the type's own map.
 */
const inheritedActionOf = (
  context: PackageCommandContext,
  typeId: DomainTypeId,
  stableKey: string,
): HeldDelegatedAction | undefined =>
  resolvedTypeOf(context, typeId).delegatedActions.find(
    ({ origin, authored }) => DelegatedActionOrigin.isInherited(origin) && authored.stableKey === stableKey,
  )

/** An extension states only the values that it changes, in a copy of the action. */
function withInheritedOverrides(
  type: DomainType,
  { authored }: HeldDelegatedAction,
  update: DelegatedActionUpdate,
): Result<DomainType, ApplicationError> {
  const { stableKey } = authored
  if (update.kind !== 'overrides') return Result.failure(inheritedAction('update', stableKey))
  const own = type.delegatedActions.get(stableKey)
  // Starts from the overrides of the extension's copy, not from those of the inherited action, so
  // that values which were not changed here are not written down as changes.
  const parameterOverrides = changedOverrides(own?.parameterOverrides ?? [], update.parameterOverrides)
  // With x as the sole override in the copy, a change of x to null leaves an empty list. The copy
  // then goes, and the inherited action counts unchanged.
  if (parameterOverrides.length === 0) return Result.success(removeDelegatedAction(type, stableKey))
  // Method name and target are taken afresh from the inherited action; just the overrides are the
  // extension's own.
  return Result.flatMap(actionFrom({ ...DelegatedAction.toSnapshotDto(authored), parameterOverrides }), (copy) => {
    if (own === undefined) return mapped(addDelegatedAction(type, copy))
    return DelegatedAction.hasSameOverridesAs(own, copy)
      ? Result.success(type)
      : mapped(replaceDelegatedAction(type, stableKey, copy))
  })
}

function updatedAction(
  action: DelegatedAction,
  update: DelegatedActionUpdate,
): Result<DelegatedAction, ApplicationError> {
  const stored = DelegatedAction.toSnapshotDto(action)
  switch (update.kind) {
    case 'rename':
      return Result.map(methodNameFrom(update.methodName), (name) => DelegatedAction.withMethodName(action, name))
    case 'retarget':
      // The restored action serves to check the new target and to work out its key. With an
      // unchanged key the action itself is returned; otherwise the checked target is put into the
      // present action.
      return Result.map(actionFrom({ ...stored, ...update }), ({ targetResource, targetActionKey, stableKey }) =>
        stableKey === action.stableKey
          ? action
          : DelegatedAction.withTargetResource(action, targetResource, targetActionKey),
      )
    case 'overrides': {
      const parameterOverrides = changedOverrides(action.parameterOverrides, update.parameterOverrides)
      // Returning the same object for equal overrides keeps an update without effect from counting
      // as an edit.
      return Result.map(actionFrom({ ...stored, parameterOverrides }), (changed) =>
        DelegatedAction.hasSameOverridesAs(action, changed) ? action : changed,
      )
    }
    default:
      return assertNever(update)
  }
}

function changedOverrides(
  overrides: readonly ParameterOverride[],
  changes: readonly ParameterOverrideChange[],
): readonly ParameterOverride[] {
  // A map keeps one value for each parameter and remembers the order. From a=1, b=2 and the
  // changes a=3, c=4, b=null come a=3, c=4: a keeps its place, c goes to the end and b is dropped.
  const sources = new Map(overrides.map(({ parameterName, source }) => [parameterName, source]))
  for (const { parameterName, source } of changes) {
    // Deleting a parameter that has no override does nothing. If a parameter is named twice, the
    // later change wins.
    if (source === null) sources.delete(parameterName)
    else sources.set(parameterName, source)
  }
  return Array.from(sources, ([parameterName, source]) => ({ parameterName, source }))
}

function actionFrom({
  methodName,
  targetActionKey,
  targetResource,
  parameterOverrides,
}: DelegatedActionInput): Result<DelegatedAction, ApplicationError> {
  // The name is checked by itself first, so that its error points at the field methodName; the
  // rest goes through restore, whose errors carry a path.
  return Result.flatMap(methodNameFrom(methodName), (name) =>
    Result.mapError(
      DelegatedAction.restore({ methodName: name, targetActionKey, targetResource, parameterOverrides }),
      inputError,
    ),
  )
}

/**
 * NFKC turns compatibility forms into the usual characters, so a name typed in full-width letters
 * is stored like the same name in ordinary ones. Spaces around it are dropped.
 */
const methodNameFrom = (typed: string): Result<DelegatedActionMethodName, ApplicationError> =>
  Result.mapError(DelegatedActionMethodName.create(typed.normalize('NFKC').trim()), (error) => ({
    ...toApplicationError(error),
    field: 'methodName',
  }))

function inputError(error: RestoreError): ApplicationError {
  // A resource ID gets a field name and a code of its own, wherever it sits in the path. Another
  // path is joined with dots, so targetResource followed by x becomes targetResource.x.
  const isResourceId = error.path.includes('resourceId')
  return typedValidationError({
    field: isResourceId ? 'resourceId' : error.path.join('.'),
    code: isResourceId ? 'invalidDelegatedActionField.resourceId' : 'delegatedActionInput.invalidValue',
    cause: {
      kind: isResourceId ? 'invalidDelegatedActionField' : 'delegatedActionInput',
      failure: restoreFailureOf(error),
    },
  })
}

/**
 * Both refusals share one code; the operation in the context tells them apart.
 */
const inheritedAction = (operation: 'add' | 'update', stableKey: string): ApplicationError =>
  typedValidationError({ code: 'domainType.inheritedActionKept', context: { operation, stableKey } })

const mapped = <T>(result: Result<T, MappableError>): Result<T, ApplicationError> =>
  Result.mapError(result, toApplicationError)
