import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { ArrayMembershipReason } from '#core/transforms/binding-checks/memberships/array-memberships.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import type { Fault } from './findings.ts'

/** Of rows that no master data sends, or sends under another key. */
const OF_SENDERS: readonly ArrayMembershipReason[] = ['unreachableChildResource', 'targetKeyNotSent']

/** Whether player data only lacks something because another error stands in the type or the master data that it names. */
export function followsFromNamed(fault: Fault, errors: readonly Fault[], bound: ProjectPackage): boolean {
  const { family, subject, source } = fault
  if (family !== 'userData' || subject.kind !== 'userDataResource' || source.kind !== 'validationRefused') return false
  const { refusal } = source
  const resource = bound.pkg.userDataResources.get(subject.resourceId)
  if (resource === undefined || refusal.kind !== 'validationError') return false
  const { parameterName, reasons } = refusal.context ?? {}
  if (refusal.code === 'userDataBinding.targetInlineTypeUnresolved') {
    const binding = resource.declaredBindings.toArray().find((one) => one.parameterName === parameterName)
    return binding !== undefined && 'targetPropertyId' in binding && errors.some((error) => isOfTarget(error, binding))
  }
  if (refusal.code !== 'staleMapping' || !Array.isArray(reasons)) return false
  return reasons.every((reason) => OF_SENDERS.includes(reason))
    ? resource.projectionBindings
        .ofKind('arrayMembership')
        .filter((projection) => projection.parameterName === parameterName)
        .some(({ targetMountPath }) => hasFaultySender(targetMountPath, errors, bound))
    : errors.some((error) => isLostMount(error, subject, parameterName))
}

type Target = { readonly targetMountPath: MountPath; readonly targetPropertyId: PropertyId }

const isOfTarget = (
  { family, subject, source }: Fault,
  { targetMountPath: mount, targetPropertyId }: Target,
): boolean =>
  family === 'typeDefinition' &&
  source.propertyId === targetPropertyId &&
  subject.kind === 'domainType' &&
  mount.kind === 'local' &&
  mount.typeId === subject.domainTypeId

const isLostMount = ({ family, subject, source }: Fault, resource: ProblemSubject, parameterName: unknown): boolean =>
  family === 'userData' &&
  source.kind === 'mountsUnresolved' &&
  source.parameterNames.some((name) => name === parameterName) &&
  ProblemSubject.toKeyString(subject) === ProblemSubject.toKeyString(resource)

/** Whether something is wrong with a resource that sends the rows, or with one above it. */
function hasFaultySender(mount: MountPath, errors: readonly Fault[], bound: ProjectPackage): boolean {
  const { masterDataResources } = bound.pkg
  const rows = bound.mountRootKey(mount)
  const senders = masterDataResources.toArray().filter((resource) => {
    const read = bound.resolveEffectiveMountPath(resource)
    return read !== undefined && bound.mountRootKey(read) === rows
  })
  const involved = new Set(
    senders.flatMap((sender) => [sender, ...ancestorsOf(masterDataResources, sender).ancestors].map(({ id }) => id)),
  )
  return errors.some(({ subject }) => subject.kind === 'masterDataResource' && involved.has(subject.resourceId))
}
