import type { LoaderDefaultValue } from '#core/catalog/bind/bind-surface.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'

/** A value with which the game asks for a player's data, beside the keys that the record holds. */
export type LoaderValue = {
  readonly path: BindingParameterPath
  readonly primitiveType: PrimitiveType
  /** Used while nothing is bound. */
  readonly defaultValue: LoaderDefaultValue
}

const TYPES: Partial<Record<string, PrimitiveType>> = { boolean: 'bool', number: 'float64' }

/** Only fixed values can be given; what the parameter takes is known by its default alone. */
export const loaderValues = (model: ModelCatalog, catalog: Catalog): readonly LoaderValue[] =>
  Array.from(catalog.bind.getLoaderCtorLiteralSlots(model).slots).flatMap(([name, defaultValue]) =>
    model.hasProperty(name)
      ? []
      : [
          {
            path: BindingParameterPath.trusted(name),
            primitiveType: TYPES[typeof defaultValue] ?? 'string',
            defaultValue,
          },
        ],
  )
