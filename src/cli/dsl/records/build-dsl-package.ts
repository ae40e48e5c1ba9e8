/*
 * Builds the stored records of a package from its spec in two phases. First the types are
 * registered and resources and transforms planned, which fills the maps of the shared context;
 * then records are made that look each other up in these maps. Problems do not stop the work but
 * gather in one error list, and the finished package goes through a last check that adds to the
 * same list. The caller gets the package only if the list is empty at the end.
 */
import { checkBuiltPackage } from '#cli/dsl/checks/check-built-package.ts'
import type { IdProvider } from '#cli/dsl/ledger/id-provider.ts'
import type {
  LocalTypeDefinition,
  OverlayTypeDefinition,
  PackageSpec,
  TypeDefinition,
} from '#cli/dsl/module/definition-types.ts'
import { masterDataRecord } from '#cli/dsl/resources/master-data-records.ts'
import { planResources } from '#cli/dsl/resources/plan-resources.ts'
import { userDataResourceRecord } from '#cli/dsl/resources/user-data-records.ts'
import { implicitOverlays } from '#cli/dsl/types/implicit-overlays.ts'
import { instanceRecords } from '#cli/dsl/types/instances.ts'
import { registerTypes } from '#cli/dsl/types/register-types.ts'
import { delegatedActionsByHost, typeRecord } from '#cli/dsl/types/type-records.ts'
import { materializeUiComponents } from '#cli/dsl/ui/ui-component-records.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { ActionTransformId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { actionTransformRecords } from './action-transforms.ts'
import { type BuildContext, createBuildContext } from './build-context.ts'
import type { BuildError } from './build-error.ts'
import type { BuiltPackage } from './built-package.ts'
import { about, tellDefinition } from './definition-places.ts'
import { packageHeader } from './package-header.ts'

/** The stored records of a package, or everything that is wrong with it. Without a provider all ids are fresh. */
export function buildDslPackage(
  spec: PackageSpec,
  catalog: Catalog,
  ids?: IdProvider,
): Result<BuiltPackage, readonly BuildError[]> {
  // This array becomes `context.errors` below, so problems of the header and those of all later
  // steps end up in one list. Replacing it by a copy on the way would lose errors.
  const { header, errors } = packageHeader(spec)
  const dependencyIds = new Set(Object.keys(header.dependencies ?? {}))
  const context = createBuildContext(catalog, spec.id, dependencyIds, ids, errors)
  registerTypes(context, [...ownTypes(context, spec.domainTypes), ...implicitOverlays(spec)])
  const plan = planResources(context, spec)
  // Has to run before the records are made: `actionTransformRecords` reads the ids from the
  // context and would otherwise fall back to the names.
  planTransforms(context, spec)
  const actionsByHost = delegatedActionsByHost(context, spec)
  const made = <Definition extends object, Record extends object>(definition: Definition, make: () => Record): Record =>
    about(errors, definition, () => tellDefinition(make(), definition))
  // Goes through the registered entries rather than `spec.domainTypes`, so that implicit overlays
  // get records as well.
  const domainTypes = [...context.domainTypeByDef.values()].map((entry) =>
    made(entry.def, () => typeRecord(context, entry, actionsByHost)),
  )
  const instances = instanceRecords(context, spec)
  // Lets the records of player data find a planned master data resource by the definition object
  // that the script used.
  const masterDataByDef = new Map(plan.masterData.map((resource) => [resource.definition, resource]))
  const masterDataResources = plan.masterData.map((resource) =>
    made(resource.definition, () => masterDataRecord(context, resource)),
  )
  const userDataResources = plan.userData.map((resource) =>
    made(resource.definition, () => userDataResourceRecord(context, resource, masterDataByDef)),
  )
  const actionTransforms = actionTransformRecords(context, spec.actionTransforms ?? [])
  const { uiComponents, semanticTargets } = materializeUiComponents(context, spec)
  const built: BuiltPackage = {
    package: header,
    domainTypes,
    instances,
    masterDataResources,
    userDataResources,
    actionTransforms,
    uiComponents,
    ...(semanticTargets.length > 0 && { _semanticUiTargets: semanticTargets }),
    codeTemplates: [...(spec.codeTemplates ?? [])],
  }
  const recordBehind = recordsByName(built)
  // Runs even if errors were found before, so its findings come after theirs. The errors of this
  // check name records only by id or name, so the record is looked up and handed to
  // `tellDefinition` with the error.
  errors.push(...checkBuiltPackage(built, catalog).map((error) => tellDefinition(error, recordBehind(error))))
  return errors.length === 0 ? Result.success(built) : Result.failure(errors)
}

/** What errors are about that name a resource, a transform or a type. */
function recordsByName(built: BuiltPackage): (error: BuildError) => object | undefined {
  const { masterDataResources, userDataResources, actionTransforms, domainTypes } = built
  // Where two records share an id or a name, the later one wins, as with two types called "Item":
  // an error with that type name then leads to the second.
  const resources = new Map([...masterDataResources, ...userDataResources].map((each) => [String(each.dto.id), each]))
  const transforms = new Map(actionTransforms.map((transform) => [String(transform.name), transform]))
  const types = new Map(domainTypes.map((type) => [String(type.name), type]))
  return (error) => {
    // An id that no resource has falls through to the tests for names. A `transformName` does not:
    // once an error has one, its `typeName` is not tried, even if no such transform exists.
    if ('resourceId' in error && resources.has(error.resourceId)) return resources.get(error.resourceId)
    if ('transformName' in error) return transforms.get(error.transformName)
    return 'typeName' in error ? types.get(error.typeName) : undefined
  }
}

/** A type of another package belongs there; only an overlay of it is one of this package. */
const ownTypes = (
  context: BuildContext,
  types: readonly TypeDefinition[] = [],
): readonly (LocalTypeDefinition | OverlayTypeDefinition)[] =>
  types.flatMap((type, index) => {
    // Types of other packages are reported and dropped here, so they never reach `registerTypes`.
    // The index in the path is that of the list as written: a foreign type in second place is told
    // as `package.domainTypes[1]`.
    if (type.kind !== 'dependencyDomainType') return [type]
    const message = `${JSON.stringify(type.name)} is a type of ${JSON.stringify(type.packageId)}: leave it out, or extend it with defineOverlay`
    context.errors.push({ kind: 'schemaValidation', path: `package.domainTypes[${index}]`, message })
    return []
  })

function planTransforms(context: BuildContext, { actionTransforms = [] }: PackageSpec): void {
  for (const definition of actionTransforms) {
    // Passed on uncalled, so that a provider can decide whether it needs a new id for the name.
    // Without a provider the right side of `??` draws one at once.
    const fresh = ActionTransformId.generate
    context.transformIdByDef.set(definition, context.ids?.transformId(definition.name, fresh) ?? fresh())
  }
}
