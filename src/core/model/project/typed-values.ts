/*
 * Finds the constants that a package states outside of its rows, in conditions, call arguments and
 * component items, and pairs each with the type by which it is to be read. One traversal serves
 * both reading and rewriting: `mapTypedValues` hands each typed value to a callback and puts the
 * answer in its place, while `typedValuesOf` runs it with a callback that collects the values and
 * returns them as they were. Types are looked up in the index of the project's structure, so rows
 * have no part in the result. A value for which no type is found is passed over and stays as it
 * is.
 */
import type { ActionTransformOutput } from '#core/model/action-transforms/transform-output.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import {
  type DeclaredProperties,
  type DomainTypeProperty,
  elementSchemaOf,
} from '#core/model/domain-types/properties/property-tree.ts'
import type { Package, PackageStructure } from '#core/model/packages/package.ts'
import { type CallPlace, mapPackageCalls } from '#core/model/packages/package-calls.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import type { UiComponentTarget } from '#core/model/ui-components/component-target.ts'
import { mapItemSources } from '#core/model/ui-components/mapped-sources.ts'
import { type UiLiteralValue, UiValueSource } from '#core/model/ui-components/value-source.ts'
import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { withComparedValues } from '#core/values/conditions/condition-evaluation.ts'
import type { ComparisonOperator } from '#core/values/conditions/requirement-condition.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import {
  type ActionTransformId,
  type DomainTypeId,
  DomainTypeInstanceId,
  type PackageId,
  type PropertyId,
  RESERVED_ID,
  RESERVED_PROPERTY_NAME,
  type UiComponentDefinitionId,
  type UiComponentItemId,
} from '#core/values/names/identifiers.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import type { Project } from './project.ts'
import type { ProjectStructure } from './project-structure.ts'
import { type ProjectTypeIndex, structureTypeIndexOf } from './types/type-index.ts'

/** Where a package states a fixed value. */
export type TypedValuePlace =
  /** The condition of a property. The path leads to it through the lists that hold it. */
  | {
      readonly kind: 'propertyCondition'
      readonly typeId: DomainTypeId
      /**
       * Never empty: the last id is the property that has the condition, those before it are the
       * lists around it, outermost first.
       */
      readonly propertyPath: readonly [...PropertyId[], PropertyId]
    }
  | { readonly kind: 'transformCondition'; readonly transformId: ActionTransformId; readonly outputIndex: number }
  | CallPlace
  /** An item of a component that names a row, or compares a value with a property. */
  | {
      readonly kind: 'component'
      readonly definitionId: UiComponentDefinitionId
      readonly itemId: UiComponentItemId
      readonly itemName: string
      /** Names the operand, see `UiSlot`. */
      readonly slot: string
      /** Whose row or property it is. */
      readonly typeId: DomainTypeId
    }

/** What gives a fixed value its type. */
type ValueType = {
  readonly type: PropertyType
  /** The package that states the type: a reference means the type that this package calls so. */
  readonly declaring: PackageId
  /**
   * The property or parameter whose type this is, or `RESERVED_ID` where the value is the id of a
   * row.
   */
  readonly typeOf: PropertyId | TransformParameterName
}

/** A value that stands outside of rows, but means what the same value means in a row. */
export type TypedValue = ValueType & {
  /**
   * Handed on as it is written; nothing here checks that it fits the type.
   */
  readonly value: StaticValue
  /** The type whose rows a reference names; nothing for other values, or when nobody knows the type. */
  readonly rowType?: PackageTypeKey | undefined
  /**
   * Arguments of calls are sent; values in conditions and component items, ids of rows included,
   * are compared.
   */
  readonly use: 'compared' | 'sent'
  /** How the condition of a property compares it, and what that condition calls the property which it reads. */
  readonly comparison?: { readonly operator: ComparisonOperator; readonly propertyName: string }
  readonly place: TypedValuePlace
}

/**
 * Returns what shall stand in the place of the value. For call arguments a change is told by
 * `===`, so an equal copy of an object counts as one.
 */
type TypedValueMapper = (typed: TypedValue) => StaticValue

/**
 * Keyed by structure and then by package, so that projects differing in rows alone share an entry,
 * and entries can be collected together with their structure.
 */
const valuesOfStructure = new WeakMap<ProjectStructure, Map<PackageId, readonly TypedValue[]>>()

