import type { Catalog } from '#core/catalog/catalog.ts'
import { type ModelArrayRef, nonActionModelArrayRef } from '#core/catalog/catalog-queries.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type {
  ElementProjectionBinding,
  ElementProjectionEntry,
} from '#core/model/bindings/user-data/element-projection-binding.ts'
import type { FieldMapping } from '#core/model/bindings/user-data/field-mapping.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { FIELD_DIRECTIONS } from '#core/rows/binding-analysis/type-grade.ts'
import { gradeCatalogBindingType } from '#core/rows/binding-analysis/type-grading.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** Whether a field of a picked element can be copied into its target. */
type ProjectedFieldStatus =
  | 'written'
  /** The catalog lacks the model of the elements. */
  | 'elementModelMissing'
  | 'fieldMissing'
  | 'targetMissing'
  | 'typeMismatch'

type PlannedProjection = { readonly projection: FieldMapping; readonly status: ProjectedFieldStatus }

/** How an element projection reads the list of a model. */
type ElementProjectionPlan = {
  readonly elementService: KvxServiceName
  readonly elementModelName: KvxModelName
  readonly elementModel?: ModelCatalog | undefined
  readonly entries: readonly {
    readonly entry: ElementProjectionEntry
    readonly fields: readonly PlannedProjection[]
  }[]
}

type ElementProjectionPlanFailure = 'hostModelMissing' | Exclude<ModelArrayRef['kind'], 'resolved'>

export const isElementProjectionFieldRefused = (status: ProjectedFieldStatus): boolean => status !== 'written'

/** `hostModel` is that of the resource, `propertyOf` gives the properties into which the binding writes. */
export function planElementProjection(
  { parameterName, entries }: ElementProjectionBinding,
  hostModel: ModelCatalog | undefined,
  catalog: Catalog,
  propertyOf: (propertyId: PropertyId) => DomainTypeProperty | undefined,
): Result<ElementProjectionPlan, ElementProjectionPlanFailure> {
  if (hostModel === undefined) return Result.failure('hostModelMissing')
  const array = nonActionModelArrayRef(hostModel, parameterName)
  if (array.kind !== 'resolved') return Result.failure(array.kind)
  const { elementService, elementModelName } = array
  const elementModel = catalog.getModel(elementService, elementModelName)
  const statusOf = ({ fieldName, targetPropertyId }: FieldMapping): ProjectedFieldStatus => {
    if (elementModel === undefined) return 'elementModelMissing'
    const field = elementModel.getProperty(fieldName)
    if (field === undefined) return 'fieldMissing'
    const target = propertyOf(targetPropertyId)
    if (target === undefined) return 'targetMissing'
    const type = catalog.resolveFieldType(field, elementService)
    if (type.kind === 'failure') return 'typeMismatch'
    const grade = gradeCatalogBindingType(type.value, target.type, { direction: FIELD_DIRECTIONS.decodedElement })
    return grade.kind === 'usable' ? 'written' : 'typeMismatch'
  }
  return Result.success({
    elementService,
    elementModelName,
    elementModel,
    entries: entries.map((entry) => ({
      entry,
      fields: entry.projections.map((projection) => ({ projection, status: statusOf(projection) })),
    })),
  })
}
