import type { Catalog } from '#core/catalog/catalog.ts'
import { ChildElementSlots } from '#core/catalog/models/child-element-slots.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { ACTION_PROGRAM_PATH, type ActionProgram } from '#core/model/bindings/action-program.ts'
import type { TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import { resourceOfSubject } from '#core/model/packages/resource-of-subject.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { ParentRef, type ResourceId } from '#core/model/references/parent-ref.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { FieldPlace, FindingPlace, OutputPlace } from '#core/rows/checks/finding-place.ts'
import { type KvxActionName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { nearestName } from '#core/values/names/nearest-name.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

/** What differs in more letters is another name: that of the type beside one that was deleted, for example. */
const MOST_SLIPS = 2

/** What a name stands for tells how it can be changed. */
type MeantKind =
  /** On which another one depends. */
  | 'package'
  | 'service'
  | 'model'
  | 'parent'
  | 'type'
  /** What an extension extends. */
  | 'sourcePackage'
  | 'sourceType'
  | 'field'
  | 'action'
  | 'transform'
  | 'argument'
  | 'parameter'

/** What was probably meant, as the files name it. `label` is what people call it, if they do otherwise. */
export type MeantName = { readonly kind: MeantKind; readonly name: string; readonly label?: string }

function misspelt(kind: MeantKind, text: string, names: Iterable<string>): MeantName | undefined {
  const name = nearestName(text, names, MOST_SLIPS)
  return name === undefined ? undefined : { kind, name }
}

/** Among things that have ids in the files and names for people. */
function misspeltId(
  kind: MeantKind,
  text: string,
  things: Iterable<{ readonly id: string; readonly name: string }>,
): MeantName | undefined {
  const named = new Map(Array.from(things, ({ id, name }) => [id, name]))
  const meant = misspelt(kind, text, named.keys())
  return meant && { ...meant, label: named.get(meant.name) ?? meant.name }
}

type NamingProject = { readonly structure: ProjectStructure; readonly catalog: Catalog }

/**
 * What a resource or a transform probably means by a name that nothing has: people also write package files by hand.
 * Nothing when all that it names at the place exists. Only a finding knows which argument of a call is meant, or which
 * dependency.
 */
export function nearestNameAt(
  { subject, inside }: FindingPlace,
  { structure, catalog }: NamingProject,
  argument?: string,
): MeantName | undefined {
  const pkg = structure.get(subject.packageId)
  if (subject.kind === 'package') return pkg && argument ? nearestDependency(argument, pkg, structure) : undefined
  if (subject.kind === 'actionTransform') {
    const transform = pkg?.actionTransforms.get(subject.actionTransformId)
    return transform && inside?.kind === 'output'
      ? nearestInOutput(inside, transform, { structure, catalog })
      : undefined
  }
  if (subject.kind === 'domainType') {
    const type = pkg?.domainTypes.get(subject.domainTypeId)
    return type && inside === undefined ? nearestSource(type, structure) : undefined
  }
  const resource = resourceOfSubject(pkg, subject)
  if (pkg === undefined || resource === undefined) return undefined
  const { location, ownMountPath: mount } = resource
  const service = catalog.getService(location.service)
  if (service === undefined) {
    return misspelt(
      'service',
      location.service,
      Array.from(catalog, ({ serviceName }) => serviceName),
    )
  }
  const model = service.models.get(location.modelName)
  if (model === undefined) {
    return misspelt(
      'model',
      location.modelName,
      Array.from(service.models, ({ name }) => name),
    )
  }
  const parent = inside === undefined ? nearestParent(resource, pkg, catalog) : undefined
  if (parent !== undefined || isUserDataResource(resource)) return parent
  if (inside?.kind === 'field') return nearestField(inside, resource, model, { structure, catalog }, argument)
  if (mount?.kind !== 'local' || pkg.domainTypes.get(mount.typeId) !== undefined) return undefined
  return misspeltId('type', mount.typeId, pkg.domainTypes)
}

/** Of those on which the package does not depend yet. */
const nearestDependency = (
  packageId: string,
  { id, dependencies }: PackageStructure,
  structure: ProjectStructure,
): MeantName | undefined =>
  misspeltId(
    'package',
    packageId,
    Array.from(structure.values()).filter((other) => other.id !== id && !dependencies.has(other.id)),
  )

/** Also the only one that can hold the resource, whatever it is called, and whether it names another one or none. */
function nearestParent(
  resource: MasterDataResource | UserDataResource,
  { masterDataResources, userDataResources }: PackageStructure,
  catalog: Catalog,
): MeantName | undefined {
  const siblings = isUserDataResource(resource) ? userDataResources : masterDataResources
  const lostId = ParentRef.parentId<ResourceId>(resource.parent)
  const candidates = Array.from<MasterDataResource | UserDataResource>(siblings)
  const parent = candidates.find(({ id }) => id === lostId)
  const isPlaced =
    lostId === undefined
      ? isUserDataResource(resource) || catalog.isRootModel(resource.location)
      : parent !== undefined && !isMisplaced(resource, parent, catalog)
  if (isPlaced) return undefined
  const fitting = candidates.filter(
    (other) =>
      other !== resource &&
      (isUserDataResource(resource) ||
        ChildElementSlots.under(catalog, { parent: other.location, child: resource.location }).kind === 'slots'),
  )
  const [only, ...others] = isUserDataResource(resource) ? [] : fitting
  const isClear = only !== undefined && others.length === 0
  return (
    misspelt(
      'parent',
      lostId ?? '',
      fitting.map(({ id }) => id),
    ) ?? (isClear ? { kind: 'parent', name: only.id } : undefined)
  )
}

const isMisplaced = (
  resource: MasterDataResource | UserDataResource,
  { location: parent }: MasterDataResource | UserDataResource,
  catalog: Catalog,
): boolean =>
  !isUserDataResource(resource) &&
  resource.parent.kind === 'direct' &&
  ChildElementSlots.directChildDrop(catalog, { parent, child: resource.location }) !== undefined

/** The package that has the type, or the type that the package has. */
function nearestSource(type: DomainType, structure: ProjectStructure): MeantName | undefined {
  if (type.kind !== 'overlay') return undefined
  const { packageId, domainTypeId } = type.source
  const pkg = structure.get(packageId)
  if (pkg !== undefined) {
    return pkg.domainTypes.get(domainTypeId) === undefined
      ? misspeltId('sourceType', domainTypeId, pkg.domainTypes)
      : undefined
  }
  const owners = Array.from(structure.values()).filter(({ domainTypes }) => domainTypes.get(domainTypeId) !== undefined)
  const [only, ...others] = owners
  const named = misspeltId('sourcePackage', packageId, owners)
  // Somebody has given the package another id.
  return named ?? (only && others.length === 0 ? { kind: 'sourcePackage', name: only.id, label: only.name } : undefined)
}

function nearestField(
  { parameterName, program }: FieldPlace,
  resource: MasterDataResource,
  model: ModelCatalog,
  { structure, catalog }: NamingProject,
  argument: string | undefined,
): MeantName | undefined {
  if (parameterName === ACTION_PROGRAM_PATH) {
    const filling = MasterDataResource.programAt(resource, program ?? { kind: 'rootProgram' })
    if (filling?.kind === 'concrete') return nearestAction(filling.actionName, catalog)
    return filling?.kind === 'transform' ? nearestInCall(filling.invocation, structure, argument) : undefined
  }
  const name = topLevelNameOf(parameterName)
  const { fields, bindings } =
    program?.kind === 'actionProperty'
      ? requestOf(MasterDataResource.programAt(resource, program ?? { kind: 'rootProgram' }), catalog)
      : { fields: model.getPropertyNames(), bindings: resource.declaredBindings }
  if (fields.some((field) => field === name)) return undefined
  return misspelt(
    'field',
    name,
    fields.filter((field) => bindings?.getPreferredByParameterName(field) === undefined),
  )
}

type NamedFields = { readonly fields: readonly string[]; readonly bindings?: ValueBindingCollection }

function nearestAction(actionName: string, catalog: Catalog): MeantName | undefined {
  const name = UnverifiedKvxActionName(actionName)
  if (catalog.getTransactionAction(name) !== undefined) return undefined
  const actions = Array.from(catalog, ({ transactions }) => transactions.map(({ action }) => action)).flat()
  return misspelt('action', name, actions)
}

/** What the action takes, and what it gets. */
const requestOf = (program: ActionProgram | undefined, catalog: Catalog): NamedFields =>
  program?.kind === 'concrete'
    ? { fields: fieldsOfAction(program.actionName, catalog), bindings: program.requestBindings }
    : { fields: [] }

function fieldsOfAction(actionName: KvxActionName | UnverifiedKvxActionName, catalog: Catalog): readonly string[] {
  const entry = catalog.getTransactionActionEntry(actionName)
  const parameters =
    entry && Result.valueOrUndefined(catalog.resolveActionParameters(entry.action, entry.service.serviceName))
  return (parameters ?? []).map(({ name }) => name)
}

/** By a resource, or by another transform. */
type Call = Pick<TransformInvocation, 'target'> & { readonly arguments: readonly { readonly parameterName: string }[] }

/** The called transform, or the argument in place of one that it does not take. */
function nearestInCall(
  { target, arguments: given }: Call,
  structure: ProjectStructure,
  argument: string | undefined,
): MeantName | undefined {
  if (target.kind === 'unselected') return undefined
  const transforms = structure.get(target.transformPackageId)?.actionTransforms
  const called = transforms?.get(target.transformId)
  if (called === undefined) return misspeltId('transform', target.transformId, transforms ?? [])
  const filled = new Set<string>(given.map(({ parameterName }) => parameterName))
  const open = called.parameters.toArray().filter(({ name }) => !filled.has(name))
  return argument === undefined || called.parameters.toArray().some(({ name }) => name === argument)
    ? undefined
    : misspelt(
        'argument',
        argument,
        open.map(({ name }) => name),
      )
}

/** The action or the called transform; for a field the one that is meant, or the parameter that fills it. */
function nearestInOutput(
  { outputIndex, parameterName }: OutputPlace,
  transform: ActionTransform,
  { structure, catalog }: NamingProject,
): MeantName | undefined {
  const output = transform.outputs[outputIndex]
  if (output?.kind === 'delegation') return nearestInCall(output.invocation, structure, parameterName)
  if (output?.actionName === undefined) return undefined
  if (parameterName === undefined) return nearestAction(output.actionName, catalog)
  const fields = fieldsOfAction(output.actionName, catalog)
  const name = topLevelNameOf(parameterName)
  const mapped = output.parameterMappings.map((mapping) => topLevelNameOf(mapping.parameterName))
  if (!fields.includes(name)) {
    return misspelt(
      'field',
      name,
      fields.filter((field) => !mapped.includes(field)),
    )
  }
  const mapping = output.parameterMappings.find((each) => each.parameterName === parameterName)
  const source = mapping?.kind === 'parameter' ? mapping.sourceParameter : undefined
  const parameters = transform.parameters.toArray().map((parameter) => parameter.name)
  return source === undefined || parameters.includes(source) ? undefined : misspelt('parameter', source, parameters)
}

const topLevelNameOf = (path: string): string => BindingParameterPath.topLevelName(BindingParameterPath.trusted(path))
