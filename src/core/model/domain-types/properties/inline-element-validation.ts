/*
 * Collects the faults of a property that lists inline elements, down through lists nested in its
 * elements. The walk checks the property's own type and hint, then the key and hints of its
 * element schema, then each declared child, and descends again where a child is such a list
 * itself. Each fault is paired with the path of ids and names that leads to it. Faults are
 * gathered side by side, so one does not hide the next.
 */
import type {
  DomainTypeStructuralError,
  ElementPropertyHintError,
  KeyMemberError,
} from '#core/model/domain-types/domain-type-error.ts'
import { collectKeyValidation } from '#core/model/domain-types/identity/composite-key-members.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { BindingHintPolicy, typeRefusalError } from './binding-hint-policy.ts'
import { type DeclaredProperties, type DomainTypeProperty, elementSchemaOf } from './property-tree.ts'

/**
 * Both lists run from the outermost property inwards and have equal length, with the id and the
 * name of one property at the same index.
 */
type PropertySite = {
  readonly propertyPath: readonly PropertyId[]
  readonly propertyNames: readonly PropertyName[]
}

/** A fault of a list of inline elements, or of a property somewhere inside its elements. */
export type InlineElementDiagnostic = PropertySite & { readonly cause: DomainTypeStructuralError }

/** Nothing for a property that holds no inline elements. */
export const collectInlineElementPropertyDiagnostics = (
  property: DomainTypeProperty,
): readonly InlineElementDiagnostic[] =>
  PropertyType.isInlineElementList(property.type) ? walkProperty(property, { propertyPath: [], propertyNames: [] }) : []

/**
 * Order of the result: the fault of the property itself, those of its schema, then those of its
 * children in authored order.
 */
function walkProperty(property: DomainTypeProperty, host: PropertySite): readonly InlineElementDiagnostic[] {
  const site = siteBelow(host, property)
  const refusal = typeRefusalError(property.type, property.bindingHint, property.name)
  const own = refusal === undefined ? [] : [{ ...site, cause: refusal }]
  const schema = elementSchemaOf(property.type)
  // Ends the descent for a property without inline elements, and for a list whose schema is not
  // written yet.
  if (schema === undefined) return own
  const { declared, elementKey } = schema
  // Faults of the key and of element hints carry the path of the list, not that of the property at
  // fault, which is named by `propertyName` in the cause.
  const ofSchema = validateInlineElementKey(declared, elementKey).map((cause) => ({ ...site, cause }))
  // Name faults need the siblings, so they are found here and not in the walk of the child. They
  // carry the child's path: for child `b` in list `a` the names are `a`, `b`.
  const inside = declared.toArray().flatMap((child) => {
    const cause = declared.nameErrorOf(child)
    const nameErrors = cause === undefined ? [] : [{ ...siteBelow(site, child), cause }]
    // The child gets the path of this list as its host and appends itself, so passing its own path
    // would repeat it.
    return [...nameErrors, ...walkProperty(child, site)]
  })
  return [...own, ...ofSchema, ...inside]
}

const siteBelow = (host: PropertySite, { id, name }: DomainTypeProperty): PropertySite => ({
  propertyPath: [...host.propertyPath, id],
  propertyNames: [...host.propertyNames, name],
})

/** Faults of the key, then binding hints that no property of an element can have. */
function validateInlineElementKey(
  declared: DeclaredProperties,
  elementKey: readonly PropertyId[] | undefined,
): readonly (KeyMemberError | ElementPropertyHintError)[] {
  const keyErrors = collectKeyValidation({
    key: 'elementKey',
    members: elementKey ?? [],
    properties: declared,
    extraCheck: (property) =>
      BindingHintPolicy.allows(property, 'elementKeyMember')
        ? undefined
        : { code: 'elementKeyMemberHintNotMasterData', propertyName: property.name },
  }).flatMap(({ errors }) => errors)
  // Key members are left out, because the stricter check above already judges them. A primitive
  // child with userData is reported here although its type alone could carry that hint.
  const hintErrors = declared
    .toArray()
    .filter((property) => BindingHintPolicy.roleInElement(property.id, elementKey) === 'elementProperty')
    .filter((property) => !BindingHintPolicy.allows(property, 'elementProperty'))
    .map(({ name, bindingHint }) => ({
      code: 'elementPropertyHintUnsupported' as const,
      propertyName: name,
      bindingHint,
    }))
  return [...keyErrors, ...hintErrors]
}
