import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { ModelCatalog } from './model-catalog.ts'

const NAME = KvxPropertyName.trusted('name')

/** The field that names an entry which no key of the backend names, such as a role of a guild; nothing for all others. */
export const nameWithoutKey = ({ keys, dataKind, properties }: ModelCatalog): KvxPropertyName | undefined =>
  keys.length === 0 && dataKind === 'masterData' && properties.has(NAME) ? NAME : undefined
