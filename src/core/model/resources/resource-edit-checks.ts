/*
 * Compares an edited master data resource with its previous state and reports only the faults that
 * the edit adds, so that old ones do not block other work. Model bindings, programs, action
 * property groups and ZUQ mounts are each checked on their own, and the lists are joined in a
 * fixed order. To tell old faults from new ones, a check must know which earlier part an edited
 * part continues. A caller can settle that through a correspondence; what it leaves out is matched
 * here by scope, call or field name.
 */
import { ActionProgram } from '#core/model/bindings/action-program.ts'
import {
  type ArgumentCorrespondence,
  addedDuplicateArguments,
} from '#core/model/bindings/checks/argument-duplicates.ts'
import type { BindingStructuralError } from '#core/model/bindings/checks/structural-error.ts'
import {
  matchedInvocations,
  type ResourcePropertySource,
  type TransformInvocation,
} from '#core/model/bindings/transform-invocation.ts'
import type { BindingCorrespondence } from '#core/model/bindings/value-binding-collection.ts'
import { addedFaults, addedTexts } from '#core/values/collections/occurrence-matching.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { Result } from '#core/values/result.ts'
import {
  type ActionPropertyBindings,
  materializedRequestBindings,
  type ProgramScope,
  type ProgramSite,
} from './master-data/program-scopes.ts'
import { type ActionPropertyError, collectActionPropertyStructuralErrors } from './master-data/resource-structure.ts'
import { presentZuqMountName, type ZuqMountError, ZuqMountLink } from './master-data/zuq-mount-link.ts'
import { MasterDataResource } from './master-data-resource.ts'
import {
  assertSameResource,
  type InvalidResourceStructure,
  ResourceError,
  type ResourceStructuralError,
} from './resource-error.ts'

/** What the parts of an edited program continue. */
export type ProgramCorrespondence = {
  /**
   * Read only when the new program is concrete; the two lists below are read only when it consists
   * of transform calls.
   */
  readonly requestBindings?: BindingCorrespondence | undefined
  /** For each call of a transform the previous one. */
  readonly invocations?: readonly (TransformInvocation | undefined)[] | undefined
  /** For each call what its arguments continue. */
  readonly arguments?: readonly (ArgumentCorrespondence<ResourcePropertySource> | undefined)[] | undefined
}

/**
 * An entry without `previous` is a statement too: the group is new, and no earlier program is
 * looked up for it.
 */
export type GroupCorrespondence = ProgramCorrespondence & { readonly previous?: ActionPropertyBindings | undefined }

/** What the parts of an edited resource continue, as a save has settled it. Parts that are left out are matched here. */
export type AuthoringCorrespondence = {
  readonly rootBindings?: BindingCorrespondence | undefined
  /**
   * Settles only the parts of the program. Which program came before is still found by scope, as
   * there is no `previous` here.
   */
  readonly rootProgram?: ProgramCorrespondence | undefined
  /** For each action property group. */
  readonly groups?: readonly GroupCorrespondence[] | undefined
  /** For each ZUQ mount the position of the previous one. */
  readonly mounts?: readonly (number | undefined)[] | undefined
}

type AuthoringError = BindingStructuralError | ResourceStructuralError

/** Refuses a candidate with faults that the resource did not have; its old ones do not stop other edits. */
export function admitAuthoringUpdate(
  previous: MasterDataResource,
  candidate: MasterDataResource,
  correspondence?: AuthoringCorrespondence,
): Result<MasterDataResource, InvalidResourceStructure> {
  // Comes first because the faults of another resource would excuse new ones in the candidate.
  assertSameResource(previous, candidate)
  const errors = authoringMutationErrors(previous, candidate, correspondence)
  return errors.length === 0 ? Result.success(candidate) : Result.failure(ResourceError.invalidStructure(errors))
}

/** The faults that an edit adds; without a previous resource all count. */
export function authoringMutationErrors(
  previous: MasterDataResource | undefined,
  candidate: MasterDataResource,
  { rootBindings, rootProgram, groups, mounts }: AuthoringCorrespondence = {},
): readonly AuthoringError[] {
  const sites = previous === undefined ? [] : MasterDataResource.programScopes(previous)
  // Scopes are objects, and a Map would compare them by identity, so their text form serves as the
  // key.
  const previousPrograms = new Map(sites.map(({ scope, program }) => [scopeKey(scope), program]))
  const programErrors = ({ scope, program, actionPropertyIndex }: ProgramSite) => {
    // `groups` is read by the position of the group in the candidate, so it must follow the order
    // of the candidate's groups and not that of the previous resource.
    const group = actionPropertyIndex === undefined ? undefined : groups?.[actionPropertyIndex]
    // A given group entry has the last word, even when it names no previous group. Only without
    // one does the program at the same scope count as the earlier state.
    return programMutationErrors({
      previous: group === undefined ? previousPrograms.get(scopeKey(scope)) : group.previous?.program,
      next: program,
      scope,
      correspondence: scope.kind === 'rootProgram' ? rootProgram : group,
    })
  }
  return [
    ...candidate.declaredBindings.collectStructuralMutationErrors(
      previous?.declaredBindings,
      'masterData',
      rootBindings,
    ),
    ...MasterDataResource.programScopes(candidate).flatMap(programErrors),
    ...groupMutationErrors(previous, candidate),
    ...mountMutationErrors(previous?.resourceLinks.zuqMounts ?? [], candidate.resourceLinks.zuqMounts, mounts),
  ]
}

