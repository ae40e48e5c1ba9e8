/*
 * Decides whether what a decoder reads can be written where it points, and returns failures as
 * plain kinds without message codes. A transform argument is first reduced to a value, a reference
 * or a structure; a value then goes through `evaluateScalarTarget`, which takes catalog types
 * directly. Separate checks cover the list property that receives the elements, the host field
 * that holds them and the model of its entries. `decodeTargetCause` gathers the ids of both ends
 * for a finding. No state is kept between calls; the catalog and the models come in as arguments.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { nonActionModelArrayRef } from '#core/catalog/catalog-queries.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { isTransactionActionModelRef } from '#core/catalog/models/transaction-models.ts'
import { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { SelectedTransformTarget } from '#core/model/bindings/transform-invocation.ts'
import type { ModelArrayDecodeBinding } from '#core/model/bindings/user-data/model-array-decode-binding.ts'
import type { TransformDecodeBinding } from '#core/model/bindings/user-data/transform-decode-binding.ts'
import { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { comparableScalarType } from '#core/rows/binding-analysis/catalog-field-type.ts'
import { type BindingConversion, FIELD_DIRECTIONS } from '#core/rows/binding-analysis/type-grade.ts'
import { gradeScalarBinding } from '#core/rows/binding-analysis/type-grading.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { ActionTransformId, DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName, TransformParameterName } from '#core/values/names/names.ts'
import type { DomainTypeMountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { type ElementType, type ParameterType, PropertyType } from '#core/values/types/property-type.ts'

/** What an argument of a recognised transform gives to the element that is decoded. */
type DecodeArgumentSource =
  { readonly kind: 'value'; readonly type: CatalogSchemaType } | { readonly kind: 'reference' | 'structured' }

/** `enumValues` are those to which the transform narrows the argument. */
export function transformDecodeArgumentSource(
  type: ParameterType,
  enumValues?: readonly string[],
): DecodeArgumentSource {
  // The narrowed values win over the declared type, whatever its kind. A `string` parameter
  // narrowed to `red` and `blue` is graded as an enum of those two, so it can fit an enum property
  // that open text cannot.
  if (enumValues !== undefined) return { kind: 'value', type: enumTypeOf(enumValues) }
  switch (type.kind) {
    case 'primitive':
      return { kind: 'value', type: CatalogSchemaType.primitive(type.primitiveType) }
    case 'enum':
      return { kind: 'value', type: enumTypeOf(type.values) }
    case 'ref':
      return { kind: 'reference' }
    case 'list':
    case 'verifyAction':
    case 'consumeAction':
    case 'acquireAction':
      // These kinds carry no single value, so `evaluateTransformArgument` answers `notScalar` for
      // them unless the target is the id.
      return { kind: 'structured' }
    default:
      // A parameter kind added later fails to compile here until it gets a case of its own.
      return assertNever(type)
  }
}

/**
 * Wraps bare values in the enum shape of the catalog, so that arguments can be graded by the same
 * code as catalog fields. A bare value has no label, so it serves as its own: `red` gets `red` for
 * both `ja` and `en`.
 */
const enumTypeOf = (values: readonly string[]): CatalogSchemaType => ({
  kind: 'enum',
  values: values.map((value) => ({ value, label: { ja: value, en: value } })),
})

/** Whether a decoded field can be written into a property of an element. */
type DecodedFieldCompatibility =
  | { readonly kind: 'compatible'; readonly conversion: BindingConversion }
  | {
      readonly kind: 'primitiveIncompatible'
      /** Of a field that holds no single value, its kind. */
      readonly sourcePrimitive: PrimitiveType | CatalogSchemaType['kind']
      readonly targetPrimitive: PrimitiveType
    }
  | { readonly kind: 'enumValuesMissing'; readonly values: readonly string[] }
  /** The field may hold any text, the property only some. */
  | { readonly kind: 'enumUnbounded' }