/** All fixed values of a package whose types are known; the same list until a type, resource or transform changes. */
export const typedValuesOf = (packageId: PackageId, project: Project): readonly TypedValue[] =>
  cachedComputeTwoLevel(valuesOfStructure, project.structure, packageId, () => {
    // The values hold nothing of the rows, and neither does what is remembered.
    const withoutRows = project.withoutRows()
    const found: TypedValue[] = []
    const pkg = withoutRows.getPackage(packageId)
    // A package that the project lacks gets an empty list, and that is remembered as well.
    if (pkg !== undefined) {
      mapTypedValues(pkg, withoutRows, (typed) => {
        // The callback returns the value untouched, because only the visits matter here; the
        // package that `mapTypedValues` returns is dropped.
        found.push(typed)
        return typed.value
      })
    }
    return found
  })

/** The package with other values in the place of these; the same one when none of them changes. */
export function mapTypedValues(pkg: Package, project: Project, map: TypedValueMapper): Package {
  // The values come from `pkg`, but their types are looked up under its id in the index of
  // `project`, so the two have to belong together.
  const index = structureTypeIndexOf(project.structure)
  // The row type follows from the type and its declaring package, so it is added here once and the
  // helpers below leave it out.
  const withRowType = (typed: Omit<TypedValue, 'rowType'>) => map({ ...typed, rowType: rowTypeOf(typed, index) })
  // Calls are mapped first, and the other parts are then read from `withCalls`; starting from
  // `pkg` again would lose the changed arguments.
  const withCalls = mapPackageCalls(pkg, (call, place) => {
    const { target } = call
    // Without a selected transform there are no parameters that could give the arguments a type.
    if (target.kind === 'unselected') return call
    // The type of a parameter is stated by the package of the called transform, which can differ
    // from the calling one. A reference in it has to be read from there.
    const { transformPackageId: declaring, transformId } = target
    const parameters = project.getPackage(declaring)?.actionTransforms.get(transformId)?.parameters
    const args = mapIfChanged(call.arguments, (argument) => {
      const { source, parameterName: typeOf } = argument
      const type = source.kind === 'static' ? parameters?.getByName(typeOf)?.type : undefined
      // A known type already implies a static source; the kind is tested again to narrow `source`
      // for the lines below.
      if (source.kind !== 'static' || type === undefined) return argument
      const value = withRowType({ value: source.value, type, declaring, typeOf, use: 'sent', place })
      return value === source.value ? argument : { ...argument, source: { ...source, value } }
    })
    return args === call.arguments ? call : { ...call, arguments: args }
  })
  return withCalls.withFields({
    domainTypes: withCalls.domainTypes.mapRevisions((type) => withMappedConditions(type, pkg.id, index, withRowType)),
    actionTransforms: withCalls.actionTransforms.mapRevisions((transform) => {
      const { id: transformId, parameters } = transform
      const outputs = mapIfChanged(transform.outputs, (output, outputIndex): ActionTransformOutput => {
        if (output.kind === 'delegation') return output
        const place = { kind: 'transformCondition', transformId, outputIndex } as const
        const conditions = mapIfChanged(output.conditions, (condition) => {
          // The condition tests a parameter of this same transform, so `pkg` itself is the
          // declaring package, unlike with calls.
          const { sourceParameter: typeOf, value } = condition
          const type = parameters.getByName(typeOf)?.type
          if (type === undefined) return condition
          return withMembers(condition, {
            value: withRowType({ value, type, declaring: pkg.id, typeOf, use: 'compared', place }),
          })
        })
        return withMembers(output, { conditions })
      })
      return withMembers(transform, { outputs })
    }),
    uiComponents: withCalls.uiComponents.mapRevisions((definition) =>
      withMappedItems(definition, pkg.id, index, withRowType),
    ),
  })
}

type StructureIndex = ProjectTypeIndex<PackageStructure>

/** The type whose rows a reference names. */
export function rowTypeOf(
  { type, declaring }: Pick<ValueType, 'type' | 'declaring'>,
  index: StructureIndex,
): PackageTypeKey | undefined {
  // Nothing for a type that is no such reference, or when the index lacks the declaring package.
  // The canonical type is taken so that a reference to `base.Item` and one to its overlay in
  // another package give the same key.
  const targetTypeId = PropertyType.referencedTypeId(type, { includeInline: false })
  const pkg = targetTypeId && index.packages.get(declaring)
  return pkg && index.canonicalType(pkg, targetTypeId)
}

