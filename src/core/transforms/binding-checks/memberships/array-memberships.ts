import type { Catalog } from '#core/catalog/catalog.ts'
import type { CatalogSchemaError, CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import type { ArrayMembershipProjection } from '#core/model/bindings/user-data/user-data-projection.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import {
  type ArrayMembershipAdoption,
  type ArrayMembershipBlocker,
  checkArrayMembershipAdoption,
} from '#core/rows/binding-access/array-membership-adoption.ts'
import { comparableScalarType } from '#core/rows/binding-analysis/catalog-field-type.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { type ChildKeyAnswer, type MembershipTarget, prepareChildResourceKeyIdentity } from './child-resource-keys.ts'

/** Why a projection marks no rows any more. */
export type ArrayMembershipReason =
  /** The model has no such list. */
  | 'missingArrayParameter'
  | 'unresolvedTargetMountPath'
  | 'missingTargetProperty'
  | 'nonBoolTargetProperty'
  | 'nonScalarTargetKey'
  | 'incompatibleElementType'
  /** Neither the linked master nor a resource below it sends the rows. */
  | 'unreachableChildResource'
  /** The rows are sent under another key. */
  | 'targetKeyNotSent'

type ArrayMembershipEvaluation =
  { readonly status: 'valid' } | { readonly status: 'stale'; readonly reasons: readonly ArrayMembershipReason[] }

/** What a list holds, as far as single values can be compared with it. */
type ArrayElementType = { readonly kind: 'scalar'; readonly primitiveType: PrimitiveType } | { readonly kind: 'other' }

/** The catalog lacks a model that must be known to judge the projections. */
export type MembershipCatalogError = CatalogSchemaError | NotFoundError

/** The resource of a player's list, in its package. */
export type MembershipQuestion = {
  readonly bound: ProjectPackage
  readonly catalog: Catalog
  readonly resource: UserDataResource
}

function evaluateArrayMembershipTargetProperties(
  { targetPropertyId, targetKeyPropertyId }: Pick<MembershipTarget, 'targetPropertyId' | 'targetKeyPropertyId'>,
  properties: ReadonlyMap<PropertyId, DomainTypeProperty>,
  elementType: ArrayElementType,
): readonly ArrayMembershipReason[] {
  const reasons: ArrayMembershipReason[] = []
  const target = properties.get(targetPropertyId)
  if (target === undefined) reasons.push('missingTargetProperty')
  else if (!PropertyType.isBoolPrimitive(target.type)) reasons.push('nonBoolTargetProperty')
  const keyType = properties.get(targetKeyPropertyId)?.type
  if (keyType?.kind !== 'primitive') reasons.push('nonScalarTargetKey')
  else if (elementType.kind === 'scalar' && elementType.primitiveType !== keyType.primitiveType) {
    reasons.push('incompatibleElementType')
  }
  return reasons
}

type ArrayMembershipDuplicate = 'duplicateTarget' | 'duplicateSource'

/** Marks every projection but the first that writes one property, or that compares one list with one key. */
export class ArrayMembershipDuplicateTracker {
  readonly #bound: ProjectPackage
  readonly #targets = new Set<string>()
  readonly #sources = new Set<string>()

  constructor(bound: ProjectPackage) {
    this.#bound = bound
  }