export function evaluateScalarTarget(source: CatalogSchemaType, target: ElementType): DecodedFieldCompatibility {
  const grade = gradeScalarBinding(source, target, { direction: FIELD_DIRECTIONS.decodedElement })
  // The conversion is handed on because a usable pair need not have equal types: an `int32` fits
  // an `int64` property.
  if (grade.kind === 'usable') return { kind: 'compatible', conversion: grade.conversion }
  if (target.kind === 'primitive') {
    // An enum compares as `string`, so a choice written into an `int32` reports `string` against
    // `int32`. A source with no comparable scalar is reported by its catalog kind instead.
    const sourcePrimitive = comparableScalarType(source) ?? source.kind
    return { kind: 'primitiveIncompatible', sourcePrimitive, targetPrimitive: target.primitiveType }
  }
  const { reason } = grade
  // Past the primitive case, a refusal for any reason but missing values becomes `enumUnbounded`.
  // A source of `red` against an enum of `blue` gives `enumValuesMissing` with `red`, while open
  // text against an enum of `red` gives `enumUnbounded`.
  return reason.kind === 'enumValuesMissing' ? reason : { kind: 'enumUnbounded' }
}

/** Whether an argument of a recognised transform can be written into a property of the element. */
export type DecodedArgumentCompatibility =
  | DecodedFieldCompatibility
  /** The game makes the ids of elements itself. */
  | { readonly kind: 'reservedTargetId' | 'referenceRequired' | 'notScalar' }

/** `enumValues` are those to which the transform narrows the argument. */
export function evaluateTransformArgument(
  parameterType: ParameterType,
  target: DomainTypeProperty,
  enumValues?: readonly string[],
): DecodedArgumentCompatibility {
  const { type } = target
  // The id is ruled out before the argument is looked at, so even an argument whose type would fit
  // gets `reservedTargetId`.
  if (DomainTypeProperty.isIdProperty(target)) return { kind: 'reservedTargetId' }
  const given = transformDecodeArgumentSource(parameterType, enumValues)
  // Both sides must hold a single value before they are graded. The test also narrows `type` to
  // the element types that `evaluateScalarTarget` accepts, so it has to stay above that call.
  if (given.kind === 'structured' || !PropertyType.isScalar(type)) return { kind: 'notScalar' }
  if (given.kind === 'value') return evaluateScalarTarget(given.type, type)
  // Only a reference is left at this point. It is written as a key into a ref property, and any
  // other scalar property, a `string` for instance, gives `referenceRequired`.
  return type.kind === 'ref' ? { kind: 'compatible', conversion: { kind: 'keyAsRef' } } : { kind: 'referenceRequired' }
}

/**
 * The kinds stand in the order of the tests below, and the first that applies is the one returned.
 */
type DecodeTargetFailure = 'targetNotOnType' | 'targetNotList' | 'targetNotInline' | 'noStableTargetId'

/** The type of the elements that a decoder writes into the property. */
export function resolveDecodeTargetInlineProperty(
  property: DomainTypeProperty | undefined,
): Result<
  { readonly elementTypeId: DomainTypeId; readonly property: DomainTypeProperty },
  { readonly kind: DecodeTargetFailure }
> {
  const refuse = (kind: DecodeTargetFailure) => Result.failure({ kind })
  if (property === undefined) return refuse('targetNotOnType')
  const { type } = property
  if (type.kind !== 'list') return refuse('targetNotList')
  if (type.elementType.kind !== 'inline') return refuse('targetNotInline')
  const elementTypeId = type.elementType.targetTypeId
  // An inline element can lack a type id. There is then no type whose properties could be filled,
  // so the list is refused although its shape is right.
  return elementTypeId === undefined ? refuse('noStableTargetId') : Result.success({ elementTypeId, property })
}

type HostField = {
  readonly catalog: Catalog
  readonly host: CatalogModelLocation
  readonly parameterName: KvxPropertyName
}

/** Only lists of transaction actions are decoded by transforms. */
export function validateDecodeHostActionArray({
  catalog,
  host,
  parameterName,
}: HostField): Result<undefined, { readonly kind: 'hostModelMissing' | 'notActionArray' }> {
  const model = catalog.getModelFor(host)
  // An absent host is kept apart from a field that does not fit: `formation/Nothing` gives this
  // kind, whereas `slots` on `formation/Form` gives `notActionArray`.
  if (model === undefined) return Result.failure({ kind: 'hostModelMissing' })
  const found = model.getModelRef(parameterName)
  // All three conditions must hold, and a list of any depth passes. A field for which
  // `getModelRef` finds nothing ends in the same `notActionArray` as a list of other models.
  const isActionArray =
    found !== undefined &&
    found.arrayDepth > 0 &&
    isTransactionActionModelRef(found.ref.targetService, found.ref.targetModel)
  return isActionArray ? Result.success(undefined) : Result.failure({ kind: 'notActionArray' })
}

