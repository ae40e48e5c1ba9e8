/*
 * Finds the field that a binding path names in a resource's model, together with its schema type
 * and its declared type. The path is first resolved in the slots of the model, then the declared
 * type is looked up on the model that holds the last field, which may be a nested one. Paths that
 * lead nowhere come back as failures for the caller to show. A separate function reduces a schema
 * type to the primitive that a single value is compared as.
 */
import type { Catalog, ResourcePathIssue } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { CatalogTypeParser, type ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import { CatalogSchemaProperty } from '#core/catalog/schema/schema-path.ts'
import type { SchemaMode } from '#core/catalog/schema/schema-resolution.ts'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'

/** The field that a binding of a resource fills or reads. */
export type ResolvedCatalogField = {
  readonly path: PropertyPath
  readonly schemaType: CatalogSchemaType
  /**
   * For a path that ends in an index this is the type of one element, not of the list.
   */
  readonly parsedType: ParsedCatalogType
}

type CatalogFieldIssue =
  | ResourcePathIssue
  /** The catalog lacks a model that a field of the resource's model names. */
  | { readonly kind: 'schemaUnresolved'; readonly model: string }

/**
 * A wrong path is a failure that the caller handles. A resolved path whose field no model declares
 * contradicts the catalog itself and is treated as a broken invariant.
 */
export function resolveCatalogPropertyType({
  catalog,
  model,
  mode,
  parameterPath,
}: {
  readonly catalog: Catalog
  readonly model: ModelCatalog
  readonly mode: SchemaMode
  readonly parameterPath: BindingParameterPath
}): Result<ResolvedCatalogField, CatalogFieldIssue> {
  const slots = catalog.resolveResourceModelProperties(model, mode)
  if (slots.kind === 'failure') {
    return Result.failure({ kind: 'schemaUnresolved', model: `${model.serviceName}::${model.name}` })
  }
  const path = PropertyPath.fromBindingParameterPath(parameterPath)
  const resolved = CatalogSchemaProperty.resolvePathInOwner(slots.value, path.segments)
  if (resolved.kind === 'failure') {
    return Result.failure(catalog.explainResourceModelPathIssue({ model, mode, failure: resolved.error }))
  }
  const { property, owner } = resolved.value
  // No owner means that the field sits directly in the resource's model; otherwise the nested
  // model that declares it has to be fetched.
  const holder = owner === undefined ? model : catalog.getModelFor(owner)
  const declared = holder && declaredTypeOf(holder, property.name)
  if (declared === undefined) {
    return invariantViolation('Invariant violation: a resolved schema slot names a field of the model that holds it')
  }
  // Just the last segment decides. For 'values[0]' a declared depth of 1 becomes 0, while
  // 'values[0].name' keeps the declared type of name. Index 0 counts too, because the test is
  // against undefined.
  const isElement = path.segments.at(-1)?.index !== undefined
  const parsedType = isElement ? CatalogTypeParser.atDepth(declared, declared.depth - 1) : declared
  return Result.success({ path, schemaType: property.type, parsedType })
}

/**
 * Keys are a fallback: a property of the same name wins, and parent keys are searched before the
 * model's own.
 */
function declaredTypeOf(model: ModelCatalog, name: KvxPropertyName): ParsedCatalogType | undefined {
  const key = [...model.parentKeys, ...model.keys].find(({ fieldName }) => fieldName === name)
  return model.getProperty(name)?.parsedType ?? key?.parsedType
}

/** As what a single value is compared; a choice and a resource name are texts. */
export function comparableScalarType(type: CatalogSchemaType): PrimitiveType | undefined {
  // A key reference is compared as the key it points to. Kinds without a case, such as lists, have
  // no scalar to compare and give undefined.
  switch (type.kind) {
    case 'primitive':
      return type.primitiveType
    case 'keyRef':
      return type.targetKeyType
    case 'enum':
    case 'zuqRef':
      return 'string'
    default:
      return undefined
  }
}