export type ProgramEdit = {
  readonly previous: ActionProgram | undefined
  /**
   * Undefined when there is no program at the place after the edit; then no fault is reported.
   */
  readonly next: ActionProgram | undefined
  readonly scope: ProgramScope
  readonly correspondence?: ProgramCorrespondence | undefined
}

export function programMutationErrors({
  previous,
  next,
  scope,
  correspondence = {},
}: ProgramEdit): readonly ResourceStructuralError[] {
  // An equal program cannot have gained a fault, so the parts need no matching.
  if (next === undefined || (previous !== undefined && ActionProgram.equals(previous, next))) return []
  if (next.kind === 'concrete') {
    // A path conflict stays an error of its own and only gains the scope. Other binding errors are
    // wrapped twice, first as a request issue and then as a program issue.
    return next.requestBindings
      .collectStructuralMutationErrors(
        materializedRequestBindings(previous),
        'masterData',
        correspondence.requestBindings,
      )
      .map((cause) =>
        cause.code === 'bindingPathConflict'
          ? { ...cause, scope }
          : { code: 'actionProgramIssue', scope, cause: { code: 'actionRequestIssue', cause } },
      )
  }
  const invocations = ActionProgram.transformInvocations(next)
  // Holds for each new call the one that it continues, or undefined for a new call. A settled list
  // must follow the order of `invocations`, because both are read by the same index.
  const continued =
    correspondence.invocations ??
    matchedInvocations(previous === undefined ? [] : ActionProgram.transformInvocations(previous), invocations)
  // `entryIndex` is set only for a program of several entries; a single call has no position to
  // report.
  return invocations.flatMap((invocation, index) =>
    addedDuplicateArguments(continued[index], invocation, correspondence.arguments?.[index]).map(
      (cause): ResourceStructuralError => ({
        code: 'actionProgramIssue',
        scope,
        cause: {
          code: 'actionTransformIssue',
          ...(next.kind === 'transformEntries' ? { entryIndex: index } : {}),
          cause,
        },
      }),
    ),
  )
}

/** `matching` gives for each mount the position of the one that it continues; without it they are matched here. */
export function mountMutationErrors(
  previous: readonly ZuqMountLink[],
  mounts: readonly ZuqMountLink[],
  matching?: readonly (number | undefined)[],
): readonly ZuqMountError[] {
  // One list of faults for each mount, in the order of `mounts`, so that it can be read by
  // position below.
  const faults =
    matching === undefined
      ? addedFaults({
          previous,
          next: mounts,
          // Pairs mounts by field name, so a renamed mount counts as new unless `matching` says
          // what it continues.
          continues: (mount, stored) => mount.parameterName === stored.parameterName,
          faultsAgainst: ZuqMountLink.collectMutationErrors,
        })
      : mounts.map((mount, at) => {
          // Compared with undefined and not by truth, since 0 is a valid position. A list that is
          // too short makes the remaining mounts new.
          const index = matching[at]
          return ZuqMountLink.collectMutationErrors(index === undefined ? undefined : previous[index], mount)
        })
  const names = mounts.map(({ parameterName }) => parameterName)
  // Counts names over the whole resource, whatever `matching` says. With `itemId` twice before and
  // three times now, one position is left as added.
  const added = addedTexts(
    previous.map(({ parameterName }) => parameterName),
    names,
  )
  const addedPositions = new Set(added.map(({ index }) => index))
  return mounts.flatMap(({ parameterName }, at): readonly ZuqMountError[] => {
    // The name must be present, its position added, and the name used more than once. In itemId,
    // shopId, itemId the first and last positions of `itemId` are 0 and 2, so it is shared. Two
    // new mounts with one name are both reported.
    const isNewDuplicate =
      presentZuqMountName(parameterName) !== undefined &&
      addedPositions.has(at) &&
      names.indexOf(parameterName) !== names.lastIndexOf(parameterName)
    const duplicate = { code: 'duplicateZuqMountParameterName', parameterName } as const
    return [...(faults[at] ?? []), ...(isNewDuplicate ? [duplicate] : [])]
  })
}

/** A second group of a property, or a program beside a model binding, would stop the next save otherwise. */
function groupMutationErrors(
  previous: MasterDataResource | undefined,
  candidate: MasterDataResource,
): readonly ResourceStructuralError[] {
  const errorsOf = ({ declaredBindings, actionPropertyBindings }: MasterDataResource) =>
    collectActionPropertyStructuralErrors(declaredBindings, actionPropertyBindings)
  const errors = errorsOf(candidate)
  const before = previous === undefined ? [] : errorsOf(previous)
  // The keys leave out the parameter name. If a conflict named `acquireActions[0].action` before
  // and names `acquireActions[0].request` now, both give the same key and nothing is added.
  const added = addedTexts(before.map(groupFaultKey), errors.map(groupFaultKey))
  // `slice` gives an empty list where there is no error at the index, so no undefined can get into
  // the result.
  return added.flatMap(({ index }) => errors.slice(index, index + 1))
}

/** Whichever model binding is named beside a program, the fault is the same. */
const groupFaultKey = ({ code, propertyName }: ActionPropertyError): string => `${code} ${propertyName}`

/**
 * A canonical text, so that two scope objects with the same content find each other in the map.
 */
const scopeKey = (scope: ProgramScope): string => DomainFingerprint.canonicalize(scope)
