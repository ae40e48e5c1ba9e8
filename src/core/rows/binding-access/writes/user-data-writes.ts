/*
 * Yields what the bindings of a user data resource read and write: first the existence flag, then
 * the field bindings, the projections and finally the properties of decoded list elements. The
 * outcome of resolveOwnModel is worked out once and shared by the writers that depend on the
 * resource's own mount; most of them pass ownModelWrite a target and a test to run on the mounted
 * site. Array memberships resolve their own mount path instead and take their verdict from the
 * caller. At the end, unwrittenThroughDependencyMount runs the same iterator under another context
 * and keeps the names of what counts as written.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { getStructuralBindingSources } from '#core/model/bindings/binding-kinds.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { ElementProjectionBinding } from '#core/model/bindings/user-data/element-projection-binding.ts'
import type { ModelArrayDecodeBinding } from '#core/model/bindings/user-data/model-array-decode-binding.ts'
import type { TransformDecodeBinding } from '#core/model/bindings/user-data/transform-decode-binding.ts'
import type { ArrayMembershipProjection } from '#core/model/bindings/user-data/user-data-projection.ts'
import type { ZuqKeyMapping, ZuqRefBinding } from '#core/model/bindings/user-data/zuq-ref-binding.ts'
import type {
  DomainPropertiesBinding,
  DomainPropertyBinding,
  ValueBinding,
} from '#core/model/bindings/value-binding.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import {
  type MountedSite,
  mountedSiteEffectiveProperties,
  mountedSiteRowSourceKey,
} from '#core/model/project/mounted-site.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import {
  type ResourceBindingAccess,
  type ResourceBindingRead,
  ResourceBindingWrite,
  type ResourceBindingWriteChecks,
  ResourceBindingWriteOutcome,
} from '#core/rows/binding-access/access-records.ts'
import { type ReadMaker, readOf } from '#core/rows/binding-access/binding-reads.ts'
import { type BindingAccessContext, ezRefuses, judgeWithLoader } from '#core/rows/binding-access/loader-model.ts'
import {
  type ListInlineElement,
  resolveListInlineElement,
} from '#core/rows/binding-analysis/sources/lineage-properties.ts'
import { resolveDecodeTargetInlineProperty } from '#core/rows/binding-analysis/targets/decode-targets.ts'
import { evaluateZuqRefKeyMappingTarget } from '#core/rows/binding-analysis/targets/zuq-ref-targets.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { isElementProjectionFieldRefused, planElementProjection } from './element-projection-plan.ts'
import { fieldAssignmentWrite } from './field-assignment.ts'
import { keyProjectionWrite } from './key-projections.ts'
import { type OwnModel, ownModelWrite, resolveOwnModel } from './own-model.ts'

/**
 * Both fill a list property of the row with elements. An element projection also writes as a
 * 'decoder', but into single properties of the row, so it is not among them.
 */
type ListDecoderBinding = ModelArrayDecodeBinding | TransformDecodeBinding

const isListDecoderBinding = (binding: ValueBinding): binding is ListDecoderBinding =>
  binding.kind === 'modelArrayDecode' || binding.kind === 'transformDecode'

/**
 * The order is part of the result, as callers may collect it into an array. A list decoder shows
 * up twice: its list among the field bindings, the properties of its elements after the
 * projections.
 */
export function* iterateUserDataAccess(
  context: BindingAccessContext,
  resource: UserDataResource,
): IterableIterator<ResourceBindingAccess> {
  const ownModel = resolveOwnModel(context, resource)
  const readFrom = readOf(context.bound, resource)
  const { existencePropertyId: propertyId, declaredBindings, projectionBindings } = resource
  if (propertyId !== undefined) {
    // The flag must exist on the mounted type and be a bool. A bool prop_owned passes, a string
    // prop_name is refused.
    yield ownModelWrite(ownModel, { writer: { kind: 'existence' }, propertyId }, (site) => {
      const flag = mountedSiteEffectiveProperties(site).byId.get(propertyId)
      return flag !== undefined && PropertyType.isBoolPrimitive(flag.type)
    })
  }
  for (const binding of declaredBindings) yield* iterateFieldBindingAccess(context, ownModel, readFrom, binding)
  // Counted over all key projections before the loop, so that the first of two with the same
  // parameter name is already known as a duplicate. Array memberships do not count.
  const duplicates = projectionBindings.duplicateParameterCounts('keyProjection')
  for (const binding of projectionBindings) {
    yield binding.kind === 'arrayMembership'
      ? arrayMembershipWrite(context, binding)
      : keyProjectionWrite(context, resource, ownModel, {
          binding,
          isDuplicated: duplicates.has(binding.parameterName),
        })
  }
  // A second pass over the same bindings, which puts the element properties behind the
  // projections.
  for (const binding of declaredBindings) {
    if (isListDecoderBinding(binding)) yield* decodedElementWrites(context.bound, ownModel, binding)
  }
}

