/*
 * Connects the requests of the package page to the deletion dialog. For each request the
 * components take the package from the page, build the subject to be deleted, and hand over an
 * impact check, a section builder and the command that carries the deletion out. The analysis and
 * the command are given the same id, so what is shown and what is done concern the same thing.
 */
import { removeDomainTypeInPackage } from '#core/editing/domain-type/commands/create-domain-type.ts'
import { deleteActionTransformInPackage, deleteResourceInPackage } from '#core/editing/resources/deletion-commands.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { analyzeResourceDeletionImpact, type DeletedResource } from '#core/validation/deletion/resource-deletion.ts'
import { analyzeActionTransformDeletionImpact } from '#core/validation/deletion/transform-deletion.ts'
import { analyzeDomainTypeDeletionImpact } from '#core/validation/deletion/type-deletion.ts'
import type { PackageDialogProps, PackageDialogRequest } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { DeletionDialog } from './deletion-dialog.tsx'
import { deletedResources, deletionSections } from './impact-sections.ts'
import { impactCheckOf, useImpactCheck } from './use-impact-check.ts'

/**
 * Made once at module level on purpose: `useImpactCheck` drops its cached results when the check
 * function changes, and a function made during rendering would be a new one each time.
 */
const typeImpact = impactCheckOf((question, { domainTypeId: typeId }: PackageDialogRequest<'deleteDomainType'>) =>
  analyzeDomainTypeDeletionImpact({ ...question, typeId }),
)

export function DeleteDomainTypeDialog({ request, onClose }: PackageDialogProps<'deleteDomainType'>) {
  const { id: packageId } = usePackagePage().pkg
  const { domainTypeId } = request
  // A new object on each render, which is why `useImpactCheck` below is given `request` as its
  // target and not this subject.
  const target = { kind: 'domainType', packageId, domainTypeId } as const
  return (
    <DeletionDialog
      kind="domainType"
      target={target}
      impactCheck={useImpactCheck(packageId, request, typeImpact)}
      sectionsOf={deletionSections.domainType}
      command={removeDomainTypeInPackage(domainTypeId)}
      deletedBy={() => [target]}
      onClose={onClose}
    />
  )
}

type ResourceRequest = PackageDialogRequest<'deleteMasterDataResource' | 'deleteUserDataResource'>

/** What players have of a deleted master cannot be loaded without it. */
const deletedResourceOf = (request: ResourceRequest): DeletedResource =>
  request.kind === 'deleteMasterDataResource'
    ? { kind: 'masterData', resourceId: request.resourceId, orphanedUserDataPolicy: 'cascadeDelete' }
    : { kind: 'userData', resourceId: request.resourceId }

/**
 * `deletedResourceOf` feeds this analysis as well as the command in the dialog. Both therefore use
 * the same policy for orphaned user data, and the listed resources follow from the same choice as
 * the deletion.
 */
const resourceImpact = impactCheckOf((question, request: ResourceRequest) =>
  analyzeResourceDeletionImpact({ ...question, target: deletedResourceOf(request) }),
)

export function DeleteResourceDialog({
  request,
  onClose,
}: PackageDialogProps<'deleteMasterDataResource'> | PackageDialogProps<'deleteUserDataResource'>) {
  const { id: packageId } = usePackagePage().pkg
  // The kinds of these two subjects are also keys of the dialog's `TEST_NAMES`, so `target.kind`
  // can be passed on as `kind`.
  const target: ProblemSubject =
    request.kind === 'deleteMasterDataResource'
      ? { kind: 'masterDataResource', packageId, resourceId: request.resourceId }
      : { kind: 'userDataResource', packageId, resourceId: request.resourceId }
  // Unlike the other two dialogs, this one takes the deleted things from the impact: deleting a
  // master can take user data resources with it, and an open page of one of those must give way
  // too.
  return (
    <DeletionDialog
      kind={target.kind}
      target={target}
      impactCheck={useImpactCheck(packageId, request, resourceImpact)}
      sectionsOf={deletionSections.resource(target)}
      command={deleteResourceInPackage(deletedResourceOf(request))}
      deletedBy={(impact) => deletedResources(packageId, impact)}
      onClose={onClose}
    />
  )
}

const transformImpact = impactCheckOf((question, { transformId }: PackageDialogRequest<'deleteActionTransform'>) =>
  analyzeActionTransformDeletionImpact({ ...question, transformId }),
)

export function DeleteActionTransformDialog({ request, onClose }: PackageDialogProps<'deleteActionTransform'>) {
  const { id: packageId } = usePackagePage().pkg
  const { transformId } = request
  // The request calls the id `transformId`, the subject `actionTransformId`; both hold the same
  // value.
  const target = { kind: 'actionTransform', packageId, actionTransformId: transformId } as const
  return (
    <DeletionDialog
      kind="actionTransform"
      target={target}
      impactCheck={useImpactCheck(packageId, request, transformImpact)}
      sectionsOf={deletionSections.actionTransform}
      command={deleteActionTransformInPackage(transformId)}
      deletedBy={() => [target]}
      onClose={onClose}
    />
  )
}
