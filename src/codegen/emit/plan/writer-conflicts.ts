/** Properties that get values from several places, of which one would be lost. */
import type { Planning } from '#codegen/binders/context/planning.ts'
import { generationRefusal } from '#codegen/emit/run/refusals.ts'
import { masterWritersOf, writersOf } from '#core/deploy/rows/property-writers.ts'
import {
  type PropertyWrite,
  type PropertyWriter,
  PropertyWriterConflict,
} from '#core/model/bindings/checks/property-writes.ts'
import { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { Refusal } from './type-refusals.ts'

/** Told to both packages: each can end it. */
export const writerConflicts = (planning: Planning, packageId: PackageId): readonly Refusal[] =>
  cachedCompute(conflictsOfPlanning, planning, conflictsIn)
    .filter(({ writer, other }) => writer.packageId === packageId || other.packageId === packageId)
    .map(({ writer, other }) => ({
      error: generationRefusal('codegen.propertyWrittenTwice', { propertyName: writer.propertyName }),
      subjects: [subjectOf(writer), subjectOf(other)],
    }))

const conflictsOfPlanning = new WeakMap<Planning, readonly PropertyWriterConflict[]>()

function conflictsIn({ project, catalog, snapshotReader }: Planning): readonly PropertyWriterConflict[] {
  const writes = Array.from(project).flatMap((pkg): readonly PropertyWrite[] => {
    const scope = { ...PackageReadScope.of(requirePackage(project, pkg.id), snapshotReader), catalog }
    return [
      ...pkg.userDataResources.toArray().flatMap((resource) => writersOf(resource, pkg.userDataResources, scope)),
      ...pkg.masterDataResources.toArray().flatMap((resource) => masterWritersOf(resource, scope)),
    ]
  })
  return PropertyWriterConflict.among(writes)
}

function subjectOf(writer: PropertyWriter): ProblemSubject {
  const { packageId } = writer
  switch (writer.resourceKind) {
    case 'userData':
      return { kind: 'userDataResource', packageId, resourceId: writer.resourceId }
    case 'masterData':
      return { kind: 'masterDataResource', packageId, resourceId: writer.resourceId }
    case 'assetDelivery':
      return { kind: 'domainType', packageId, domainTypeId: writer.domainTypeId }
  }
}
