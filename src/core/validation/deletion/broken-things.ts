import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import { actionTransformUsers } from '#core/model/packages/transform-references.ts'
import { collectInoperableDeclarations } from '#core/model/project/edits/declaration-recovery.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { ExternalResourceRef, ResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { uiComponentReferencedTypeIds } from '#core/model/ui-components/property-reads.ts'
import type { ResourceBindingAccess } from '#core/rows/binding-access/access-records.ts'
import { isBindingMountOperable } from '#core/rows/binding-access/property-touches.ts'
import { iterateResourceBindingAccess } from '#core/rows/binding-access/resource-access.ts'
import { keyTargetsOf } from '#core/rows/identity/references/key-targets.ts'
import { unresolvedAggregationReferencesInPackage } from '#core/transforms/binding-checks/documents/expression-findings.ts'
import { unreachableTargetsOf } from '#core/validation/types/type-definition-errors.ts'
import type { DomainTypeId, MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { isLost, type RevisedPackage } from './revisions.ts'

type Resource = MasterDataResource | UserDataResource

type BrokenThings = readonly [by: string, thingsOf: (revised: RevisedPackage) => readonly ProblemSubject[]]

/** What can break in a package: things that held before the deletion and do not hold after it. The worst comes first. */
export const BROKEN_THINGS = [
  // The extended type is gone.
  [
    'brokenOverlays',
    (revised) =>
      typesThat(revised, ({ id, kind }) => kind === 'overlay' && isLost(revised, (bound) => isOperable(bound, id))),
  ],
  // The rows of a resource are gone.
  ['mountedResources', (revised) => resourcesThat(revised, (resource) => losesRows(resource, revised))],
  // Properties refer to rows of a type that is gone.
  ['refPropertyTypes', (revised) => typesThat(revised, (type) => losesTargets(type, revised))],
  // Parameters do.
  [
    'brokenTransforms',
    (revised) =>
      transformsThat(revised, ({ parameters }) =>
        [...parameters].some(({ type }) => {
          const typeId = PropertyType.referencedTypeId(type, { includeInline: true })
          return typeId !== undefined && isTypeLost(typeId, revised)
        }),
      ),
  ],
  [
    'resourceReferences',
    (revised) => [
      ...resourcesThat(revised, (resource) => losesResource(resource, revised)),
      ...transformsThat(revised, ({ importedResourceRefs, outputs }) => {
        const ofOutputs = outputs.flatMap((output) => (output.kind === 'direct' ? (output.resourceRef ?? []) : []))
        return [...importedResourceRefs, ...ofOutputs].some((ref) => isResourceLost(ref, revised))
      }),
      ...typesThat(revised, ({ delegatedActions }) =>
        delegatedActions.toArray().some(({ targetResource }) => isResourceLost(targetResource, revised)),
      ),
    ],
  ],
  [
    'transformReferences',
    (revised) =>
      actionTransformUsers(revised.after.pkg.structure, (packageId, transformId) =>
        isLost(revised, (bound) => bound.resolveCrossPackageRef(packageId, transformId).kind === 'resolved'),
      ).map(({ subject }) => subject),
  ],
  // Bindings read or write properties that are gone.
  ['brokenBindings', (revised) => resourcesThat(revised, (resource) => losesProperties(resource, revised))],
  [
    'unresolvedExpressions',
    (revised) =>
      resourcesThat(
        revised,
        (resource) =>
          !isUserDataResource(resource) &&
          isLost(revised, (bound) => (unresolvedAggregationReferencesInPackage(resource, bound) ?? []).length === 0),
      ),
  ],
  [
    'uiComponents',
    (revised) =>
      revised.after.pkg.uiComponents
        .toArray()
        .filter((definition) => uiComponentReferencedTypeIds(definition).some((typeId) => isTypeLost(typeId, revised)))
        .map(({ id: definitionId }) => ({ kind: 'uiComponent', packageId: revised.after.pkg.id, definitionId })),
  ],
] as const satisfies readonly BrokenThings[]

export type BrokenBy = (typeof BROKEN_THINGS)[number][0]

const typesThat = (
  { after: { pkg } }: RevisedPackage,
  isBroken: (type: DomainType) => boolean,
): readonly ProblemSubject[] =>
  pkg.domainTypes
    .toArray()
    .filter(isBroken)
    .map(({ id: domainTypeId }) => ({ kind: 'domainType', packageId: pkg.id, domainTypeId }))

const transformsThat = (
  { after: { pkg } }: RevisedPackage,
  isBroken: (transform: ActionTransform) => boolean,
): readonly ProblemSubject[] =>
  pkg.actionTransforms
    .toArray()
    .filter(isBroken)
    .map(({ id: actionTransformId }) => ({ kind: 'actionTransform', packageId: pkg.id, actionTransformId }))

const resourcesThat = (
  { after: { pkg } }: RevisedPackage,
  isBroken: (resource: Resource) => boolean,
): readonly ProblemSubject[] =>
  [...pkg.iterateResources()]
    .filter(isBroken)
    .map((resource) =>
      isUserDataResource(resource)
        ? { kind: 'userDataResource', packageId: pkg.id, resourceId: resource.id }
        : { kind: 'masterDataResource', packageId: pkg.id, resourceId: resource.id },
    )

const isResourceLost = (ref: ResourceRef | ExternalResourceRef, revised: RevisedPackage): boolean =>
  isLost(revised, (bound) => bound.resolveResourceRef(ref) !== undefined)

const isTypeLost = (targetTypeId: DomainTypeId, revised: RevisedPackage): boolean =>
  isLost(revised, ({ project, pkg }) => {
    const named = { declaringPackageId: pkg.id, targetTypeId }
    return keyTargetsOf(project.structure, pkg.id, 'package').targetOf(named).kind === 'resolved'
  })

const isOperable = ({ project, pkg }: ProjectPackage, typeId: DomainTypeId): boolean =>
  collectInoperableDeclarations(project).get(pkg.id)?.has(typeId) === false

/** A resource without a mount of its own shows the rows of the one above it, where that is told. */
function losesRows(resource: Resource, revised: RevisedPackage): boolean {
  const { ownMountPath } = resource
  if (
    ownMountPath !== undefined &&
    isLost(revised, (bound) => isBindingMountOperable({ mountPath: ownMountPath }, bound))
  )
    return true
  if (!('rowSelection' in resource) || resource.rowSelection?.kind !== 'fkFanout') return false
  const { childDomainTypeId } = resource.rowSelection
  return isLost(revised, ({ pkg }) => pkg.domainTypes.has(childDomainTypeId))
}

/** Bindings that the deletion empties are no longer there: they are told apart. */
function losesProperties(resource: Resource, { before, after }: RevisedPackage): boolean {
  const accessesIn = (bound: ProjectPackage) => [
    ...iterateResourceBindingAccess({ bound, resource, checks: 'withoutCatalog' }),
  ]
  const now = accessesIn(after)
  if (now.every(findsProperty)) return false
  const earlier = accessesIn(before)
  return now.some((access, index) => {
    const before = earlier[index]
    return !findsProperty(access) && before !== undefined && findsProperty(before)
  })
}

const findsProperty = (access: ResourceBindingAccess): boolean =>
  access.kind === 'read' ? access.sourceProperty.kind === 'success' : access.site !== undefined

function losesResource(resource: Resource, revised: RevisedPackage): boolean {
  const isMasterLost = (id: MasterDataResourceId | undefined) =>
    id !== undefined && isLost(revised, ({ pkg }) => pkg.masterDataResources.has(id))
  if (isUserDataResource(resource)) return isMasterLost(resource.linkedMasterResourceId)
  const { resourceLinks, rowSelection } = resource
  const { resourceRef, zuqMounts } = resourceLinks
  return (
    (resourceRef !== undefined && isResourceLost(resourceRef, revised)) ||
    isMasterLost(rowSelection?.kind === 'matched' ? rowSelection.ancestorResourceId : undefined) ||
    zuqMounts.some(
      ({ mountedResourceId }) => mountedResourceId !== undefined && leadsElsewhere(mountedResourceId, revised),
    )
  )
}

/** After the deletion an id may lead to a resource of another package. */
function leadsElsewhere(id: MasterDataResourceId, { before, after }: RevisedPackage): boolean {
  const earlier = before.resolveMasterDataResourceId(id)
  const now = after.resolveMasterDataResourceId(id)
  return earlier.kind === 'masterData' && !(now.kind === 'masterData' && now.pkg.id === earlier.pkg.id)
}

function losesTargets(type: DomainType, { before, after }: RevisedPackage): boolean {
  const unreachableIn = ({ project, pkg }: ProjectPackage) =>
    type.declared.toArray().flatMap((property) => unreachableTargetsOf(property, { project, packageId: pkg.id })).length
  const now = unreachableIn(after)
  return now > 0 && now > unreachableIn(before)
}