/**
 * Resource names and decoders yield writes and no reads. Other bindings yield a read for each
 * source, and those to domain properties add a write after it, because the user's value goes back
 * to where it was read.
 */
function* iterateFieldBindingAccess(
  { bound }: BindingAccessContext,
  ownModel: OwnModel,
  readFrom: ReadMaker,
  binding: ValueBinding,
): IterableIterator<ResourceBindingAccess> {
  if (binding.kind === 'zuqRef') {
    for (const mapping of binding.keyMappings) yield zuqRefKeyWrite(bound, ownModel, binding, mapping)
  } else if (binding.kind === 'elementProjection') {
    yield* elementProjectionWrites(ownModel, binding)
  } else if (isListDecoderBinding(binding)) {
    yield decodedListWrite(bound, ownModel, binding)
  } else {
    const parameterName = BindingParameterPath.trusted(binding.parameterName)
    for (const source of getStructuralBindingSources(binding)) {
      // The read is kept in a variable because the write that may follow is judged from the same
      // source.
      const read = readFrom({ owner: binding, parameterName, source })
      yield read
      if (binding.kind === 'domainProperty' || binding.kind === 'domainProperties') {
        yield userReadBack(bound, ownModel, binding, read)
      }
    }
  }
}

/**
 * Builds the write that belongs to a read. Its judgement is passed as a callback that receives the
 * writer, and uses the own model and the read from this scope.
 */
const userReadBack = (
  bound: ProjectPackage,
  ownModel: OwnModel,
  binding: DomainPropertyBinding | DomainPropertiesBinding,
  read: ResourceBindingRead,
): ResourceBindingWrite =>
  ResourceBindingWrite.deferred({ kind: 'fieldAssignment', binding }, (writer) => {
    const { location } = ownModel
    // Without a collected own model there are no rows to assign into. The refused write still
    // names the property that the source reads and the location that the own model carries.
    return ownModel.kind === 'collected'
      ? fieldAssignmentWrite(writer, read, { ...ownModel, bound, mode: 'userData' })
      : ResourceBindingWrite.refusedWrite({ writer, location, propertyId: BindingSource.getPropertyId(read.source) })
  })

/**
 * The property written can differ from the one stored in the mapping. A mapping to the id of
 * Partner, on a resource mounted at Item, writes the reference prop_partner of Item; storedTarget
 * keeps the id and the mount path as they were stored.
 */
function zuqRefKeyWrite(
  bound: ProjectPackage,
  ownModel: OwnModel,
  binding: ZuqRefBinding,
  mapping: ZuqKeyMapping,
): ResourceBindingWrite {
  const { targetMountPath: mountPath, targetKeyPropertyId } = mapping
  const target = {
    writer: { kind: 'zuqRef', binding, mapping },
    storedTarget: { mountPath, propertyId: targetKeyPropertyId },
  } as const
  // Undefined covers both an own model that is not collected and a mapping whose target fails; the
  // reason of the failure is dropped here.
  const property =
    ownModel.kind === 'collected'
      ? Result.valueOrUndefined(evaluateZuqRefKeyMappingTarget(mapping, ownModel.site, bound))
      : undefined
  // When no property was found, the write falls back to the stored key property, so that the
  // refusal has something to name, as in 'zuqRef id refused'.
  return ownModelWrite(
    ownModel,
    { ...target, propertyId: property?.id ?? targetKeyPropertyId },
    () => property !== undefined,
    (described) => ezRefuses(described, BindingParameterPath.trusted(binding.parameterName)),
  )
}

