import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import { resourcesWithoutParent } from '#core/model/bound-resources/lost-parents.ts'
import type { Project } from '#core/model/project/project.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { ResourceRef } from '#core/model/references/resource-ref.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/**
 * The resources whose faults may be the cause of the report, by their subjects: those whose keys a transform lacks, with
 * all above them, or those that should fill a list but have lost their parent.
 */
export function resourcesBehindReport(
  report: MasterDataBuildWarning,
  { project, pkg }: Pick<DeployedPackage, 'project' | 'pkg'>,
): ReadonlySet<string> {
  if (report.kind === 'noResourceForElement') {
    const lost = resourcesWithoutParent(pkg, CatalogTypeParser.parse(report.elementType))
    return new Set(
      lost.map(({ id: resourceId }) =>
        ProblemSubject.toKeyString({ kind: 'masterDataResource', packageId: pkg.id, resourceId }),
      ),
    )
  }
  if (report.kind !== 'transformResourceKeyMissing' && report.kind !== 'requiredRequestFieldMissing') return new Set()
  const { transformPackageId, transformId } = report
  const outputs = project.getPackage(transformPackageId)?.actionTransforms.get(transformId)?.outputs ?? []
  const named = outputs.flatMap((output) =>
    output.kind === 'direct'
      ? [
          output.resourceRef,
          ...output.parameterMappings.map((mapping) => ('resourceRef' in mapping ? mapping.resourceRef : undefined)),
        ]
      : [],
  )
  return new Set(named.flatMap((ref) => (ref === undefined ? [] : withAncestors(ref, transformPackageId, project))))
}

function withAncestors(ref: ResourceRef, holderId: PackageId, project: Project): readonly string[] {
  const packageId = ref.kind === 'external' ? ref.sourcePackageId : holderId
  const resources = project.getPackage(packageId)?.masterDataResources
  const resource = ref.resourceKind === 'masterData' ? resources?.get(ref.resourceId) : undefined
  if (resources === undefined || resource === undefined) return []
  return [resource, ...ancestorsOf(resources, resource).ancestors].map(({ id: resourceId }) =>
    ProblemSubject.toKeyString({ kind: 'masterDataResource', packageId, resourceId }),
  )
}
