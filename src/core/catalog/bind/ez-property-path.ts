import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

/** Why generated code cannot read a field from the records that the client SDK loads. */
export type EzPropertyPathIssue = {
  readonly kind:
    | 'fieldMissing'
    /** A step before the last leads into a text, such as the request of an action. */
    | 'stringIntermediate'
    /** Elements of lists are not read by their position. */
    | 'insideListElement'
  readonly stepName: string
}

/** The properties from a loaded record to the field. The records have those of their catalog models. */
export function resolveEzPropertyPath(
  model: ModelCatalog,
  path: BindingParameterPath,
  catalog: Catalog,
): Result<readonly KvxPropertyName[], EzPropertyPathIssue> {
  const { segments } = PropertyPath.fromBindingParameterPath(path)
  let holder: ModelCatalog | undefined = model
  for (const [position, { name: stepName, index }] of segments.entries()) {
    const property = holder?.getProperty(stepName)
    if (holder === undefined || property === undefined) return Result.failure({ kind: 'fieldMissing', stepName })
    if (index !== undefined) return Result.failure({ kind: 'insideListElement', stepName })
    if (position === segments.length - 1) break
    if (CatalogTypeParser.scalarOrRefPrimitive(property.parsedType) === 'string') {
      return Result.failure({ kind: 'stringIntermediate', stepName })
    }
    const inner = holder.getModelRef(stepName)
    holder = inner?.arrayDepth === 0 ? catalog.getModel(inner.ref.targetService, inner.ref.targetModel) : undefined
  }
  return Result.success(segments.map(({ name }) => KvxPropertyName.trusted(name)))
}