/** The write of the list itself. */
function decodedListWrite(
  bound: ProjectPackage,
  ownModel: OwnModel,
  binding: ListDecoderBinding,
): ResourceBindingWrite {
  const { targetMountPath: mountPath, targetPropertyId: propertyId } = binding
  const target = { writer: { kind: 'decoder', binding }, propertyId, storedTarget: { mountPath, propertyId } } as const
  // The property id alone would not do, since two types can have the same id: prop_scores of
  // core.Base is refused on a resource mounted at Item. Therefore the stored mount path must also
  // lead to the rows of the mounted site.
  return ownModelWrite(ownModel, target, (site) => {
    const list = mountedSiteEffectiveProperties(site).byId.get(propertyId)
    return bound.mountRootKey(mountPath) === mountedSiteRowSourceKey(site) && takesDecodedElements(list)
  })
}

/**
 * A property that is missing, lacks the user data hint or does not resolve to an inline target
 * takes no elements.
 */
const takesDecodedElements = (list: DomainTypeProperty | undefined): boolean =>
  list?.bindingHint === 'userData' && resolveDecodeTargetInlineProperty(list).kind === 'success'

/** The writes of the properties that each decoded element has. */
function* decodedElementWrites(
  bound: ProjectPackage,
  ownModel: OwnModel,
  binding: ListDecoderBinding,
): IterableIterator<ResourceBindingWrite> {
  // Without a site, or when the target is no inline list, there is no element type and nothing is
  // yielded. The write of the list itself has been yielded before and carries the refusal.
  const element =
    ownModel.kind === 'unresolved' ? undefined : decodedListElement(bound, ownModel.site, binding.targetPropertyId)
  if (element === undefined) return
  const { resolution: elementType, declarationOf } = element
  const location = { kind: 'listElement', element: elementType.declaration } as const
  for (const propertyId of decodedPropertyIds(binding)) {
    const target = { writer: { kind: 'decoder', binding }, location, propertyId } as const
    // Undefined when the element type has no declaration for the property, which is what separates
    // prop_lost from prop_value.
    const declaring = declarationOf.get(propertyId)
    // Element properties are still listed when the own model has a site but is not collected, each
    // as a refused write without a type.
    if (ownModel.kind !== 'collected') {
      yield ResourceBindingWrite.refusedWrite(target)
      continue
    }
    // An undeclared property is attributed to the element type itself, so the write still has a
    // type and a package. The package is the declaring one, which need not be that of the
    // resource.
    const resolution = declaring ?? elementType
    const { pkg: mountedPackage } = requirePackage(bound.project, resolution.declaration.packageId)
    // The last callback refuses nothing, so being declared is the condition that this code adds to
    // the loader's state.
    const verdict = judgeWithLoader(declaring !== undefined, ownModel.loader, () => false)
    yield ResourceBindingWrite.writeOf(target, verdict, { kind: 'domainType', resolution, mountedPackage })
  }
}

/**
 * Takes two steps: the list property gives the id of its element type, then that type is resolved
 * together with the declarations of its properties. Undefined when the property is missing or has
 * no inline target.
 */
function decodedListElement(
  bound: ProjectPackage,
  site: MountedSite,
  propertyId: PropertyId,
): ListInlineElement | undefined {
  const list = resolveDecodeTargetInlineProperty(mountedSiteEffectiveProperties(site).byId.get(propertyId))
  if (list.kind === 'failure') return undefined
  return resolveListInlineElement({ site, propertyId, targetTypeId: list.value.elementTypeId }, bound)
}

/**
 * The set keeps the order of first mention, so a property targeted by two mappings is yielded
 * once. In a transform just the arguments taken from a domain property count; other sources add
 * nothing.
 */
const decodedPropertyIds = (binding: ListDecoderBinding): ReadonlySet<PropertyId> =>
  new Set(
    binding.kind === 'modelArrayDecode'
      ? binding.fieldMappings.map(({ targetPropertyId }) => targetPropertyId)
      : binding.entries.flatMap((entry) =>
          entry.arguments.flatMap(({ source }) => (source.kind === 'domainProperty' ? [source.propertyId] : [])),
        ),
  )

