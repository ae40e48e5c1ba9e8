/*
 * Turns the shape of an inline value into what an editor can show, or into a refusal with the
 * properties that lead to the fault. A request builds a registry and a resolver, lets resolveShape
 * do the recursive work and then maps its result: toView and nestedView call each other down the
 * nested records, and toRefusalView replaces the steps of the path with full properties. The
 * outcome is remembered by structure, catalog and reference.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { InlinePropertyType } from '#core/values/types/property-type.ts'
import { CanonicalTypeRegistry } from './canonical-type-registry.ts'
import { canonicalTypesOf } from './canonical-types.ts'
import {
  type InlineValueFailure,
  type InlineValueMember,
  type InlineValueRefusal,
  type InlineValueShape,
  inlineTypeResolverOf,
  resolveShape,
} from './inline-value-shape.ts'

/** A type whose values stand in place, as editors show it. */
export type InlineShapeView = {
  readonly type: PackageTypeKey
  readonly typeName: DomainTypeName
  readonly members: readonly InlineMemberView[]
}

type InlineMemberView = {
  readonly property: DomainTypeProperty
  /**
   * The type that declares the property, which need not be the type that shows it.
   */
  readonly declaration: PackageTypeKey
  /** Only of a member that is such a value itself. */
  readonly nested?: InlineShapeView
}

/** Why a value cannot be edited in place. */
export type InlineShapeRefusalView = {
  /** From the outermost type to the member at fault. */
  readonly memberPath: readonly DomainTypeProperty[]
  readonly refusal: InlineValueRefusal
}

type InlineShapeOutcome =
  | { readonly kind: 'representable'; readonly shape: InlineShapeView }
  | ({ readonly kind: 'refused' } & InlineShapeRefusalView)

const outcomes = new WeakChainCache<InlineShapeOutcome>()

/** The same object for all revisions that differ in rows alone. */
export function resolveInlineAssetShapeView({
  project,
  catalog,
  type,
  declaringPackageId,
}: {
  readonly project: Project
  readonly catalog: Catalog
  readonly type: InlinePropertyType
  readonly declaringPackageId: PackageId
}): InlineShapeOutcome {
  // The same target id can mean different things from different packages, so both are part of the
  // key. As JSON, a missing target becomes null and cannot be confused with an id, which stands in
  // quotes.
  const reference = JSON.stringify([declaringPackageId, type.targetTypeId])
  // The project itself is no key, only its structure is. Nothing computed in here may therefore
  // depend on content that can change while the structure stays the same object.
  return cachedComputeWeakChain(outcomes, [project.structure, catalog], reference, () => {
    const registry = new CanonicalTypeRegistry(project, canonicalTypesOf(project.structure, catalog))
    const resolver = inlineTypeResolverOf(registry, project)
    // The outermost type has no member above it, hence the empty path and the empty set; a refusal
    // of that type itself has an empty memberPath.
    const shape = resolveShape(type, { declaringPackageId, resolver, memberPath: [], resolving: new Set() })
    return shape.kind === 'success'
      ? { kind: 'representable', shape: toView(shape.value) }
      : { kind: 'refused', ...toRefusalView(shape.error) }
  })
}

/**
 * This recursion ends because resolveShape refuses types that contain themselves.
 */
const toView = ({ type, snapshot, members }: InlineValueShape): InlineShapeView => ({
  type,
  typeName: snapshot.resolved.name,
  members: members.map((member) => ({
    property: member.property,
    declaration: snapshot.resolved.properties.requireDeclaringType(member.property.id),
    ...nestedView(member),
  })),
})

function nestedView(member: InlineValueMember): Pick<InlineMemberView, 'nested'> {
  switch (member.kind) {
    case 'value':
      return {}
    case 'inline':
      return { nested: toView(member.shape) }
    case 'compositionDisabled':
      // The resolver above is made with the default options, under which a disabled member fails
      // the whole shape. Passing keepDisabledMembers there would make this case reachable.
      return invariantViolation('Invariant violation: shapes are viewed without the members that are disabled')
  }
}

/**
 * Each step carries the snapshot of the type that holds the property, so the lookup is made in
 * that type and not in the outermost one.
 */
const toRefusalView = ({ memberPath, refusal }: InlineValueFailure): InlineShapeRefusalView => ({
  memberPath: memberPath.map(
    ({ propertyId, snapshot }) =>
      snapshot.resolved.effectiveProperties.byId.get(propertyId) ??
      invariantViolation(`Invariant violation: the refused member ${propertyId} is missing from its type`),
  ),
  refusal,
})
