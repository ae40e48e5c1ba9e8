import type { MasterDataBuildWarning } from '#core/deploy/build/build-warnings.ts'
import type { Project } from '#core/model/project/project.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { ResourceRef } from '#core/model/references/resource-ref.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/**
 * The resources whose keys a transform lacks, with those above them, by their subjects. Whoever mends one of them has
 * mended the transform.
 */
export function resourcesLackingKeys(report: MasterDataBuildWarning, project: Project): ReadonlySet<string> {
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
