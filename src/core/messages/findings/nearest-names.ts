import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import { programScopesOf } from '#core/model/resources/master-data/program-scopes.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { FieldPlace, FindingPlace } from '#core/rows/checks/finding-place.ts'
import { nearestName } from '#core/values/names/nearest-name.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

/**
 * What a resource probably means by a name that nothing has: people also write package files by hand. Nothing when all
 * that it names exists.
 */
export function nearestNameAt(
  { subject, inside }: FindingPlace,
  pkg: PackageStructure | undefined,
  catalog: Catalog,
): string | undefined {
  const resource = subject.kind === 'masterDataResource' ? pkg?.masterDataResources.get(subject.resourceId) : undefined
  if (pkg === undefined || resource === undefined) return undefined
  const { location, ownMountPath: mount } = resource
  const service = catalog.getService(location.service)
  if (service === undefined) {
    return nearestName(
      location.service,
      Array.from(catalog, ({ serviceName }) => serviceName),
    )
  }
  const model = service.models.get(location.modelName)
  if (model === undefined) {
    return nearestName(
      location.modelName,
      Array.from(service.models, ({ name }) => name),
    )
  }
  if (inside?.kind === 'field') return nearestField(inside, resource, model, catalog)
  if (mount?.kind !== 'local' || pkg.domainTypes.get(mount.typeId) !== undefined) return undefined
  return nearestName(
    mount.typeId,
    Array.from(pkg.domainTypes, ({ id }) => id),
  )
}

function nearestField(
  { parameterName, program }: FieldPlace,
  resource: MasterDataResource,
  model: ModelCatalog,
  catalog: Catalog,
): string | undefined {
  const name = BindingParameterPath.topLevelName(BindingParameterPath.trusted(parameterName))
  const fields =
    program?.kind === 'actionProperty' && parameterName !== ACTION_PROGRAM_PATH
      ? requestFields(program.propertyName, resource, catalog)
      : model.getPropertyNames()
  return parameterName === ACTION_PROGRAM_PATH || fields.some((field) => field === name)
    ? undefined
    : nearestName(name, fields)
}

function requestFields(propertyName: string, resource: MasterDataResource, catalog: Catalog): readonly string[] {
  return programScopesOf(resource, false).flatMap(({ scope, program }) => {
    const isMeant = scope.kind === 'actionProperty' && scope.propertyName === propertyName
    const entry =
      isMeant && program?.kind === 'concrete' ? catalog.getTransactionActionEntry(program.actionName) : undefined
    const slots =
      entry && Result.valueOrUndefined(catalog.resolveActionParameters(entry.action, entry.service.serviceName))
    return (slots ?? []).map(({ name }) => name)
  })
}
