import { judgeUserDataEdit } from '#core/editing/resources/judge-edit.ts'
import { UserDataProjectionBindings } from '#core/model/bindings/user-data/user-data-projection.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { candidateUserDataMasterLinkIds } from '#core/model/bound-resources/master-links.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { MembershipQuestion } from '#core/transforms/binding-checks/memberships/array-memberships.ts'
import { findUnreadUserData, type UnreadUserData } from '#core/transforms/binding-checks/user-data/unread-user-data.ts'
import type { UserDataFault } from '#core/transforms/saving/user-data/user-data-fault.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

/** An edit after which nothing is left that the game does not read. */
type RepairEdit = {
  readonly edited: UserDataResource
  /** What a save would say to it. */
  readonly refusals: readonly UserDataFault[]
}

type RepairStep =
  /** The data belongs to this master data from then on. */
  | ({ readonly kind: 'link'; readonly masterResourceId: MasterDataResourceId } & RepairEdit)
  /** The resource stays for those below it, and writes nothing. */
  | ({ readonly kind: 'unbind' } & RepairEdit)
  | { readonly kind: 'remove' }

type UnreadWithStep = {
  readonly finding: UnreadUserData
  /** Absent when the type or other resources have to change. */
  readonly step?: RepairStep
  /** The resources that keep the data out, in the order of the finding. */
  readonly refusers?: readonly { readonly resource: ExternalResourceRef; readonly step?: RepairStep }[]
}

/** What a person can do about player data that the game never reads. The resource may be a draft. */
export function withStep(finding: UnreadUserData, question: MembershipQuestion): UnreadWithStep {
  switch (finding.kind) {
    case 'mountedOnDependencyType':
      return { finding }
    case 'binderRefusedByOther':
      return { finding, refusers: finding.refusingResources.map((resource) => refuserWithStep(resource, question)) }
    default:
      return { finding, step: stepFor(question) }
  }
}

/** Resources of other packages are mended there. */
function refuserWithStep(ref: ExternalResourceRef, question: MembershipQuestion) {
  const { pkg } = question.bound
  const resource =
    ref.sourcePackageId === pkg.id && ref.resourceKind === 'userData'
      ? pkg.userDataResources.get(ref.resourceId)
      : undefined
  return resource === undefined ? { resource: ref } : { resource: ref, step: stepFor({ ...question, resource }) }
}

function stepFor(question: MembershipQuestion): RepairStep {
  const { bound, catalog, resource } = question
  for (const masterResourceId of candidateUserDataMasterLinkIds(bound.pkg.structure, resource, catalog)) {
    const link = repairBy({ ...resource, linkedMasterResourceId: masterResourceId }, question)
    if (link !== undefined) return { kind: 'link', masterResourceId, ...link }
  }
  const isParent = bound.pkg.userDataResources.some(({ parent }) => ParentRef.parentId(parent) === resource.id)
  const unbound = isParent ? repairBy(withoutWrites(resource), question) : undefined
  return unbound === undefined ? { kind: 'remove' } : { kind: 'unbind', ...unbound }
}

/** Nothing when the game would still leave something unread. */
function repairBy(edited: UserDataResource, { bound, catalog, resource }: MembershipQuestion): RepairEdit | undefined {
  if (findUnreadUserData({ resource: edited, bound, catalog }) !== undefined) return undefined
  const outcome = judgeUserDataEdit({ project: bound.project, pkg: bound.pkg, catalog, stored: resource, edited })
  return { edited, refusals: outcome.kind === 'bindingFailure' ? outcome.errors : [] }
}

const withoutWrites = ({ existencePropertyId: _, ...resource }: UserDataResource): UserDataResource => ({
  ...resource,
  declaredBindings: ValueBindingCollection.empty(),
  projectionBindings: UserDataProjectionBindings.empty(),
})
