import { collectionAxisMethodNames, handlerSurfaceNames } from '#codegen/csharp-text/surface-names.ts'
import type { ListHandlerField, ListHandlerRecord } from '#codegen/templates/records/list-handler.ts'
import type { ListSurface } from './component-manifest.ts'

/** The fields of the component that shows a list, as scenes hold them. */
const ITEM_PREFAB_FIELD = '_itemPrefab'
const CONTENT_PARENT_FIELD = '_contentParent'

export const serializedFieldName = (name: string): string => `_${name}`

export function listSurfaceOf({ typeName, axes, fields }: ListHandlerRecord): ListSurface {
  const { listHandler, listItemHandler, binderListSource } = handlerSurfaceNames(typeName)
  const ofAllLists = fields.filter(({ isRequired }) => isRequired)
  const ofSomeLists = fields.filter(({ isRequired }) => !isRequired)
  return {
    listHandler,
    listItemHandler,
    binderListSource,
    itemPrefabField: ITEM_PREFAB_FIELD,
    contentParentField: CONTENT_PARENT_FIELD,
    scopeParameters: ofAllLists.map((field) => ({ name: field.name, ...serialized(field) })),
    mountFields: ofSomeLists.map(serialized),
    axes: axes.map(({ side, qualifier, value }) => {
      const { member, mount } = collectionAxisMethodNames(side, qualifier)
      return { memberName: member, mountMethodName: mount, value }
    }),
  }
}

const serialized = ({ name, type }: ListHandlerField) => ({
  fieldName: serializedFieldName(name),
  serializedType: type,
})
