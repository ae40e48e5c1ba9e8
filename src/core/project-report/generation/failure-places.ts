import type { PackageGenerationFailure } from '#codegen/components/planning/generation-scope.ts'
import type { Project } from '#core/model/project/project.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { Fault, GenerationFault } from '#core/validation/packages/findings.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** Where people can end a failure of the generator. */
export type FailurePlace = { readonly subject: ProblemSubject; readonly property?: GenerationFault['property'] }

/** Each is enough. Those that the project no longer has fall away. */
export function placesOfFailure(
  { error, subjects }: PackageGenerationFailure,
  project: Project,
): readonly FailurePlace[] {
  const facts = 'context' in error ? (error.context ?? {}) : {}
  const isOfParent = 'code' in error && error.code === 'codegen.parentScopeUnavailable'
  return subjects
    .flatMap((subject) => (isOfParent ? resourcesBehind(subject, facts, project) : [subject]))
    .filter((subject) => isInProject(subject, project))
    .map((subject): FailurePlace => {
      const property = propertyOf(subject, facts, project)
      return property === undefined ? { subject } : { subject, property }
    })
}

type Facts = Readonly<Record<string, unknown>>

/** The resource above whose key is wrong, or those below it that read its rows; the type where there are none. */
function resourcesBehind(
  subject: ProblemSubject,
  { resourceKey, cause }: Facts,
  project: Project,
): readonly ProblemSubject[] {
  if (subject.kind !== 'domainType') return [subject]
  const { domainTypeId } = subject
  const found = Array.from(project).flatMap((pkg) => {
    const resources = pkg.masterDataResources.toArray()
    const above = resources.find(({ id }) => ExternalResourceRef.masterDataKey(pkg.id, id) === resourceKey)
    if (above === undefined) return []
    const readsType = (resource: MasterDataResource): boolean =>
      mountedType(pkg.masterDataResources.resolveEffectiveMountPath(resource)) === domainTypeId
    const meant =
      cause === 'parentKeyIsNoId'
        ? [above]
        : resources.filter((resource) => ParentRef.parentId(resource.parent) === above.id && readsType(resource))
    return meant.map(
      ({ id: resourceId }): ProblemSubject => ({ kind: 'masterDataResource', packageId: pkg.id, resourceId }),
    )
  })
  return found.length === 0 ? [subject] : found
}

const mountedType = (mount: MountPath | undefined): DomainTypeId | undefined =>
  mount?.kind === 'inlineElement' ? undefined : mount?.typeId

/** The property of the type, when the failure is about one. */
function propertyOf(
  subject: ProblemSubject,
  { propertyPath, propertyName }: Facts,
  project: Project,
): GenerationFault['property'] | undefined {
  if (subject.kind !== 'domainType') return undefined
  const meant: unknown = Array.isArray(propertyPath) ? propertyPath[0] : propertyName
  const declared = project.getPackage(subject.packageId)?.domainTypes.get(subject.domainTypeId)?.declared
  const property = declared?.toArray().find(({ name }) => name === meant)
  return property && { propertyId: property.id, propertyName: property.name }
}

/** Of findings about an earlier revision, those whose places are still there; the same list while all are. */
export const stillPlaced = (faults: readonly Fault[], project: Project): readonly Fault[] =>
  faults.every(({ subject }) => isInProject(subject, project))
    ? faults
    : faults.filter(({ subject }) => isInProject(subject, project))

function isInProject(subject: ProblemSubject, project: Project): boolean {
  const pkg = project.getPackage(subject.packageId)
  switch (subject.kind) {
    case 'package':
      return pkg !== undefined
    case 'domainType':
      return pkg?.domainTypes.get(subject.domainTypeId) !== undefined
    case 'masterDataResource':
      return pkg?.masterDataResources.get(subject.resourceId) !== undefined
    case 'userDataResource':
      return pkg?.userDataResources.get(subject.resourceId) !== undefined
    case 'actionTransform':
      return pkg?.actionTransforms.get(subject.actionTransformId) !== undefined
    case 'uiComponent':
      return pkg?.uiComponents.get(subject.definitionId) !== undefined
    default:
      return assertNever(subject)
  }
}