/** Why a field lists no models that can be decoded field by field. */
type ModelArrayFailure =
  | { readonly kind: 'parameterNotOnHost' | 'notDepthOneModelArray' | 'transactionActionArray' }
  | {
      readonly kind: 'elementModelMissing'
      readonly elementService: KvxServiceName
      readonly elementModelName: KvxModelName
    }

/** The model whose entries the field lists. */
export function resolveModelArrayElement(
  model: ModelCatalog,
  parameterName: string,
  catalog: Catalog,
): Result<ModelCatalog, ModelArrayFailure> {
  // Asked before the query, so that a name the model does not have is told apart from a field of
  // the wrong type.
  if (!model.hasProperty(parameterName)) return Result.failure({ kind: 'parameterNotOnHost' })
  const array = nonActionModelArrayRef(model, parameterName)
  // The query's own failure is passed on unchanged, so `ModelArrayFailure` has to list each kind
  // that it can return.
  if (array.kind !== 'resolved') return Result.failure(array)
  const { elementService, elementModelName } = array
  // A field can refer to a model that the catalog does not hold, so the failure carries both names
  // to say which one is absent.
  const element = catalog.getModel(elementService, elementModelName)
  return element === undefined
    ? Result.failure({ kind: 'elementModelMissing', elementService, elementModelName })
    : Result.success(element)
}

/** What a decoder takes out of each entry of its list. */
export type DecodedSource =
  | {
      readonly binding: TransformDecodeBinding
      /**
       * `decodeTargetCause` tells the two members apart by the presence of this key. Giving the
       * other member a `transform` too would send model fields down the wrong branch.
       */
      readonly transform: SelectedTransformTarget
      readonly sourceName: TransformParameterName
    }
  | {
      readonly binding: ModelArrayDecodeBinding
      readonly sourceName: KvxPropertyName
      readonly sourceType: CatalogSchemaType
    }

/** Names the two ends of a decoded value in a finding. */
export type DecodeTargetCause = {
  readonly site: {
    readonly ownerPackageId: PackageId
    readonly targetMount: DomainTypeMountPath
    readonly targetListPropertyId: PropertyId
    readonly bindingParameter: KvxPropertyName
  } & (
    | {
        readonly kind: 'transformDecode'
        readonly transformPackageId: PackageId
        readonly transformId: ActionTransformId
        readonly sourceName: TransformParameterName
      }
    | {
        readonly kind: 'modelArrayDecode'
        readonly sourceName: KvxPropertyName
        /**
         * The scalar that the field compares as, or its catalog kind where it has none.
         */
        readonly sourcePrimitive: PrimitiveType | CatalogSchemaType['kind']
      }
  )
  readonly target: { readonly propertyId: PropertyId; readonly propertyName: PropertyName }
}

/**
 * Works from the ids and names it is given, without looking anything up, so the cause can be built
 * for a target however it was judged.
 */
export function decodeTargetCause(
  ownerPackageId: PackageId,
  source: DecodedSource,
  { id: propertyId, name: propertyName }: Pick<DomainTypeProperty, 'id' | 'name'>,
): DecodeTargetCause {
  // Both kinds of binding have these members, so the common part of the site is read before the
  // source is told apart.
  const { targetMountPath: targetMount, targetPropertyId, parameterName: bindingParameter } = source.binding
  const place = { ownerPackageId, targetMount, targetListPropertyId: targetPropertyId, bindingParameter }
  const target = { propertyId, propertyName }
  if ('transform' in source) {
    const { transformPackageId, transformId } = source.transform
    const { sourceName } = source
    return { site: { ...place, kind: 'transformDecode', transformPackageId, transformId, sourceName }, target }
  }
  const { sourceName, sourceType } = source
  // Uses the same fallback as `evaluateScalarTarget`, so that the finding names the source type
  // just as the verdict does.
  const sourcePrimitive = comparableScalarType(sourceType) ?? sourceType.kind
  return { site: { ...place, kind: 'modelArrayDecode', sourceName, sourcePrimitive }, target }
}
