/*
 * Holds the functions behind editing a transform call, free of any UI. They collect the transforms
 * that a package can call, find the one that a call targets, and build changed calls. The
 * candidates collected first are what the filter and the lookup work on, and a chosen candidate is
 * what retarget needs. Changes give a new call object, which the caller has to store.
 */
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { type TransformInvocation, TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { withItemFor } from '#core/values/collections/list-change.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'

/**
 * Package id p and transform id t give the key p/t, the same pair by which candidateOfCall finds a
 * candidate.
 */
export type DelegationCandidate = PackageRef & { readonly key: string; readonly transform: ActionTransform }

/** Where a call begins: it fits every owner, since it reads nothing yet. */
export const UNSELECTED_CALL: TransformInvocation<never> = { target: TransformTarget.unselected(), arguments: [] }

/** All transforms that a package can call, its own first. */
export function delegationCandidatesOf(project: Project, packageId: PackageId): readonly DelegationCandidate[] {
  const pkg = project.getPackage(packageId)
  // A package that the project does not have offers an empty list instead of an error.
  if (pkg === undefined) return []
  return project.dependencyGraph.getDependencyClosurePackages(pkg).flatMap((owner) =>
    owner.actionTransforms.toArray().map((transform) => ({
      ...owner.toRef(),
      key: `${owner.id}/${transform.id}`,
      transform,
    })),
  )
}

export const filterCandidatesByCategory = (
  candidates: readonly DelegationCandidate[],
  category: ActionCategory,
): readonly DelegationCandidate[] => candidates.filter(({ transform }) => transform.category === category)

/**
 * Gives undefined for an unselected target and for one whose transform is not among the
 * candidates, so a caller that must tell these apart has to look at the target.
 */
export const candidateOfCall = (
  candidates: readonly DelegationCandidate[],
  { target }: { readonly target: TransformTarget },
): DelegationCandidate | undefined =>
  target.kind === 'selected'
    ? candidates.find(
        ({ packageId, transform }) => packageId === target.transformPackageId && transform.id === target.transformId,
      )
    : undefined

/** Arguments stay whose parameters the new transform has too. */
export const retarget = <Argument extends { readonly parameterName: TransformParameterName }>(
  call: { readonly arguments: readonly Argument[] },
  { packageId, transform }: DelegationCandidate,
) => ({
  target: TransformTarget.selected(packageId, transform.id),
  arguments: call.arguments.filter(({ parameterName }) => transform.parameters.hasName(parameterName)),
})

type CallWith<Source> = {
  readonly target: TransformTarget
  readonly arguments: readonly { readonly parameterName: TransformParameterName; readonly source: Source }[]
}

/** Nothing takes the argument away. */
export function upsertArgument<Source>(
  call: CallWith<Source>,
  parameterName: TransformParameterName,
  source: Source | undefined,
): CallWith<Source> {
  // The bare undefined is what stands for removal. Wrapped in an object it would be an argument
  // with a name but no source.
  const argument = source === undefined ? undefined : { parameterName, source }
  return { ...call, arguments: withItemFor(call.arguments, (each) => each.parameterName === parameterName, argument) }
}
