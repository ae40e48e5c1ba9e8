/*
 * Works out the nested record that an inline property delivers, or the first reason why it cannot
 * be delivered. resolveShape and resolveMember call each other: a type is looked up through the
 * resolver, its members are resolved, and their sizes are added up on the way back. The site
 * passed down carries the path for messages and the types being resolved, which stops cycles. The
 * resolver is shared by the whole descent and remembers finished shapes, so one resolver must
 * serve only one state of the project.
 */
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { StandingPackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'
import type { CanonicalTypeRegistry } from './canonical-type-registry.ts'
import type { CompositionSource } from './composition-source.ts'

/** A value of another type that is delivered in place, as one nested record. */
export type InlineValueShape = {
  readonly type: PackageTypeKey
  readonly snapshot: CompiledSnapshot
  readonly members: readonly InlineValueMember[]
  /** How many records stand in each other, this one included, and how many values they have together. */
  readonly extent: { readonly levels: number; readonly values: number }
}

/** The engine loses what lies some ten levels deep, and every row gets each of the values. */
export const MOST_INLINE_LEVELS = 8
/**
 * Both limits are inclusive: a shape of 5000 values passes, one of 5001 is refused.
 */
export const MOST_INLINE_VALUES = 5000

export type InlineValueMember = { readonly property: DomainTypeProperty } & (
  | { readonly kind: 'value' }
  | { readonly kind: 'inline'; readonly shape: InlineValueShape }
  /** Only for resolvers that keep such members. */
  | { readonly kind: 'compositionDisabled'; readonly refusal: DisabledComposition }
)

type DisabledComposition = {
  readonly kind: 'compositionDisabled'
  readonly reason: CompositionSource
  readonly packages: readonly StandingPackageRef[]
}

type UnsupportedMember = {
  readonly kind: 'memberKindUnsupported'
  /**
   * These are the kinds that resolveMember refuses. To support another kind, exclude it here and
   * give it a case there.
   */
  readonly memberKind: Exclude<PropertyType['kind'], 'primitive' | 'enum' | 'ref' | 'inline'>
}

export type InlineValueRefusal =
  | { readonly kind: 'targetTypeMissing' | 'targetTypeUnavailable' | 'selfContaining' | 'keyedType' | 'tooLarge' }
  | DisabledComposition
  | UnsupportedMember

/** The steps from the outermost shape to a member. */
type InlineMemberPath = readonly {
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
  /** The type that holds the property. */
  readonly snapshot: CompiledSnapshot
}[]

/**
 * The path ends with the member whose type was refused, and is empty if that is the outermost
 * type.
 */
export type InlineValueFailure = { readonly memberPath: InlineMemberPath; readonly refusal: InlineValueRefusal }

export type InlineTypeResolver = {
  readonly resolveType: (
    targetTypeId: DomainTypeId,
    declaringPackageId: PackageId,
  ) =>
    | { readonly kind: 'absent' }
    | (Omit<DisabledComposition, 'kind'> & { readonly kind: 'disabled' })
    | { readonly kind: 'composed'; readonly snapshot: CompiledSnapshot }
  /**
   * When set, a member of a disabled type stays in the shape as a marked member instead of failing
   * the whole shape.
   */
  readonly options: { readonly keepDisabledMembers: boolean }
  /** By the reference: types that hold each other in several places would take ever longer. */
  readonly knownShapes: Map<string, InlineValueShape>
}

export const inlineTypeResolverOf = (
  registry: CanonicalTypeRegistry,
  project: Project,
  options: InlineTypeResolver['options'] = { keepDisabledMembers: false },
): InlineTypeResolver => ({
  options,
  knownShapes: new Map(),
  resolveType(targetTypeId, declaringPackageId) {
    // The target id is read from the view of the declaring package, which may lead to a type that
    // another package introduced.
    const type = registry.canonicalTypeForReference(targetTypeId, declaringPackageId)
    const composition = type && registry.compositionForType(type)
    if (composition === undefined) return { kind: 'absent' }
    if (composition.kind === 'composed') return composition
    // Several causes may lie in one package; the set names that package once.
    const packageIds = new Set(composition.source.causes.map(({ packageId }) => packageId))
    const packages = Array.from(packageIds, (packageId) => project.standingPackageRef(packageId))
    return { kind: 'disabled', reason: composition.source, packages }
  },
})

/** Where a shape stands inside others. */
type InlineValueSite = {
  /**
   * The package whose declaration holds the reference, not the one where the descent began.
   */
  readonly declaringPackageId: PackageId
  readonly resolver: InlineTypeResolver
  readonly memberPath: InlineMemberPath
  /** Text keys of the types that hold it. */
  readonly resolving: ReadonlySet<string>
}

export function resolveShape(
  { targetTypeId }: Extract<PropertyType, { readonly kind: 'inline' }>,
  { declaringPackageId, resolver, memberPath, resolving }: InlineValueSite,
): Result<InlineValueShape, InlineValueFailure> {
  // Failures carry the path of this site and are therefore not remembered, unlike shapes, which
  // hold no path and fit wherever the same reference occurs.
  const refuse = (refusal: InlineValueRefusal) => Result.failure({ memberPath, refusal })
  if (targetTypeId === undefined) return refuse({ kind: 'targetTypeMissing' })
  const reference = `${declaringPackageId}/${targetTypeId}`
  // A type still being resolved is not in the map yet, so a cycle gets past this lookup and is
  // caught by the check on resolving below.
  const known = resolver.knownShapes.get(reference)
  if (known !== undefined) return Result.success(known)
  const target = resolver.resolveType(targetTypeId, declaringPackageId)
  if (target.kind === 'absent') return refuse({ kind: 'targetTypeUnavailable' })
  // The kind must come after the spread, or the 'disabled' of the target would overwrite it.
  if (target.kind === 'disabled') return refuse({ ...target, kind: 'compositionDisabled' })
  const { snapshot } = target
  const { canonicalType: type, resolved } = snapshot
  if (type === undefined) return refuse({ kind: 'targetTypeUnavailable' })
  const typeKey = PackageTypeKey.toKeyString(type)
  // Compared by canonical type and not by reference, because references from different packages
  // can mean the same type. For Top with part of type Part, which has top of type Top, the second
  // arrival at Top finds its key here.
  if (resolving.has(typeKey)) return refuse({ kind: 'selfContaining' })
  if (resolved.identity.compositeKey !== undefined) return refuse({ kind: 'keyedType' })
  // Each member is resolved from the package that declares it, as an overlay may have added it.
  // The set of holding types is copied rather than extended, so two sibling members may have the
  // same type without counting as a cycle.
  const members = Result.traverse(resolved.effectiveProperties.ordered, (property) =>
    resolveMember(property, {
      declaringPackageId: resolved.properties.requireDeclaringType(property.id).packageId,
      resolver,
      memberPath: [...memberPath, { propertyId: property.id, propertyName: property.name, snapshot }],
      resolving: new Set([...resolving, typeKey]),
    }),
  )
  // Passed on unchanged, since its path already leads from the outermost type to the fault.
  if (members.kind === 'failure') return members
  const extent = extentOf(members.value)
  // Checked once the members are known, so an inner shape that is too large is refused before its
  // holders are measured.
  if (extent.levels > MOST_INLINE_LEVELS || extent.values > MOST_INLINE_VALUES) return refuse({ kind: 'tooLarge' })
  const shape = { type, snapshot, members: members.value, extent }
  // Later members with the same reference take this shape without a new descent. Without it, three
  // parts per level would triple the work with each level.
  resolver.knownShapes.set(reference, shape)
  return Result.success(shape)
}

function extentOf(members: readonly InlineValueMember[]): InlineValueShape['extent'] {
  const records = members.flatMap((member) => (member.kind === 'inline' ? [member.shape.extent] : []))
  // A record of id and price has 1 level and 2 values. A record of id and one such part has 2
  // levels and 2 + 2 = 4 values, as the part itself counts too. The 0 in the maximum covers
  // records without nested ones, for which Math.max would otherwise give -Infinity.
  return {
    levels: 1 + Math.max(0, ...records.map(({ levels }) => levels)),
    values: members.length + records.reduce((sum, { values }) => sum + values, 0),
  }
}

/** The path of the site ends with the member itself. */
function resolveMember(
  property: DomainTypeProperty,
  site: InlineValueSite,
): Result<InlineValueMember, InlineValueFailure> {
  const { type } = property
  switch (type.kind) {
    case 'primitive':
    case 'enum':
    // A reference is not followed, so a type may refer back to its holder without containing
    // itself.
    case 'ref':
      return Result.success({ kind: 'value', property })
    case 'inline': {
      const shape = resolveShape(type, site)
      if (shape.kind === 'success') return Result.success({ kind: 'inline', property, shape: shape.value })
      const { refusal, memberPath } = shape.error
      // The path has the same length only if the type of this very member was refused; a fault
      // further in has a longer one. For part.torn both lengths are 2 at torn, so torn is kept and
      // part resolves as usual. A disabled outermost type has no member to be kept as and still
      // fails.
      const isOwn = memberPath.length === site.memberPath.length
      return site.resolver.options.keepDisabledMembers && refusal.kind === 'compositionDisabled' && isOwn
        ? Result.success({ kind: 'compositionDisabled', property, refusal })
        : shape
    }
    case 'list':
    case 'verifyAction':
    case 'consumeAction':
    case 'acquireAction':
    case 'localizedString': {
      const refusal = { kind: 'memberKindUnsupported', memberKind: type.kind } as const
      return Result.failure({ memberPath: site.memberPath, refusal })
    }
    default:
      // Keeps the switch complete: a new kind of property type without a case no longer narrows to
      // never and fails type checking.
      return assertNever(type)
  }
}