function elementProjectionWrites(
  ownModel: OwnModel,
  binding: ElementProjectionBinding,
): readonly ResourceBindingWrite[] {
  const { targetMountPath: mountPath, entries } = binding
  // Flattened across the entries: with two projections in the first entry and one in the second,
  // the latter has index 2. The result of refusedProjections is flattened the same way, and the
  // two are joined by that index, so neither order may change alone.
  const projections = entries.flatMap((entry) => entry.projections)
  const refusals = refusedProjections(ownModel, binding)
  // Two judgements meet here. The property must exist on the mounted type, and the plan must not
  // refuse its field: prop_name exists on Item, but the field value does not fit it, so the
  // refusal comes from the plan.
  return projections.map(({ targetPropertyId: propertyId }, index) =>
    ownModelWrite(
      ownModel,
      { writer: { kind: 'decoder', binding }, propertyId, storedTarget: { mountPath, propertyId } },
      (site) => mountedSiteEffectiveProperties(site).byId.has(propertyId),
      () => refusals === 'all' || refusals[index] === true,
    ),
  )
}

/** By the position among the projections of all entries. */
function refusedProjections(ownModel: OwnModel, binding: ElementProjectionBinding): 'all' | readonly boolean[] {
  // An empty array means that the plan refuses nothing, since refusals[index] is then undefined
  // and not true. Without a described loader there is no model to plan against.
  if (ownModel.kind !== 'collected' || ownModel.loader.kind !== 'described') return []
  const { site, loader } = ownModel
  const properties = mountedSiteEffectiveProperties(site).byId
  const plan = planElementProjection(binding, loader.model, loader.catalog, (id) => properties.get(id))
  // A failed plan has no fields to look up by position, so the failure applies to the whole
  // binding.
  if (plan.kind === 'failure') return 'all'
  return plan.value.entries.flatMap(({ fields }) => fields.map(({ status }) => isElementProjectionFieldRefused(status)))
}

/** Whether the linked master takes the rows in depends on more than the resource: the caller's check decides. */
function arrayMembershipWrite(
  { bound, checks }: BindingAccessContext,
  binding: ArrayMembershipProjection,
): ResourceBindingWrite {
  const { targetMountPath: mountPath, targetPropertyId: propertyId } = binding
  const target = {
    writer: { kind: 'projection', binding },
    location: { kind: 'mount', mountPath },
    propertyId,
    storedTarget: { mountPath, propertyId },
  } as const
  // Resolved from the package and not from the own model, so the target may be another type than
  // the mounted one. If the path leads nowhere, the write is refused and the caller's check is not
  // asked.
  const mounted = bound.resolveMountPathToTypeResolution(mountPath)
  if (mounted === undefined) return ResourceBindingWrite.refusedWrite(target)
  // Without a catalog the outcome stays open: 'unchecked' is neither a yes nor a refusal.
  const verdict = checks === 'withoutCatalog' ? 'unchecked' : checks.arrayMembership(binding)
  return ResourceBindingWrite.writeOf(target, verdict, { kind: 'domainType', ...mounted })
}

/** What a user data resource writes, named as in the editor. */
type NamedWrites = {
  readonly existence: boolean
  /**
   * Without repeats, in the order in which the writes were yielded. The existence flag has no
   * parameter and is reported on its own.
   */
  readonly parameterNames: readonly (BindingParameterPath | KvxPropertyName)[]
}

/** What a resource mounted on a type of another package would write if the type were its own package's. */
export function unwrittenThroughDependencyMount({
  bound,
  catalog,
  resource,
}: {
  readonly bound: ProjectPackage
  readonly catalog: Catalog
  readonly resource: UserDataResource
}): NamedWrites {
  // There is no check from a caller here, so array memberships get 'unchecked' as their verdict.
  const checks: ResourceBindingWriteChecks = { arrayMembership: () => 'unchecked' }
  // The flag judgeDependencyTypeMount sets this run apart from a normal one, in which a mount on a
  // dependency's type has no written properties.
  const accesses = iterateUserDataAccess({ bound, catalog, checks, judgeDependencyTypeMount: true }, resource)
  const writers = Array.from(accesses).flatMap((access) =>
    access.kind === 'write' && ResourceBindingWriteOutcome.isWritten(access.verdict) ? [access.writer] : [],
  )
  // A binding with several written projections would name its parameter several times; the set
  // leaves one.
  return {
    existence: writers.some(({ kind }) => kind === 'existence'),
    parameterNames: [
      ...new Set(writers.flatMap((writer) => (writer.kind === 'existence' ? [] : [writer.binding.parameterName]))),
    ],
  }
}
