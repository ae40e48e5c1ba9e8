import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { CompositeKeyResolvabilityIssue } from '#core/rows/identity/keys/composite-key-resolvability.ts'
import { targetLabelOf } from '#core/rows/identity/references/key-targets.ts'
import { type TypedValidationError, typedValidationError } from '#core/values/errors/application-error.ts'

/** What messages say in place of raw type keys, for the members that are references. */
type Labelled<Issue> = Issue extends { readonly code: 'compositeKeyRefTargetMissing' }
  ? Omit<Issue, 'refTarget'> & { readonly refTarget: DiagnosticTypeLabel }
  : Issue extends { readonly code: 'compositeKeyRefersCircular' }
    ? Omit<Issue, 'refTarget' | 'chain'> & {
        readonly refTarget: DiagnosticTypeLabel
        readonly chain: readonly DiagnosticTypeLabel[]
      }
    : Issue extends { readonly code: 'compositeKeyRefTargetUnset' }
      ? Omit<Issue, 'holderPackageId'> & { readonly holderPackage: PackageRef }
      : Issue

/** A member of a composite key gives no row an id, whatever the rows hold. */
export type CompositeKeyIssue = { readonly kind: 'compositeKeyUnresolvable' } & Labelled<CompositeKeyResolvabilityIssue>

export function labelCompositeKeyIssue(issue: CompositeKeyResolvabilityIssue, project: Project): CompositeKeyIssue {
  const kind = 'compositeKeyUnresolvable'
  switch (issue.code) {
    case 'compositeKeyRefTargetMissing':
      return { ...issue, kind, refTarget: targetLabelOf(project, issue.refTarget) }
    case 'compositeKeyRefersCircular': {
      const { refTarget, chain, ...rest } = issue
      return {
        ...rest,
        kind,
        refTarget: targetLabelOf(project, refTarget),
        chain: chain.map((type) => declarationLabel(project, type)),
      }
    }
    case 'compositeKeyRefTargetUnset': {
      const { holderPackageId, ...rest } = issue
      return { ...rest, kind, holderPackage: project.standingPackageRef(holderPackageId) }
    }
    default:
      return { ...issue, kind }
  }
}

function declarationLabel(project: Project, { packageId, domainTypeId: typeId }: PackageTypeKey): DiagnosticTypeLabel {
  const type = project.getPackage(packageId)?.domainTypes.get(typeId)
  return type === undefined ? { kind: 'unresolved', typeId } : { kind: 'resolved', name: type.name }
}

/** The refusal of a key that would give no ids. */
export const compositeKeyResolvabilityIssueError = (
  issue: CompositeKeyResolvabilityIssue,
  project: Project,
): TypedValidationError =>
  typedValidationError({
    field: 'compositeKey',
    code: issue.code,
    cause: labelCompositeKeyIssue(issue, project),
    context: {
      propertyId: issue.memberPropertyId,
      ...(issue.memberName === undefined ? {} : { propertyName: issue.memberName }),
    },
  })