const propertiesOf = ({ packageId, domainTypeId }: PackageTypeKey, index: StructureIndex) => {
  const pkg = index.packages.get(packageId)
  return pkg && index.resolvedTypeInPackage(pkg, domainTypeId)?.resolved.properties
}

type HeldProperties = NonNullable<ReturnType<typeof propertiesOf>>

/**
 * The property has to come from `held`. Its type may be stated in another package than the one
 * looked at, so the declaring package is asked for and not assumed.
 */
const typeOfProperty = ({ id, type }: DomainTypeProperty, held: HeldProperties): ValueType => ({
  type,
  declaring: held.requireDeclaringType(id).packageId,
  typeOf: id,
})

/** The id of a row means the row, as a reference to it does. */
function typeOfRows(declaration: PackageTypeKey, index: StructureIndex): ValueType {
  // The id is dressed up as a reference to the type that has the rows, so that `rowTypeOf` treats
  // it like the value of any reference property.
  const { packageId: declaring, domainTypeId: targetTypeId } = index.rowTypeOf(declaration)
  return { type: { kind: 'ref', targetTypeId }, declaring, typeOf: RESERVED_ID }
}

type MapWithoutRowType = (typed: Omit<TypedValue, 'rowType'>) => StaticValue

function withMappedConditions(
  type: DomainType,
  packageId: PackageId,
  index: StructureIndex,
  map: MapWithoutRowType,
): DomainType {
  const declaration = { packageId, domainTypeId: type.id }
  // Conditions name the property they read by its name. The search covers the effective
  // properties, so one that this declaration does not state itself is found too, with its own
  // declaring package.
  const typeOfName = (name: string): ValueType | undefined => {
    if (name === RESERVED_PROPERTY_NAME) return typeOfRows(declaration, index)
    const held = propertiesOf(declaration, index)
    const property = held?.effective.ordered.find((one) => one.name === name)
    return property && held && typeOfProperty(property, held)
  }
  // Only declared properties are visited: a condition taken over from another declaration is
  // stated there, and is mapped with the package that holds it.
  const declared = type.declared.mapRevisions((property) =>
    withMappedCondition(property, typeOfName, { typeId: type.id, packageId, above: [] }, map),
  )
  return withMembers(type, { declared })
}

/**
 * Each list that is entered adds its id to `above`, while type and package remain those of the
 * outermost declaration.
 */
type Level = { readonly typeId: DomainTypeId; readonly packageId: PackageId; readonly above: readonly PropertyId[] }

function withMappedCondition(
  property: DomainTypeProperty,
  typeOfName: (name: string) => ValueType | undefined,
  { typeId, packageId, above }: Level,
  map: MapWithoutRowType,
): DomainTypeProperty {
  // For a property `price` in a list `lines`, the outer call has nothing above and the path
  // [lines]; the inner call has [lines] above and the path [lines, price].
  const propertyPath = [...above, property.id] as const
  const place = { kind: 'propertyCondition', typeId, propertyPath } as const
  const requirement = withComparedValues(property.requirement, (value, propertyName, operator) => {
    // A name that leads to no property leaves the value without a type, so it is kept and not
    // reported.
    const known = typeOfName(propertyName)
    if (known === undefined) return value
    return map({ ...known, value, use: 'compared', comparison: { operator, propertyName }, place })
  })
  // Only lists whose elements have a schema of their own lead further down; with other properties
  // the recursion ends here.
  const schema = elementSchemaOf(property.type)
  if (schema === undefined) return withMembers(property, { requirement })
  // Inside an element, names are looked up among the properties beside the condition, not in the
  // type around the list.
  const declared = schema.declared.mapRevisions((inner) =>
    withMappedCondition(
      inner,
      typeInElements(schema.declared, packageId),
      { typeId, packageId, above: propertyPath },
      map,
    ),
  )
  // When nothing below has changed, the type object is kept. Rebuilding it would make an unchanged
  // property, and with it the package, look edited.
  if (declared === schema.declared) return withMembers(property, { requirement })
  const elementType = { kind: 'inlineElement', schema: { ...schema, declared } } as const
  return { ...property, requirement, type: { kind: 'list', elementType } }
}

