import type { Catalog } from '#core/catalog/catalog.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { getUICompatibleMountPropertiesPerKey } from '#core/editing/bindings/key-compatibility.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { selfAndAncestors } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { staticallyHiddenModelFields } from '#core/rows/binding-analysis/hidden-fields.ts'
import type { NewMasterDataResource } from './create-resource.ts'
import { ownKeysOf, proposeKeys } from './key-proposals.ts'
import { buildNewResource } from './new-resource.ts'

/** Whether the object in the field is a resource of its own, which can have actions and resources below it. */
export const isObjectOfItsOwn = ({ type }: Pick<CatalogSchemaSlot, 'type'>): boolean =>
  type.kind === 'innerModel' && type.isChildResource

/**
 * The object that a resource has in the field, with the rows of that resource and a name that tells them apart. Nothing
 * where the field does not apply: whoever has just dropped the choice that asks for the object needs none.
 */
export function buildNewObject({
  bound,
  catalog,
  parent,
  field: { name: arrayProperty, type },
}: {
  readonly bound: ProjectPackage
  readonly catalog: Catalog
  readonly parent: MasterDataResource
  readonly field: Pick<CatalogSchemaSlot, 'name' | 'type'>
}): NewMasterDataResource | undefined {
  const isHidden = staticallyHiddenModelFields({ ...parent, catalog }).has(arrayProperty)
  if (type.kind !== 'innerModel' || isHidden) return undefined
  const location = { service: type.service, modelName: type.modelName }
  const keys = ownKeysOf(catalog, location)
  const mountPath = bound.resolveEffectiveMountPath(parent)
  const properties = mountPath && getUICompatibleMountPropertiesPerKey({ bound, mountPath, catalog, location, keys })
  const above = selfAndAncestors(bound.pkg.masterDataResources, parent)
  return buildNewResource({
    catalog,
    place: { kind: 'arrayChild', parentResourceId: parent.id, arrayProperty },
    location,
    mountPathAbove: mountPath,
    keys: proposeKeys({ keys, location, structure: bound.project.structure, above, properties }),
  })
}
