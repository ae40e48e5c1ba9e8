/*
 * Answers, for the array memberships of one resource, whether each is written, refused or left
 * unchecked. A resource without such memberships, or one whose adoption is blocked, gets one
 * constant answer for all of them. Otherwise the memberships are evaluated, and a catalog failure
 * there is passed on to the caller as the Result.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { ResourceBindingWriteChecks } from '#core/rows/binding-access/access-records.ts'
import { checkArrayMembershipAdoption } from '#core/rows/binding-access/array-membership-adoption.ts'
import { Result } from '#core/values/result.ts'
import { evaluateArrayMemberships, type MembershipCatalogError } from './array-memberships.ts'

const REFUSED: ResourceBindingWriteChecks = { arrayMembership: () => 'refused' }
const UNCHECKED: ResourceBindingWriteChecks = { arrayMembership: () => 'unchecked' }

/** What `iterateResourceBindingAccess` asks about the writes of a resource. */
export function createResourceBindingWriteChecks({
  bound,
  catalog,
  resource,
}: {
  readonly bound: ProjectPackage
  readonly catalog: Catalog
  readonly resource: MasterDataResource | UserDataResource
}): Result<ResourceBindingWriteChecks, MembershipCatalogError> {
  const hasMemberships =
    isUserDataResource(resource) && resource.projectionBindings.ofKind('arrayMembership').length > 0
  // Nobody asks about memberships that are not there.
  if (!hasMemberships) return Result.success(REFUSED)
  const adoption = checkArrayMembershipAdoption(resource, bound.pkg, catalog)
  if (adoption.kind === 'blocked') {
    // A missing user model leaves the question open, while any other blocker refuses every
    // membership of the resource.
    return Result.success(adoption.blocker.kind === 'userModelMissing' ? UNCHECKED : REFUSED)
  }
  // Evaluation happens once, here, and the returned function only looks projections up. One that
  // is absent from the map is refused like one whose status is not 'valid'.
  return Result.map(evaluateArrayMemberships({ bound, catalog, resource }), (evaluations) => ({
    arrayMembership: (projection) => (evaluations.get(projection)?.status === 'valid' ? 'written' : 'refused'),
  }))
}
