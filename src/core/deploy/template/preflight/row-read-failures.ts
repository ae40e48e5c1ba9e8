import {
  type DeployContextInstanceResolver,
  deployInstanceResolverFor,
  scopedResolver,
} from '#core/deploy/rows/deploy-instance-resolver.ts'
import type { CompositionRefusal } from '#core/deploy/rows/mapping/host-mapping-checks.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { applicationErrorIdentity, DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { Failure, Success } from '#core/values/result.ts'

/** Where to look for what keeps the rows of a package from being read. */
export type RowReadRefusal =
  /** No resource fails by itself: what they read does not go together. */
  { readonly kind: 'package' } | { readonly kind: 'resources'; readonly resourceIds: readonly MasterDataResourceId[] }

export type RowReadFailure = Failure<ApplicationError> & {
  readonly compositionRefusal?: CompositionRefusal
  readonly rowReadRefusal?: RowReadRefusal
}

type RowReadAssessment = {
  readonly preparation: Success<DeployContextInstanceResolver> | RowReadFailure
  readonly byResource: ReadonlyMap<MasterDataResourceId, ApplicationError>
}

const assessments = new WeakMap<Project, Map<PackageId, RowReadAssessment>>()

/** Whether the rows that the master data of a package reads can be deployed, else which resources fail. */
export function assessRowReads(pkg: Package, project: Project): RowReadAssessment {
  const preparation = deployInstanceResolverFor(pkg, project)
  const revision = project.forPackageRevision(pkg)
  if (preparation.kind === 'success' || revision.kind === 'failure') return { preparation, byResource: new Map() }
  return cachedComputeTwoLevel(assessments, revision.value.project, pkg.id, () => {
    const byResource = new Map(
      pkg.masterDataResources.toArray().flatMap(({ id: resourceId }) => {
        const read = scopedResolver(pkg, project, { kind: 'resource', resourceId })
        return read.kind === 'failure' ? [[resourceId, read.error] as const] : []
      }),
    )
    return { preparation: { ...preparation, rowReadRefusal: refusalOf(preparation.error, byResource) }, byResource }
  })
}

function refusalOf(
  error: ApplicationError,
  byResource: ReadonlyMap<MasterDataResourceId, ApplicationError>,
): RowReadRefusal {
  const identity = errorKey(error)
  const resourceIds = Array.from(byResource).flatMap(([id, failure]) => (errorKey(failure) === identity ? [id] : []))
  return resourceIds.length === 0 ? { kind: 'package' } : { kind: 'resources', resourceIds }
}

const errorKey = (error: ApplicationError): string => DomainFingerprint.canonicalize(applicationErrorIdentity(error))
