import type { FailurePlace, PackageGenerationFailure } from '#codegen/components/planning/generation-scope.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { NamedProperty } from '#core/rows/checks/cell-causes.ts'
import type { Fault } from '#core/validation/packages/findings.ts'
import { assertNever } from '#core/values/invariant.ts'
import { lowerFirst } from '#core/values/names/letter-case.ts'

/** Each is enough. Those that the project no longer has fall away. */
export function placesOfFailure(
  { error, subjects, places }: PackageGenerationFailure,
  project: Project,
): readonly FailurePlace[] {
  if (places !== undefined) return places.filter(({ subject }) => isInProject(subject, project))
  const facts = 'context' in error ? (error.context ?? {}) : {}
  return subjects
    .filter((subject) => isInProject(subject, project))
    .map((subject): FailurePlace => {
      const property = propertyOf(subject, facts, project)
      return property === undefined ? { subject } : { subject, inside: { kind: 'property', path: [property] } }
    })
}

type Facts = Readonly<Record<string, unknown>>

/** The property of the type, when the failure is about one. */
function propertyOf(
  subject: ProblemSubject,
  { propertyPath, propertyName, memberName }: Facts,
  project: Project,
): NamedProperty | undefined {
  if (subject.kind !== 'domainType') return undefined
  const name = Array.isArray(propertyPath) ? propertyPath[0] : (propertyName ?? memberName)
  // Members of classes begin with a capital letter.
  const meant = typeof name === 'string' ? lowerFirst(name) : undefined
  const properties = project.getPackage(subject.packageId)?.domainTypes.get(subject.domainTypeId)?.declared
  const property = properties?.toArray().find((declared) => declared.name === meant)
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
