import { TransactionActionCategory } from '#core/catalog/actions/action-category.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { type ActionCategory as Category, PropertyType } from '#core/values/types/property-type.ts'

/** A field whose actions programs of the resource write. */
export type ActionPropertyField = {
  readonly propertyName: KvxPropertyName
  readonly category: Category
  readonly isList: boolean
}

/** A property of the mounted type whose actions a program of the resource writes, into the field of the same name. */
export type ActionPropertyInfo = ActionPropertyField & { readonly propertyId: PropertyId }

/** In the order of the properties. */
export const collectActionPropertyInfos = (properties: readonly DomainTypeProperty[]): readonly ActionPropertyInfo[] =>
  properties.flatMap(({ id: propertyId, name, type }) => {
    const isList = type.kind === 'list'
    const category = PropertyType.actionCategory(isList ? type.elementType : type)
    return category === undefined ? [] : [{ propertyId, propertyName: KvxPropertyName.trusted(name), category, isList }]
  })

/** Those for which the model has a field. Where the catalog lacks the model, nothing speaks against any of them. */
export const filterActionPropertyInfosByModel = (
  infos: readonly ActionPropertyInfo[],
  model: ModelCatalog | undefined,
): readonly ActionPropertyInfo[] => (model === undefined ? infos : infos.filter((info) => takesActionsOf(model, info)))

/** One action can stand in a list, but not a list in the place of one. */
function takesActionsOf(model: ModelCatalog, { propertyName, category, isList }: ActionPropertyInfo): boolean {
  const field = actionPropertyFieldOf(model, propertyName)
  return field !== undefined && field.category === category && (field.isList || !isList)
}

/** The field of the model as it takes actions; nothing for any other field. */
export function actionPropertyFieldOf(
  model: ModelCatalog,
  propertyName: KvxPropertyName,
): ActionPropertyField | undefined {
  const found = model.getModelRef(propertyName)
  const category =
    found && TransactionActionCategory.forTransactionModel(found.ref.targetService, found.ref.targetModel)
  return category && { propertyName, category, isList: found.arrayDepth > 0 }
}
