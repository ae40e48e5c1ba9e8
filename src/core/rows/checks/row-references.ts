import {
  type DomainTypeProperty,
  elementSchemaOf,
  InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import { inlineMemberOf } from '#core/model/instances/inline-element-ids.ts'
import type { RefTargetRequest } from '#core/model/project/project-package.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { isStaticList, isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { CellElementStep, InstanceCellError, NamedProperty } from './cell-causes.ts'
import { collectRefProperties, type RefProperty } from './reference-errors.ts'

/** A property that holds references, or a list whose elements do. */
export type ReferenceHolder = NamedProperty &
  (
    | { readonly kind: 'reference'; readonly reference: RefProperty }
    | { readonly kind: 'elements'; readonly members: readonly ReferenceHolder[] }
  )

const holdersOfType = new WeakMap<ResolvedType, readonly ReferenceHolder[]>()

const holdersOfProperties = new WeakChainCache<readonly ReferenceHolder[]>()

/** The same list after edits of other properties. */
export const referenceHoldersOf = (type: ResolvedType): readonly ReferenceHolder[] =>
  cachedCompute(holdersOfType, type, ({ effectiveProperties, properties }) => {
    const holding = effectiveProperties.ordered.filter(holdsReferences)
    const declarations = holding.map(({ id }) => properties.requireDeclaringType(id))
    return cachedComputeWeakChain(
      holdersOfProperties,
      holding,
      declarations.map(PackageTypeKey.toKeyString).join(),
      () => holding.flatMap((property) => holdersIn(property, properties.requireDeclaringType(property.id))),
    )
  })

function holdsReferences({ type }: DomainTypeProperty): boolean {
  const schema = elementSchemaOf(type)
  if (schema !== undefined) return InlineElementSchema.effectiveProperties(schema).ordered.some(holdsReferences)
  return (type.kind === 'list' ? type.elementType : type).kind === 'ref'
}

function holdersIn(property: DomainTypeProperty, declaration: PackageTypeKey): readonly ReferenceHolder[] {
  const named = { propertyId: property.id, propertyName: property.name }
  const schema = elementSchemaOf(property.type)
  if (schema === undefined) {
    const references = collectRefProperties([property], () => declaration)
    return references.map((reference) => ({ kind: 'reference', ...named, reference }))
  }
  const { ordered } = InlineElementSchema.effectiveProperties(schema)
  const members = ordered.flatMap((member) => holdersIn(member, declaration))
  return members.length === 0 ? [] : [{ kind: 'elements', ...named, members }]
}

/** What the references in rows of the type can name. */
export function referencedTargets(type: ResolvedType): readonly RefTargetRequest[] {
  const targets = new Map<string, RefTargetRequest>()
  const waiting = [...referenceHoldersOf(type)]
  for (const holder of waiting) {
    if (holder.kind === 'elements') {
      waiting.push(...holder.members)
      continue
    }
    const { targetTypeId, declaration } = holder.reference
    targets.set(`${declaration.packageId}/${targetTypeId}`, { declaringPackageId: declaration.packageId, targetTypeId })
  }
  return [...targets.values()]
}

/** What a cell, or a property of an element in it, stores of references. */
type StoredReferences = {
  readonly cell: NamedProperty
  readonly element?: NonNullable<InstanceCellError['element']>
  readonly reference: RefProperty
  readonly value: StaticValue
}

/** All references of a row: cell by cell, those of lists element by element. */
export const referencesOfRow = (
  type: ResolvedType,
  values: ReadonlyMap<PropertyId, StaticValue>,
): readonly StoredReferences[] =>
  referenceHoldersOf(type).flatMap((holder) => referencesIn(holder, values.get(holder.propertyId), holder, []))

function referencesIn(
  holder: ReferenceHolder,
  value: StaticValue | undefined,
  cell: NamedProperty,
  path: readonly CellElementStep[],
): readonly StoredReferences[] {
  if (value === undefined || value === null) return []
  const { propertyId, propertyName } = holder
  if (holder.kind === 'reference') {
    const element = path.length === 0 ? {} : { element: { path, propertyId, propertyName } }
    return [{ cell, ...element, reference: holder.reference, value }]
  }
  if (!isStaticList(value)) return []
  return value.flatMap((element, index) => {
    if (!isStaticObject(element)) return []
    const inside = [...path, { listPropertyId: propertyId, listPropertyName: propertyName, index }]
    return holder.members.flatMap((member) =>
      referencesIn(member, inlineMemberOf(element, member.propertyId), cell, inside),
    )
  })
}

/** Whether the row refers to a row by one of the ids. */
export const refersToOneOf = (
  ids: ReadonlySet<unknown>,
  type: ResolvedType,
  values: ReadonlyMap<PropertyId, StaticValue>,
): boolean => referenceHoldersOf(type).some((holder) => holdsOneOf(ids, holder, values.get(holder.propertyId)))

function holdsOneOf(ids: ReadonlySet<unknown>, holder: ReferenceHolder, value: StaticValue | undefined): boolean {
  if (holder.kind === 'reference') return isStaticList(value) ? value.some((id) => ids.has(id)) : ids.has(value)
  if (!isStaticList(value)) return false
  return value.some(
    (element) =>
      isStaticObject(element) &&
      holder.members.some((member) => holdsOneOf(ids, member, inlineMemberOf(element, member.propertyId))),
  )
}