/** Elements have ids of their own, which no reference names. */
const typeInElements =
  (declared: DeclaredProperties, declaring: PackageId) =>
  (name: string): ValueType | undefined => {
    // The first property of that name counts. The package at hand is the declaring one, because
    // the schema was reached through a property that it declares.
    const property = declared.find((one) => one.name === name)
    return property && { type: property.type, declaring, typeOf: property.id }
  }

function withMappedItems(
  definition: UiComponentDefinition,
  packageId: PackageId,
  index: StructureIndex,
  map: MapWithoutRowType,
): UiComponentDefinition {
  const { id: definitionId, target } = definition
  // Held in a variable because the last line tells a change by whether `mapIfChanged` gives back
  // this very array.
  const before = [...definition.items.values()]
  const items = mapIfChanged(before, (item) => {
    // An item without a name, or with an empty one, is called by its component class.
    const itemName = item.name || item.componentClassName
    return mapItemSources(item, (source, slot, comparedWith) => {
      // `typeId` is passed in because the operand may concern a foreign type and not the one that
      // the component belongs to.
      const mapAt = (typeId: DomainTypeId, known: ValueType, value: UiLiteralValue) =>
        map({
          ...known,
          value,
          use: 'compared',
          place: { kind: 'component', definitionId, itemId: item.id, itemName, slot, typeId },
        })
      if (source.kind === 'foreignRow') {
        const { sourceDomainTypeId: domainTypeId, rowId } = source
        const id = mapAt(domainTypeId, typeOfRows({ packageId, domainTypeId }, index), rowId)
        // The mapper may return any static value, but only a string can be the id of a row; with
        // anything else the source stays as it was.
        return typeof id === 'string' ? withMembers(source, { rowId: DomainTypeInstanceId.trusted(id) }) : source
      }
      // A literal has no type of its own and borrows that of the operand it is compared with. If
      // that is neither a property nor a foreign row, the literal is passed over.
      const compared = source.kind === 'literal' ? comparedProperty(comparedWith, target) : undefined
      const known = compared && typeInTarget(compared, packageId, index)
      if (source.kind !== 'literal' || compared === undefined || known === undefined) return source
      const literal = UiValueSource.literal(mapAt(compared.hostTypeId, known, source.value))
      // `UiValueSource.literal` can refuse the new value, and then the former source stays.
      return literal.kind === 'success' ? withMembers(source, literal.value) : source
    })
  })
  return items === before ? definition : { ...definition, items: new Map(items.map((item) => [item.id, item])) }
}

type ComparedProperty = UiComponentTarget & { readonly propertyId: PropertyId }

/**
 * A property source is read within the target, so it keeps the target's path into lists. One of a
 * foreign row starts at another type, and its path is therefore empty.
 */
function comparedProperty(source: UiValueSource | undefined, target: UiComponentTarget): ComparedProperty | undefined {
  if (source?.kind === 'property') return { ...target, propertyId: source.propertyId }
  if (source?.kind !== 'foreignRow') return undefined
  return { hostTypeId: source.sourceDomainTypeId, propertyPath: [], propertyId: source.propertyId }
}

function typeInTarget(
  { hostTypeId: domainTypeId, propertyPath, propertyId }: ComparedProperty,
  packageId: PackageId,
  index: StructureIndex,
): ValueType | undefined {
  const declaration = { packageId, domainTypeId }
  // Only the first step is a property of the type itself; all further ones are looked up in the
  // schemas of list elements.
  const [list, ...further] = propertyPath
  // The reserved id means a row only outside of lists, since elements are not rows that a
  // reference could name.
  if (list === undefined && propertyId === RESERVED_ID) return typeOfRows(declaration, index)
  const held = propertiesOf(declaration, index)
  // With the path [lines] and the property `price`, this finds `lines`, and the loop below goes on
  // to `price`. With an empty path it finds `price`, which is returned at once.
  const first = held?.effective.byId.get(list ?? propertyId)
  if (held === undefined || first === undefined) return undefined
  const known = typeOfProperty(first, held)
  if (list === undefined) return known
  let type = first.type
  for (const id of [...further, propertyId]) {
    // A step through something that has no element schema, or to an id that the schema lacks,
    // leaves the value without a type.
    const inner = elementSchemaOf(type)?.declared.get(id)
    if (inner === undefined) return undefined
    type = inner.type
  }
  // The declaring package remains that of the outermost list, whose declaration holds the nested
  // schemas; only the type and its origin are those of the inner property.
  return { ...known, type, typeOf: propertyId }
}
