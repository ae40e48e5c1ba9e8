import type { Catalog } from '#core/catalog/catalog.ts'
import type { TransactionAction } from '#core/catalog/models/service-catalog.ts'
import type { ConditionedField } from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import type { CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { KvxActionName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { type BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

/** A field of a request, or of a model inside it. */
export type RequestField = CatalogTypedField & ConditionedField

/** The field of a request that a mapping fills, or the element of its list. */
export type MappingLeaf = CatalogTypedField & {
  /** All fields beside it, which its conditions may read. */
  readonly levelFields: readonly RequestField[]
}

/** What is told of a path that leads to no field. */
export type MappingLeafFailureFields = {
  readonly unknownActionParameter: { readonly stepName: string }
  readonly parameterNotArray: { readonly stepName: string; readonly catalogType: string }
  readonly parameterNotInnerModel: { readonly stepName: string; readonly catalogType: string }
  readonly unknownInnerModel: { readonly catalogType: string }
  readonly unknownInnerModelProperty: { readonly stepName: string; readonly catalogType: string }
}

export type MappingLeafFailure =
  /** The structure of the transform has the fault already. */
  | { readonly kind: 'indexBelowFirstStep' }
  | {
      [Kind in keyof MappingLeafFailureFields]: { readonly kind: Kind } & MappingLeafFailureFields[Kind]
    }[keyof MappingLeafFailureFields]

export function resolveMappingPathLeaf(
  { segments }: PropertyPath,
  action: TransactionAction,
  catalog: Catalog,
): Result<MappingLeaf, MappingLeafFailure> {
  const [first, ...deeper] = segments
  if (first === undefined) return invariantViolation('Invariant violation: a path of a request has a step')
  if (deeper.some(({ index }) => index !== undefined)) return Result.failure({ kind: 'indexBelowFirstStep' })

  let levelFields = levelFieldsOf(action.parameters)
  const parameter = levelFields.find(({ name }) => name === first.name)
  if (parameter === undefined) return Result.failure({ kind: 'unknownActionParameter', stepName: first.name })
  let field: CatalogTypedField = parameter
  if (first.index !== undefined) {
    const { parsedType, values } = parameter
    if (parsedType.depth === 0) {
      return Result.failure({ kind: 'parameterNotArray', stepName: first.name, catalogType: parsedType.typeString })
    }
    field = { parsedType: CatalogTypeParser.atDepth(parsedType, parsedType.depth - 1), values }
  }
  for (const { name: stepName } of deeper) {
    const { typeString: catalogType, depth, terminal } = field.parsedType
    if (depth > 0 || terminal.kind !== 'model') {
      return Result.failure({ kind: 'parameterNotInnerModel', stepName, catalogType })
    }
    const model = catalog.getModel(terminal.service, terminal.model)
    if (model === undefined) return Result.failure({ kind: 'unknownInnerModel', catalogType })
    levelFields = levelFieldsOf(model.properties)
    const property = levelFields.find(({ name }) => name === stepName)
    if (property === undefined) return Result.failure({ kind: 'unknownInnerModelProperty', stepName, catalogType })
    field = property
  }
  const { parsedType, values } = field
  return Result.success({ parsedType, ...(values === undefined ? {} : { values }), levelFields })
}

export const OutputMappingLeaf = {
  /** Nothing for an action that the catalog lacks, and for a path that leads to none of its fields. */
  resolveByName(
    catalog: Catalog,
    actionName: KvxActionName | UnverifiedKvxActionName,
    path: BindingParameterPath,
  ): MappingLeaf | undefined {
    const action = catalog.getTransactionAction(actionName)
    if (action === undefined) return undefined
    return Result.valueOrUndefined(resolveMappingPathLeaf(PropertyPath.fromBindingParameterPath(path), action, catalog))
  },
}

type FieldsByName = ReadonlyMap<string, Omit<RequestField, 'name'>>

const levels = new WeakMap<FieldsByName, readonly RequestField[]>()

/** The same list for the same fields, by which their conditions are remembered. */
const levelFieldsOf = (fields: FieldsByName): readonly RequestField[] =>
  cachedCompute(levels, fields, () => Array.from(fields, ([name, field]) => ({ ...field, name })))
