import type { Catalog } from '#core/catalog/catalog.ts'
import {
  type DomainTypeProperty,
  type EffectiveProperties,
  elementSchemaOf,
  InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { BindingHint } from '#core/values/types/binding-hint.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

/** What is asked of the values of a row, or of an element in one. */
export type ObjectPlan = {
  readonly properties: EffectiveProperties
  /** Properties of which a row can lack a value that it needs. */
  readonly required: readonly DomainTypeProperty[]
  readonly plain: readonly DomainTypeProperty[]
  readonly lists: readonly InlineListPlan[]
}

/** A property whose values are lists of elements. */
export type InlineListPlan = {
  readonly property: DomainTypeProperty
  /** Declares the list, or the one that holds it. */
  readonly declaringHost: PackageTypeKey
  /** From the row down to the list. */
  readonly propertyPath: readonly [PropertyId, ...PropertyId[]]
  /** Absent while the list has no schema. */
  readonly elements?: ElementPlan
}

export type ElementPlan = ObjectPlan & { readonly schema: InlineElementSchema }

/** What is asked of every row of a type, whatever other types are like. */
export type RowPlan = ObjectPlan & {
  readonly catalog: Catalog
  /** Whether people can mend the rows in their package. */
  readonly rowPackageEditable: boolean
}

const plans = new WeakChainCache<RowPlan>()

export const rowPlanOf = (type: ResolvedType, catalog: Catalog, rowPackageEditable: boolean): RowPlan =>
  cachedComputeWeakChain(plans, [type, catalog], String(rowPackageEditable), () => ({
    ...objectPlan(type.effectiveProperties, ({ id }) => ({
      declaringHost: type.properties.requireDeclaringType(id),
      propertyPath: [id],
    })),
    catalog,
    rowPackageEditable,
  }))

type ListPlace = Pick<InlineListPlan, 'declaringHost' | 'propertyPath'>

function objectPlan(properties: EffectiveProperties, placeOf: (list: DomainTypeProperty) => ListPlace): ObjectPlan {
  const authored = properties.ordered.filter(({ id }) => id !== RESERVED_ID)
  return {
    properties,
    required: authored.filter(canBeMissing),
    plain: authored.filter(isPlain),
    lists: authored
      .filter(({ type, bindingHint }) => {
        return PropertyType.isInlineElementList(type) && BindingHint.isAuthoredOnMasterRows(bindingHint)
      })
      .map((property) => listPlan(property, placeOf(property))),
  }
}

/** Whether values of the property are judged by themselves: they are neither references, nor records inside the row. */
export function isPlain({ type }: DomainTypeProperty): boolean {
  const { kind } = type.kind === 'list' ? type.elementType : type
  return kind !== 'ref' && kind !== 'inline' && kind !== 'inlineElement'
}

const canBeMissing = (property: DomainTypeProperty): boolean =>
  property.requirement.kind !== 'never' && PropertyValueRead.missingValueReason(property) === 'valueMissing'

function listPlan(property: DomainTypeProperty, place: ListPlace): InlineListPlan {
  const schema = elementSchemaOf(property.type)
  if (schema === undefined) return { property, ...place }
  const { declaringHost, propertyPath } = place
  const elements = objectPlan(InlineElementSchema.effectiveProperties(schema), ({ id }) => ({
    declaringHost,
    propertyPath: [...propertyPath, id],
  }))
  return { property, ...place, elements: { ...elements, schema } }
}
