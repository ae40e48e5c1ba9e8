import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import { DomainTypeOptionSession, type PropertyOption } from '#core/editing/domain-type/views/option-session.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { FIELD_DIRECTIONS } from '#core/rows/binding-analysis/type-grade.ts'
import { gradeCatalogBindingType } from '#core/rows/binding-analysis/type-grading.ts'
import { CoreError, type NotFoundError } from '#core/values/errors/core-error.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

export type KeyProperties = ReadonlyMap<KvxPropertyName, readonly PropertyOption[]>

type KeysOfType = {
  readonly project: Project
  /** The project's own object. */
  readonly pkg: Package
  readonly catalog: Catalog
  readonly location: KvxResourceLocation
  readonly domainTypeId: DomainTypeId
  readonly keys: readonly ModelKey[]
}

/** By the field of each key: the properties of the type that can fill it, in their order. */
export function getUICompatibleMountPropertiesPerKey({
  project,
  pkg,
  catalog,
  location,
  domainTypeId,
  keys,
}: KeysOfType): Result<KeyProperties, NotFoundError> {
  const type = DomainTypeOptionSession.forProject(project, catalog)
    .list(pkg)
    .find(({ id }) => id === domainTypeId)
  if (type === undefined) return Result.failure(CoreError.notFound('DomainType', domainTypeId))
  const model = catalog.getModelFor(location)
  const fitting = keys.map((key) => {
    const field = model?.getProperty(key.fieldName) ?? key
    const schemaType = Result.valueOrUndefined(catalog.resolveFieldType(field, location.service))
    const properties = type.availableProperties.filter(({ type: propertyType, isIdentity: isReservedId }) => {
      const flow = { direction: FIELD_DIRECTIONS.userDataKey, isReservedId }
      return schemaType !== undefined && gradeCatalogBindingType(schemaType, propertyType, flow).kind === 'usable'
    })
    return [key.fieldName, properties] as const
  })
  return Result.success(new Map(fitting))
}
