import type { Catalog } from '#core/catalog/catalog.ts'
import type { ZuqRefSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { CatalogText } from './catalog-text.ts'

/** By the keys of a resource name, what the named model and those around it call the fields that hold them. */
export function zuqKeyTexts(
  { service, model: name }: Pick<ZuqRefSchemaType, 'service' | 'model'>,
  catalog: Catalog,
): ReadonlyMap<string, CatalogText> {
  const model = catalog.getModel(service, name)
  const around = model === undefined ? [] : [model, ...catalog.getModelAncestry(model).ancestors]
  return new Map(
    around.flatMap((each) =>
      each.keys.flatMap(({ externalName, fieldName }) => {
        const description = each.getProperty(fieldName)?.description
        return description === undefined ? [] : [[externalName, description] as const]
      }),
    ),
  )
}
