import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import { actionTransformUsers } from '#core/model/packages/transform-references.ts'
import { collectInoperableDeclarations } from '#core/model/project/edits/declaration-recovery.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { ExternalResourceRef, ResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { uiComponentReferencedTypeIds } from '#core/model/ui-components/property-reads.ts'
import type { ResourceBindingAccess } from '#core/rows/binding-access/access-records.ts'
import { isBindingMountOperable } from '#core/rows/binding-access/property-touches.ts'
import { iterateResourceBindingAccess } from '#core/rows/binding-access/resource-access.ts'
import { keyTargetsOf } from '#core/rows/identity/references/key-targets.ts'
import { unresolvedAggregationReferencesInPackage } from '#core/transforms/binding-checks/documents/expression-findings.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { PackageIssue } from '#core/validation/packages/package-issues.ts'
import { unreachableTargetsOf } from '#core/validation/types/type-definition-errors.ts'
import type { TypeIssue } from '#core/validation/types/type-issues.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { newErrors } from './new-errors.ts'
import {
  changedTypesOf,
  hasToDoWith,
  isLost,
  type RevisedPackage,
  revisedPackage,
  type TriedDeletion,
} from './revisions.ts'

/** How something of a package is concerned by a deletion. */
export type BrokenBy =
  /** The extended type is gone. */
  | 'brokenOverlays'
  /** The rows of a resource are gone. */
  | 'mountedResources'
  /** Bindings read or write properties that are gone, while the rows of the resource stay. */
  | 'brokenBindings'
  | 'unresolvedExpressions'
  /** Resources, transforms and types that name a resource which is gone. */
  | 'resourceReferences'
  | 'transformReferences'
  /** Properties refer to rows of a type that is gone. */
  | 'refPropertyTypes'
  /** Parameters of transforms do. */
  | 'brokenTransforms'
  | 'uiComponents'

/** The things of one package that a deletion concerns, each where it can be mended. */
export type ConcernedThings<By extends string> = PackageRef & {
  readonly things: Readonly<Record<By, readonly ProblemSubject[]>>
  readonly rowCount: number
  /** Errors that the deletion brings to things which are not among these. */
  readonly errors: readonly Finding[]
}

/** What of one package held before a deletion and does not hold after it. Its rows are those whose type is gone. */
export type PackageDeletionImpact = ConcernedThings<BrokenBy>

export const isConcerned = <By extends string>({ things, rowCount, errors }: ConcernedThings<By>): boolean =>
  rowCount > 0 || errors.length > 0 || Object.values<readonly ProblemSubject[]>(things).some(({ length }) => length > 0)

/** In the order of the packages, without those where nothing breaks. `told` is named by itself. */
export function packageDeletionImpacts(
  deletion: TriedDeletion,
  packageIds: readonly PackageId[],
  told: readonly ProblemSubject[] = [],
): readonly PackageDeletionImpact[] {
  const errorsIn = errorsBeside(deletion)
  return packageIds.flatMap((id) => {
    const revised = revisedPackage(deletion, id)
    if (revised === undefined) return []
    const things = brokenThingsOf(revised)
    const broken = { ...revised.after.pkg.toRef(), things, rowCount: lostRowCount(revised), errors: [] }
    const errors = errorsIn(broken, told)
    return isConcerned({ ...broken, errors }) ? [{ ...broken, errors }] : []
  })
}

/** They tell of rows that are counted already. */
const ROW_FINDINGS: ReadonlySet<string> = new Set<PackageIssue['kind'] | TypeIssue['kind']>([
  'unhostedRow',
  'valuesOfAbsentProperties',
])

/** The checks find what no list foresees, such as a reference to a row that goes along. */
export function errorsBeside(
  deletion: TriedDeletion,
): (concerned: ConcernedThings<string>, told?: readonly ProblemSubject[]) => readonly Finding[] {
  const changedTypes = changedTypesOf(deletion)
  return (concerned, told = []) => {
    const { packageId, things } = concerned
    const isEdited = deletion.before.getPackage(packageId) !== deletion.after.getPackage(packageId)
    const mayFail =
      isEdited || isConcerned(concerned) || hasToDoWith(requirePackage(deletion.before, packageId), changedTypes)
    if (!mayFail) return []
    const toldKeys = new Set([...told, ...Object.values(things).flat()].map(ProblemSubject.toKeyString))
    return newErrors(deletion, packageId).filter(
      ({ subject, source }) =>
        !toldKeys.has(ProblemSubject.toKeyString(subject)) && !('kind' in source && ROW_FINDINGS.has(source.kind)),
    )
  }
}

