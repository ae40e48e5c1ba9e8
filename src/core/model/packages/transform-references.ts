/*
 * Finds which parts of one package refer to given action transforms, and how often. A matcher on
 * package id and transform id picks the transforms, and one pass over resources, transforms and
 * overlay types yields a user with a count wherever there is a hit. Two further functions narrow
 * this to a single transform of the package and leave out its own delegations, which gives the
 * references that would point to nothing without it. The last step sums the counts by usage.
 */
import { TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import type { ActionTransformUsage } from '#core/model/package-sources/package-error.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { TransformMatcher } from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { ActionTransformId } from '#core/values/names/identifiers.ts'
import type { PackageStructure } from './package.ts'

/**
 * The record needs a number for each usage, so one added to the union stops `countedByUsage` from
 * compiling until it is counted there.
 */
type ActionTransformReferences = Readonly<Record<ActionTransformUsage | 'total', number>>

/** Something that refers to a transform, and how often. */
type ActionTransformUser = {
  readonly subject: ProblemSubject
  readonly usage: ActionTransformUsage
  /**
   * Counts single references: a transform that delegates to the target in three outputs is one
   * entry with 3.
   */
  readonly count: number
}

/** What of the package refers to the transforms that match: resources, then transforms, then overlays. */
export function actionTransformUsers(
  { id: packageId, masterDataResources, userDataResources, actionTransforms, domainTypes }: PackageStructure,
  matches: TransformMatcher,
): readonly ActionTransformUser[] {
  // The matcher runs only for a selected target; an unselected one counts as no reference.
  const isReferred = (target: TransformTarget) =>
    TransformTarget.isSelected(target) && matches(target.transformPackageId, target.transformId)
  // Every resource, transform and overlay type gets an entry at first, also with a count of zero.
  // `usage` follows from the kind of subject, and both kinds of resource share `resourceBinding`.
  const users: readonly ActionTransformUser[] = [
    ...masterDataResources.toArray().map((resource) => ({
      subject: { kind: 'masterDataResource', packageId, resourceId: resource.id } as const,
      usage: 'resourceBinding' as const,
      count: MasterDataResource.countTransformReferences(resource, matches),
    })),
    ...userDataResources.toArray().map((resource) => ({
      subject: { kind: 'userDataResource', packageId, resourceId: resource.id } as const,
      usage: 'resourceBinding' as const,
      count: UserDataResource.countTransformReferences(resource, matches),
    })),
    ...actionTransforms.toArray().map(({ id: actionTransformId, outputs }) => ({
      subject: { kind: 'actionTransform', packageId, actionTransformId } as const,
      usage: 'delegation' as const,
      count: outputs.filter((output) => output.kind === 'delegation' && isReferred(output.invocation.target)).length,
    })),
    ...domainTypes.getOverlayTypes().map(({ id: domainTypeId, actionPropertyTransforms }) => ({
      subject: { kind: 'domainType', packageId, domainTypeId } as const,
      usage: 'domainType' as const,
      count: actionPropertyTransforms.invocations().filter(({ target }) => isReferred(target)).length,
    })),
  ]
  // Drops the zero entries, so an empty list means that nothing in the package refers to the
  // transforms.
  return users.filter(({ count }) => count > 0)
}

/** What of its package would refer to nothing without the transform. What it calls itself goes with it. */
export const usersOutlivingActionTransform = (
  pkg: PackageStructure,
  transformId: ActionTransformId,
): readonly ActionTransformUser[] =>
  actionTransformUsers(pkg, (packageId, id) => packageId === pkg.id && id === transformId).filter(
    ({ subject }) => subject.kind !== 'actionTransform' || subject.actionTransformId !== transformId,
  )

/**
 * A transform with two outputs that delegate to itself and one overlay that invokes it once gives
 * `delegation: 0`, `domainType: 1` and `total: 1`.
 */
export const countReferencesOutlivingActionTransform = (
  pkg: PackageStructure,
  transformId: ActionTransformId,
): ActionTransformReferences => countedByUsage(usersOutlivingActionTransform(pkg, transformId))

function countedByUsage(users: readonly ActionTransformUser[]): ActionTransformReferences {
  // Without a usage it adds up all users. Counts of 2 and 1 for `resourceBinding` and 1 for
  // `delegation` give 3, 1, 0 and a total of 4.
  const countOf = (usage?: ActionTransformUsage) =>
    users.reduce((sum, user) => (usage === undefined || user.usage === usage ? sum + user.count : sum), 0)
  return {
    resourceBinding: countOf('resourceBinding'),
    delegation: countOf('delegation'),
    domainType: countOf('domainType'),
    total: countOf(),
  }
}