  record(projection: MembershipTarget & { readonly parameterName: string }): readonly ArrayMembershipDuplicate[] {
    const { parameterName, targetMountPath, targetPropertyId, targetKeyPropertyId } = projection
    const target = this.#propertyKey(targetMountPath, targetPropertyId)
    const source = JSON.stringify([parameterName, this.#propertyKey(targetMountPath, targetKeyPropertyId)])
    const duplicates: readonly (ArrayMembershipDuplicate | undefined)[] = [
      this.#targets.has(target) ? 'duplicateTarget' : undefined,
      this.#sources.has(source) ? 'duplicateSource' : undefined,
    ]
    this.#targets.add(target)
    this.#sources.add(source)
    return duplicates.filter((duplicate) => duplicate !== undefined)
  }

  /** A property that is gone is known by where it was. */
  #propertyKey(mountPath: MountPath, propertyId: PropertyId): string {
    return (
      this.#bound.mountPropertyKey(mountPath, propertyId) ??
      JSON.stringify(['unresolved', MountPath.toResolutionKey(mountPath), propertyId])
    )
  }
}

type Evaluations = ReadonlyMap<ArrayMembershipProjection, ArrayMembershipEvaluation>

const remembered = new WeakChainCache<Result<Evaluations, MembershipCatalogError>>()

/** Of all such projections of a resource. */
export const evaluateArrayMemberships = ({
  bound,
  catalog,
  resource,
}: MembershipQuestion): Result<Evaluations, MembershipCatalogError> =>
  cachedComputeWeakChain(remembered, [bound.project.structure, catalog, resource], bound.pkg.id, () => {
    const model = catalog.getModelFor(resource.location)
    const slots = model && catalog.resolveResourceModelProperties(model, 'userData')
    if (slots?.kind === 'failure') return slots
    const { linkedMasterResourceId: masterId } = resource
    // Without a master the memberships are not adopted, which is told instead.
    const rootId = masterId && bound.pkg.masterDataResources.has(masterId) ? masterId : undefined
    const prepared: Result<((target: MembershipTarget) => ChildKeyAnswer) | undefined, NotFoundError> =
      rootId === undefined ? Result.success(undefined) : prepareChildResourceKeyIdentity(rootId, { bound, catalog })
    return Result.map(prepared, (answerOf) => {
      const evaluate = (projection: ArrayMembershipProjection): ArrayMembershipEvaluation => {
        const reasons = staleReasonsOf(projection, bound, slots?.value)
        if (reasons.length > 0) return { status: 'stale', reasons }
        const answer = answerOf?.(projection) ?? 'matched'
        return answer === 'matched' ? VALID : { status: 'stale', reasons: [UNREACHED_REASONS[answer]] }
      }
      const projections = resource.projectionBindings.ofKind('arrayMembership')
      return new Map(projections.map((projection) => [projection, evaluate(projection)]))
    })
  })

const VALID: ArrayMembershipEvaluation = { status: 'valid' }

const UNREACHED_REASONS: Readonly<Record<Exclude<ChildKeyAnswer, 'matched'>, ArrayMembershipReason>> = {
  unreachable: 'unreachableChildResource',
  mismatch: 'targetKeyNotSent',
}

/** Of a model that the catalog lacks nothing is said. */
function staleReasonsOf(
  projection: ArrayMembershipProjection,
  bound: ProjectPackage,
  slots: readonly CatalogSchemaSlot[] | undefined,
): readonly ArrayMembershipReason[] {
  const type = slots?.find(({ name }) => name === projection.parameterName)?.type
  const isList = slots === undefined || type?.kind === 'array' || type?.kind === 'modelArray'
  const scalar = type?.kind === 'array' ? comparableScalarType(type.elementType) : undefined
  const elementType = scalar === undefined ? OTHER_ELEMENTS : ({ kind: 'scalar', primitiveType: scalar } as const)
  const site = bound.resolveMountPathToSite(projection.targetMountPath)
  return [
    ...(isList ? [] : (['missingArrayParameter'] as const)),
    ...(site === undefined
      ? (['unresolvedTargetMountPath'] as const)
      : evaluateArrayMembershipTargetProperties(projection, mountedSiteEffectiveProperties(site).byId, elementType)),
  ]
}

const OTHER_ELEMENTS: ArrayElementType = { kind: 'other' }

/** Why generated code leaves memberships of a resource unwritten. */
type UnwrittenMembershipIssue =
  | { readonly kind: 'unadopted'; readonly blocker: ArrayMembershipBlocker }
  | { readonly kind: 'allStale' }
  | {
      readonly kind: 'dropped'
      readonly dropped: readonly {
        readonly parameterName: KvxPropertyName
        readonly reasons: readonly ArrayMembershipReason[]
      }[]
      readonly routedCount: number
      readonly adoptedCount: number
    }

type DroppedIssue = Extract<UnwrittenMembershipIssue, { readonly kind: 'dropped' }>

type RoutedArrayMemberships =
  | {
      readonly kind: 'unwritten'
      readonly unwritten: readonly ArrayMembershipProjection[]
      readonly issue: Exclude<UnwrittenMembershipIssue, DroppedIssue>
    }
  | {
      readonly kind: 'adopted'
      readonly adoption: Extract<ArrayMembershipAdoption, { readonly kind: 'adoptable' }>
      readonly mappings: readonly ArrayMembershipProjection[]
      readonly dropped?: { readonly mappings: readonly ArrayMembershipProjection[]; readonly issue: DroppedIssue }
    }

/** Which memberships the generated class of a type takes over. `routed` are those that lead to the type. */
export function evaluateRoutedArrayMemberships(
  question: MembershipQuestion,
  routed: readonly ArrayMembershipProjection[],
): Result<RoutedArrayMemberships, MembershipCatalogError> {
  const { bound, catalog, resource } = question
  const adoption = checkArrayMembershipAdoption(resource, bound.pkg, catalog)
  if (adoption.kind === 'blocked') {
    const { blocker } = adoption
    return Result.success({ kind: 'unwritten', unwritten: routed, issue: { kind: 'unadopted', blocker } })
  }
  return Result.map(evaluateArrayMemberships(question), (evaluations): RoutedArrayMemberships => {
    const mappings = routed.filter((mapping) => evaluations.get(mapping)?.status === 'valid')
    if (mappings.length === 0) return { kind: 'unwritten', unwritten: routed, issue: { kind: 'allStale' } }
    const dropped = routed.flatMap((mapping) => {
      const evaluation = evaluations.get(mapping)
      return evaluation?.status === 'stale' ? [{ mapping, reasons: evaluation.reasons }] : []
    })
    if (dropped.length === 0) return { kind: 'adopted', adoption, mappings }
    const issue: DroppedIssue = {
      kind: 'dropped',
      dropped: dropped.map(({ mapping: { parameterName }, reasons }) => ({ parameterName, reasons })),
      routedCount: routed.length,
      adoptedCount: mappings.length,
    }
    return { kind: 'adopted', adoption, mappings, dropped: { mappings: dropped.map(({ mapping }) => mapping), issue } }
  })
}
