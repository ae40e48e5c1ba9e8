import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { ACTION_PROGRAM_PATH, type ConcreteProgram } from '#core/model/bindings/action-program.ts'
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import { programScopesOf } from '#core/model/resources/master-data/program-scopes.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { FieldPlace, FindingPlace } from '#core/rows/checks/finding-place.ts'
import { nearestName } from '#core/values/names/nearest-name.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

/** What differs in more letters is another name: that of the type beside one that was deleted, for example. */
const MOST_SLIPS = 2

const misspelt = (text: string, names: Iterable<string>): string | undefined => nearestName(text, names, MOST_SLIPS)

/**
 * What a resource probably means by a name that nothing has: people also write package files by hand. Nothing when all
 * that it names exists.
 */
export function nearestNameAt(
  { subject, inside }: FindingPlace,
  pkg: PackageStructure | undefined,
  catalog: Catalog,
): string | undefined {
  const resource =
    subject.kind === 'masterDataResource'
      ? pkg?.masterDataResources.get(subject.resourceId)
      : subject.kind === 'userDataResource'
        ? pkg?.userDataResources.get(subject.resourceId)
        : undefined
  if (pkg === undefined || resource === undefined) return undefined
  const { location, ownMountPath: mount } = resource
  const service = catalog.getService(location.service)
  if (service === undefined) {
    return misspelt(
      location.service,
      Array.from(catalog, ({ serviceName }) => serviceName),
    )
  }
  const model = service.models.get(location.modelName)
  if (model === undefined) {
    return misspelt(
      location.modelName,
      Array.from(service.models, ({ name }) => name),
    )
  }
  if ('projectionBindings' in resource) return undefined
  if (inside?.kind === 'field') return nearestField(inside, resource, model, catalog)
  if (mount?.kind !== 'local' || pkg.domainTypes.get(mount.typeId) !== undefined) return undefined
  return misspelt(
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
  if (parameterName === ACTION_PROGRAM_PATH) return nearestAction(programAt(program, resource), catalog)
  const name = BindingParameterPath.topLevelName(BindingParameterPath.trusted(parameterName))
  const { fields, bindings } =
    program?.kind === 'actionProperty'
      ? requestOf(programAt(program, resource), catalog)
      : { fields: model.getPropertyNames(), bindings: resource.declaredBindings }
  if (fields.some((field) => field === name)) return undefined
  return misspelt(
    name,
    fields.filter((field) => bindings?.getPreferredByParameterName(field) === undefined),
  )
}

type NamedFields = { readonly fields: readonly string[]; readonly bindings?: ValueBindingCollection }

function programAt(wanted: FieldPlace['program'], resource: MasterDataResource): ConcreteProgram | undefined {
  const site = programScopesOf(resource, false).find(({ scope }) =>
    wanted?.kind === 'actionProperty'
      ? scope.kind === 'actionProperty' &&
        scope.propertyName === wanted.propertyName &&
        scope.programIndex === wanted.programIndex
      : scope.kind === 'rootProgram',
  )
  return site?.program?.kind === 'concrete' ? site.program : undefined
}

function nearestAction(program: ConcreteProgram | undefined, catalog: Catalog): string | undefined {
  if (program === undefined || catalog.getTransactionAction(program.actionName) !== undefined) return undefined
  return misspelt(
    program.actionName,
    Array.from(catalog, ({ transactions }) => transactions.map(({ action }) => action)).flat(),
  )
}

/** What the action takes, and what it gets. */
function requestOf(program: ConcreteProgram | undefined, catalog: Catalog): NamedFields {
  const entry = program && catalog.getTransactionActionEntry(program.actionName)
  const parameters =
    entry && Result.valueOrUndefined(catalog.resolveActionParameters(entry.action, entry.service.serviceName))
  return { fields: (parameters ?? []).map(({ name }) => name), bindings: program?.requestBindings }
}