function brokenThingsOf(revised: RevisedPackage): PackageDeletionImpact['things'] {
  const { pkg } = revised.after
  const packageId = pkg.id
  const masterData = pkg.masterDataResources.toArray()
  const userData = pkg.userDataResources.toArray()
  const resources: readonly (MasterDataResource | UserDataResource)[] = [...masterData, ...userData]
  const transforms = pkg.actionTransforms.toArray()
  const types = pkg.domainTypes.toArray()
  const subjectOfType = ({ id }: DomainType): ProblemSubject => ({ kind: 'domainType', packageId, domainTypeId: id })
  const subjectOf = resourceSubjectIn(packageId)
  const subjectOfTransform = ({ id }: (typeof transforms)[number]): ProblemSubject => ({
    kind: 'actionTransform',
    packageId,
    actionTransformId: id,
  })
  const isTypeLost = (typeId: DomainTypeId) => isLost(revised, (bound) => isTypeNamed(bound, typeId))
  const isResourceLost = (ref: ResourceRef | ExternalResourceRef) =>
    isLost(revised, (bound) => bound.resolveResourceRef(ref) !== undefined)
  return {
    brokenOverlays: types
      .filter(({ id, kind }) => kind === 'overlay' && isLost(revised, (bound) => isOperable(bound, id)))
      .map(subjectOfType),
    mountedResources: resources.filter((resource) => losesRows(resource, revised)).map(subjectOf),
    brokenBindings: resources
      .filter((resource) => !losesRows(resource, revised) && losesProperties(resource, revised))
      .map(subjectOf),
    unresolvedExpressions: masterData
      .filter((resource) =>
        isLost(revised, (bound) => (unresolvedAggregationReferencesInPackage(resource, bound) ?? []).length === 0),
      )
      .map(subjectOf),
    resourceReferences: [
      ...masterData.filter((resource) => losesResource(resource, revised)).map(subjectOf),
      ...userData
        .filter(
          ({ linkedMasterResourceId: id }) => id && isLost(revised, (bound) => bound.pkg.masterDataResources.has(id)),
        )
        .map(subjectOf),
      ...transforms
        .filter(({ importedResourceRefs, outputs }) => {
          const ofOutputs = outputs.flatMap((output) => (output.kind === 'direct' ? (output.resourceRef ?? []) : []))
          return [...importedResourceRefs, ...ofOutputs].some(isResourceLost)
        })
        .map(subjectOfTransform),
      ...types
        .filter(({ delegatedActions }) =>
          delegatedActions.toArray().some(({ targetResource }) => isResourceLost(targetResource)),
        )
        .map(subjectOfType),
    ],
    transformReferences: actionTransformUsers(pkg.structure, (ownerId, transformId) =>
      isLost(revised, (bound) => bound.resolveCrossPackageRef(ownerId, transformId).kind === 'resolved'),
    ).map(({ subject }) => subject),
    refPropertyTypes: types.filter((type) => losesTargets(type, revised)).map(subjectOfType),
    brokenTransforms: transforms
      .filter(({ parameters }) =>
        [...parameters].some(({ type }) => {
          const typeId = PropertyType.referencedTypeId(type, { includeInline: true })
          return typeId !== undefined && isTypeLost(typeId)
        }),
      )
      .map(subjectOfTransform),
    uiComponents: pkg.uiComponents
      .toArray()
      .filter((definition) => uiComponentReferencedTypeIds(definition).some(isTypeLost))
      .map(({ id: definitionId }) => ({ kind: 'uiComponent', packageId, definitionId })),
  }
}

export const resourceSubjectIn =
  (packageId: PackageId) =>
  (resource: MasterDataResource | UserDataResource): ProblemSubject =>
    'projectionBindings' in resource
      ? { kind: 'userDataResource', packageId, resourceId: resource.id }
      : { kind: 'masterDataResource', packageId, resourceId: resource.id }

const isOperable = ({ project, pkg }: ProjectPackage, typeId: DomainTypeId): boolean =>
  collectInoperableDeclarations(project).get(pkg.id)?.has(typeId) === false

const isTypeNamed = ({ project, pkg }: ProjectPackage, targetTypeId: DomainTypeId): boolean =>
  keyTargetsOf(project.structure, pkg.id, 'package').targetOf({ declaringPackageId: pkg.id, targetTypeId }).kind ===
  'resolved'

/** A resource without a mount of its own shows the rows of the one above it, where that is told. */
function losesRows(resource: MasterDataResource | UserDataResource, revised: RevisedPackage): boolean {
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
function losesProperties(resource: MasterDataResource | UserDataResource, { before, after }: RevisedPackage): boolean {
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

function losesResource({ resourceLinks, rowSelection }: MasterDataResource, revised: RevisedPackage): boolean {
  const { resourceRef, zuqMounts } = resourceLinks
  if (resourceRef !== undefined && isLost(revised, (bound) => bound.resolveResourceRef(resourceRef) !== undefined))
    return true
  if (
    rowSelection?.kind === 'matched' &&
    isLost(revised, ({ pkg }) => pkg.masterDataResources.has(rowSelection.ancestorResourceId))
  )
    return true
  // The id may lead to a resource of another package afterwards.
  return zuqMounts.some(({ mountedResourceId }) => {
    if (mountedResourceId === undefined) return false
    const earlier = revised.before.resolveMasterDataResourceId(mountedResourceId)
    const now = revised.after.resolveMasterDataResourceId(mountedResourceId)
    return earlier.kind === 'masterData' && !(now.kind === 'masterData' && now.pkg.id === earlier.pkg.id)
  })
}

function losesTargets(type: DomainType, { before, after }: RevisedPackage): boolean {
  const unreachableIn = ({ project, pkg }: ProjectPackage) =>
    type.declared.toArray().flatMap((property) => unreachableTargetsOf(property, { project, packageId: pkg.id })).length
  const now = unreachableIn(after)
  return now > 0 && now > unreachableIn(before)
}

/** Rows that the package still stores, and what it changes in rows of others. */
function lostRowCount(revised: RevisedPackage): number {
  const { pkg } = revised.after
  const isTypeLost = (type: PackageTypeKey) =>
    isLost(
      revised,
      (bound) => bound.project.typeIndex.selectInstanceTypeDefinition(bound.pkg, type).kind === 'selected',
    )
  return [pkg.authoredInstances, pkg.overlayInstances].reduce(
    (count, rows) => rows.types.filter(isTypeLost).reduce((sum, type) => sum + rows.getByType(type).size, count),
    0,
  )
}
