/*
 * Finds the resources behind a deploy warning in two complementary ways. `standaloneSites` reads
 * them from the warning, its reports or its structured error, while `deployWarningBuildRefusals`
 * gives refusals for failed settings builds and namespace expansions. A failed expansion has no
 * standalone site and is left to the refusals. The switches over warning and error kinds end in
 * `assertNever`, so a new kind has to be sorted in explicitly.
 */
import { isBuildRefusal, type MasterDataBuildError } from '#core/deploy/master-data/build-errors.ts'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import { masterDataBuildRefusals } from '#core/deploy/master-data/namespaces/build-refusals.ts'
import type {
  MasterDataBuildRefusal,
  NamespaceNotBuilt,
} from '#core/deploy/master-data/namespaces/namespace-judgement.ts'
import { type DeployTemplateWarning, isExplainedWarning } from '#core/deploy/template/deploy-warnings.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'

/** A resource that a warning blames. */
type WarningSite = {
  readonly packageId: PackageId
  readonly resourceId: MasterDataResourceId
  /** Absent when the warning itself is about the resource. */
  readonly report?: MasterDataBuildWarning
}

/** Without the resources that only refusals name. */
export function standaloneSites(packageId: PackageId, warning: DeployTemplateWarning): readonly WarningSite[] {
  switch (warning.kind) {
    case 'masterDataBuildWarning':
    case 'namespaceBuildWarning':
      return warning.reports.flatMap((report) => {
        const resourceId = reportedResource(report)
        // A dropped child belongs to the package that the report names as owner, which may differ
        // from the one the warning is about. Reports that name no resource are skipped.
        const owner = report.kind === 'directChildResourceDropped' ? report.ownerPackageId : packageId
        return resourceId === undefined ? [] : [{ packageId: owner, resourceId, report }]
      })
    case 'settingsBuildFailed':
      // An unstructured detail has no error to look into, so it gives no sites.
      return warning.detail.kind === 'structured' ? errorSites(packageId, warning.detail.error) : []
    case 'namespaceExpansionFailed':
      return warning.reason.kind === 'expansionFailed' ? [] : [{ packageId, resourceId: warning.resourceId }]
    case 'unsupportedRootResource':
    case 'parentOutsideNamespaces':
    case 'boundFieldInvalid':
    case 'transformCallInvalid':
    case 'namespaceNonStaticBindings':
    case 'namespaceMissingName':
    case 'unsupportedNamespaceChildResource':
    case 'namespaceChildNonStaticBindings':
    case 'namespaceChildMissingName':
    case 'namespaceWithoutMasterData':
      return [{ packageId, resourceId: warning.resourceId }]
    case 'noServiceCatalog':
    case 'noRootModel':
    case 'instanceTypeUnresolved':
    case 'actionPropertyTransformTargetMissing':
    case 'actionPropertyTransformInvalid':
    case 'overlayOnOwnRow':
    case 'overlayTargetsMissingRow':
    case 'overlayOnSuppressedRow':
    case 'overlayOutsideDependencies':
    case 'inlineElementIdentityUnresolved':
    case 'inlineElementKeyDuplicate':
    case 'compositeKeyDeployIdInvalid':
    case 'compositeKeyDeployIdCollision':
    case 'compositeKeyStoredIdShadowed':
    case 'referenceTakenOver':
    case 'storedValueUnread':
    case 'fixedValueUnknown':
      return []
    default:
      return assertNever(warning)
  }
}

/** Elements name the resource whose row lacks them. */
function reportedResource(report: MasterDataBuildWarning): MasterDataResourceId | undefined {
  // A report that has both ids is placed at its own resource; the parent serves only when there is
  // no `resourceId`.
  if ('resourceId' in report) return report.resourceId
  return 'parentResourceId' in report ? report.parentResourceId : undefined
}

function errorSites(packageId: PackageId, error: MasterDataBuildError): readonly WarningSite[] {
  switch (error.kind) {
    case 'missingKeyField':
    case 'compositeKeyMetadataUnsupported':
    case 'compositeKeyMetadataConflict':
      return [{ packageId, resourceId: error.resourceId }]
    case 'duplicateKey':
      // One site for each row, so a resource with two rows of the same key comes up twice.
      return error.rows.map(({ resourceId }) => ({ packageId, resourceId }))
    case 'itemCountBelowMinimum':
      // The error is placed at the resources that its related warnings name; without such a
      // warning it has no site.
      return error.relatedWarnings.flatMap((related) => {
        const resourceId = reportedResource(related)
        return resourceId === undefined ? [] : [{ packageId, resourceId }]
      })
    // Errors without a standalone site. For `buildBlocked` the blocking resources come out through
    // `deployWarningBuildRefusals` instead.
    case 'buildBlocked':
    case 'nonLocalMountPath':
    case 'ownedSourceUnresolved':
    case 'rowSourceUnresolved':
    case 'unsupportedUnmountedBinding':
    case 'unsupportedUnmountedProgram':
    case 'parseElementTypeFailed':
    case 'itemCountAboveMaximum':
    case 'masterDataValueBelowMinimum':
    case 'masterDataValueAboveMaximum':
      return []
    default:
      return assertNever(error)
  }
}

/**
 * The resources to repair behind a warning. The warning's own refusals are given when they explain just this warning:
 * whoever compares refusals of several sources does so by identity.
 */
export function deployWarningBuildRefusals(
  packageId: PackageId,
  warning: DeployTemplateWarning,
): readonly MasterDataBuildRefusal[] {
  if (!isExplainedWarning(warning)) return []
  if (warning.kind === 'settingsBuildFailed') {
    const { detail, resourceId, refusals = [] } = warning
    if (detail.kind !== 'structured') return []
    const { error } = detail
    // Compares the error by identity, so refusals that belong to another error object are not
    // taken for this warning's own, even if both errors say the same.
    const isOwn = ({ rootPackageId, rootResourceId, result }: MasterDataBuildRefusal): boolean =>
      rootPackageId === packageId &&
      rootResourceId === resourceId &&
      result.kind === 'refused' &&
      result.error === error
    // The stored array itself is returned, not a copy, to keep its identity. A single foreign
    // refusal makes the whole array unfit, and an empty one is ruled out first, since `every`
    // would hold for it.
    if (refusals.length > 0 && refusals.every(isOwn)) return refusals
    return isBuildRefusal(error) ? masterDataBuildRefusals(packageId, resourceId, { kind: 'refused', error }) : []
  }
  if (warning.reason.kind !== 'expansionFailed') return []
  const { reason, deployment, resourceId, refusals = [] } = warning
  // The judgement that stored refusals must point to. `deployment` is used itself when it is a
  // refused binding or holds the very same reason object; otherwise a new object is made, which no
  // stored refusal can match, so the refusals are derived anew.
  const judgement: NamespaceNotBuilt | Extract<typeof deployment, { readonly kind: 'bindingRefused' }> =
    deployment?.kind === 'bindingRefused' || deployment?.reason === reason
      ? deployment
      : { kind: 'namespaceNotBuilt', reason }
  const isOwn = ({ rootPackageId, rootResourceId, result }: MasterDataBuildRefusal): boolean =>
    rootPackageId === packageId && rootResourceId === resourceId && result === judgement
  return refusals.length > 0 && refusals.every(isOwn)
    ? refusals
    : masterDataBuildRefusals(packageId, resourceId, judgement)
}
