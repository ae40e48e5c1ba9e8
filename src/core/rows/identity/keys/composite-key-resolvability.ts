import { sortedCompositeKeyOrder } from '#core/model/domain-types/identity/composite-id-order.ts'
import {
  type CompositeKeyMemberCause,
  classifyLocalCompositeKeyMember,
} from '#core/model/domain-types/identity/composite-key-members.ts'
import type { RefTargetIdentity, RefTargetRequest } from '#core/model/project/project-package.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { type KeyReferenceMember, keyReferenceMembers } from '#core/rows/identity/references/key-targets.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PropertyName } from '#core/values/names/names.ts'

/** Gives the type that a reference names, as the checked package reads it. */
type RefTargetLookup = (request: RefTargetRequest) => RefTargetIdentity | undefined

/** What keeps the references of a key from leading to ids. */
type CompositeKeyRefTraversalIssue =
  | {
      readonly kind: 'targetUnset'
      /** The reference, in the key of the type `read`. */
      readonly holder: KeyReferenceMember
      readonly read: ResolvedType
      /** The reference is the member itself, not one of a type that it leads to. */
      readonly atMember: boolean
    }
  | { readonly kind: 'targetMissing'; readonly refTarget: RefTargetRequest }
  /** `chain` leads from the owner to a type that stands in it already. */
  | { readonly kind: 'cycle'; readonly refTarget: PackageTypeKey; readonly chain: readonly PackageTypeKey[] }

type KeyReferenceWalk = {
  readonly owner: PackageTypeKey
  /** One member of the owner's key. */
  readonly initialRef: { readonly member: KeyReferenceMember; readonly read: ResolvedType }
  readonly lookup: RefTargetLookup
}

/** A type on the way, with the references of its key that are still to be followed. */
type Visit = {
  readonly type: PackageTypeKey
  readonly read: ResolvedType
  readonly references: Iterator<KeyReferenceMember>
}

/** Follows one member of a key from type to type, and each type once, however many ways lead there. */
function collectCompositeKeyRefTraversalIssues({
  owner,
  initialRef,
  lookup,
}: KeyReferenceWalk): readonly CompositeKeyRefTraversalIssue[] {
  const issues: CompositeKeyRefTraversalIssue[] = []
  const way: Visit[] = [{ type: owner, read: initialRef.read, references: [initialRef.member].values() }]
  /** The types that were met; those that the way has left are done. */
  const states = new Map<string, 'onWay' | 'done'>([[PackageTypeKey.toKeyString(owner), 'onWay']])
  for (let visit = way.at(-1); visit !== undefined; visit = way.at(-1)) {
    const next = visit.references.next()
    if (next.done) {
      way.pop()
      states.set(PackageTypeKey.toKeyString(visit.type), 'done')
      continue
    }
    const { declaration, targetTypeId } = next.value
    if (targetTypeId === undefined) {
      issues.push({ kind: 'targetUnset', holder: next.value, read: visit.read, atMember: way.length === 1 })
      continue
    }
    const refTarget = { declaringPackageId: declaration.packageId, targetTypeId }
    const target = lookup(refTarget)
    if (target === undefined) {
      issues.push({ kind: 'targetMissing', refTarget })
      continue
    }
    const { type, resolution } = target
    const typeKey = PackageTypeKey.toKeyString(type)
    const state = states.get(typeKey)
    if (state === 'onWay') {
      issues.push({ kind: 'cycle', refTarget: type, chain: [...way.map((step) => step.type), type] })
    } else if (state === undefined) {
      states.set(typeKey, 'onWay')
      way.push({ type, read: resolution.resolved, references: keyReferenceMembers(resolution.resolved).values() })
    }
  }
  return issues
}

/** Why a key member that refers to rows gives no ids. */
type ReferenceCause =
  | {
      readonly code: 'compositeKeyRefTargetUnset'
      readonly holderTypeName: DomainTypeName
      readonly holderPropertyName: PropertyName
      /** The package that declares the property. */
      readonly holderPackageId: PackageId
      readonly holderIsMember: boolean
    }
  | { readonly code: 'compositeKeyRefTargetMissing'; readonly refTarget: RefTargetRequest }
  | {
      readonly code: 'compositeKeyRefersCircular'
      readonly refTarget: RefTargetRequest
      readonly chain: readonly PackageTypeKey[]
    }

type UnknownMember = Extract<CompositeKeyMemberCause, { readonly code: 'compositeKeyUnknownMember' }>

/** A member of a key that gives ids to no row, whatever the rows hold. */
export type CompositeKeyResolvabilityIssue = { readonly memberPropertyId: PropertyId } & (
  | (UnknownMember & { readonly memberName?: undefined })
  | ((Exclude<CompositeKeyMemberCause, UnknownMember> | ReferenceCause) & { readonly memberName: PropertyName })
)

type KeyToValidate = {
  readonly target: {
    /** Absent behind a broken source. */
    readonly canonicalType?: PackageTypeKey | undefined
    readonly resolved: ResolvedType
  }
  readonly lookup: RefTargetLookup
}

/** In the order of the id. */
export function validateCompositeKeyResolvability({
  target: { canonicalType, resolved },
  lookup,
}: KeyToValidate): readonly CompositeKeyResolvabilityIssue[] {
  const references = new Map(keyReferenceMembers(resolved).map((member) => [member.propertyId, member]))
  const owner = canonicalType ?? resolved.host
  return sortedCompositeKeyOrder(resolved.identity.compositeKey ?? []).flatMap((memberPropertyId) => {
    const property = resolved.effectiveProperties.byId.get(memberPropertyId)
    const causes = classifyLocalCompositeKeyMember(property).causes
    const member = references.get(memberPropertyId)
    const traversalIssues =
      member === undefined
        ? []
        : collectCompositeKeyRefTraversalIssues({ owner, initialRef: { member, read: resolved }, lookup })
    return [...causes, ...traversalIssues.map(referenceCause)].map(
      (cause): CompositeKeyResolvabilityIssue =>
        cause.code === 'compositeKeyUnknownMember' || property === undefined
          ? { code: 'compositeKeyUnknownMember', memberPropertyId }
          : { ...cause, memberPropertyId, memberName: property.name },
    )
  })
}

function referenceCause(issue: CompositeKeyRefTraversalIssue): ReferenceCause {
  switch (issue.kind) {
    case 'targetUnset':
      return {
        code: 'compositeKeyRefTargetUnset',
        holderTypeName: issue.read.name,
        holderPropertyName: issue.holder.propertyName,
        holderPackageId: issue.holder.declaration.packageId,
        holderIsMember: issue.atMember,
      }
    case 'targetMissing':
      return { code: 'compositeKeyRefTargetMissing', refTarget: issue.refTarget }
    case 'cycle': {
      const { packageId: declaringPackageId, domainTypeId: targetTypeId } = issue.refTarget
      return { code: 'compositeKeyRefersCircular', refTarget: { declaringPackageId, targetTypeId }, chain: issue.chain }
    }
    default:
      return assertNever(issue)
  }
}
