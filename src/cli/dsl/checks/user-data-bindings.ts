/*
 * Judges the bindings of each user-data resource against the catalog and the types of the package,
 * and tells each fault under the parameter that it concerns. Keys taken from properties come
 * first, then ZUQ references, fixed values and decoders. The helpers give plain faults, which the
 * exported function turns into errors with a path. What cannot be looked up here, such as a type
 * of another package, gives no fault, so an empty result does not prove that a binding works.
 */
import type { BuildError } from '#cli/dsl/records/build-error.ts'
import type { LoaderCtorLiteralProblem } from '#core/catalog/bind/loader-constructor-literals.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { DomainPropertyKeyBinding } from '#core/model/bindings/user-data/domain-property-key-binding.ts'
import type { ZuqRefBinding } from '#core/model/bindings/user-data/zuq-ref-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import {
  type DeclaredProperties,
  type DomainTypeProperty,
  elementSchemaOf,
} from '#core/model/domain-types/properties/property-tree.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { selfAndAncestors } from '#core/model/references/parent-ref.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { resolveDecodeTargetInlineProperty } from '#core/rows/binding-analysis/targets/decode-targets.ts'
import {
  resolveZuqRefCatalogField,
  resolveZuqRefMappingTarget,
  type ZuqKeyTargetRefusal,
  type ZuqRefCatalogFieldFailure,
  type ZuqRefMappingHost,
} from '#core/rows/binding-analysis/targets/zuq-ref-targets.ts'
import { prepareUserDataModelBindings } from '#core/transforms/binding-checks/user-data/user-data-validation.ts'
import { assertNever } from '#core/values/invariant.ts'
import { type MountPath, MountPath as Mounts } from '#core/values/paths/mount-path.ts'
import { BindingHint } from '#core/values/types/binding-hint.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { type BuiltPackageView, resourceFinding } from './package-view.ts'

/** What the bindings of player data say that cannot work, by the fields of their models. */
export const userDataBindingErrors = (view: BuiltPackageView): readonly BuildError[] =>
  [...view.userData.values()].flatMap((resource) => {
    const faults = [
      ...keyFaults(view, resource),
      ...resource.declaredBindings.filterByKind('zuqRef').flatMap((binding) => zuqRefFaults(view, resource, binding)),
      ...fixedValueFaults(view, resource),
      ...decoderFaults(view, resource),
    ]
    // One parameter can have several faults. They become separate errors with the same path, such
    // as "package[shop].userDataResource[r1].declaredBindings[level]".
    return faults.map(({ parameterName, message }) =>
      resourceFinding(view, 'userDataResource', resource.id, `declaredBindings[${parameterName}]`, message),
    )
  })

type Fault = { readonly parameterName: string; readonly message: string }

/**
 * For messages only: service "Svc" and model "Item" give "Svc/Item".
 */
const modelText = ({ location }: UserDataResource): string => `${location.service}/${location.modelName}`

function keyFaults(view: BuiltPackageView, resource: UserDataResource): readonly Fault[] {
  const model = view.catalog.getModelFor(resource.location)
  return resource.declaredBindings.filterByKind('domainPropertyKey').flatMap(({ parameterName, source }) => {
    // The search covers the whole key chain, so parent keys count as well as the model's own.
    const entry = model?.keyChain.effectiveEntries.find(({ key }) => key.fieldName === parameterName)
    const type = entry?.key.parsedType.typeString
    const quoted = JSON.stringify(parameterName)
    // The first two exclude each other, as one needs a missing key type and the other a present
    // one, while the third depends on neither. A binding therefore gives at most two faults here,
    // and without a catalog model only the third can arise.
    const problems = [
      model !== undefined && type === undefined
        ? `domainPropertyKey parameter ${quoted} is not a parentKeys/keys field of ${modelText(resource)}`
        : undefined,
      type !== undefined && !DomainPropertyKeyBinding.acceptsKeyType(type)
        ? `domainPropertyKey parameter ${quoted} must be a string key (got catalog type ${JSON.stringify(type)})`
        : undefined,
      keySourceProblem(view, source),
    ]
    return problems.flatMap((message) => (message === undefined ? [] : [{ parameterName, message }]))
  })
}

function keySourceProblem({ types }: BuiltPackageView, source: BindingSource): string | undefined {
  const { mountPath, propertyId, viaDependencyResource } = BindingSource.resolveTerminalMount(source)
  // Comes before the lookup, so it also holds for sources that are reached through a resource of a
  // dependency.
  if (!DomainPropertyKeyBinding.acceptsSourcePropertyId(propertyId)) {
    return 'domainPropertyKey source must not be the reserved id property'
  }
  // Behind a resource of a dependency nothing is looked up, as the map holds only the types of
  // this package.
  const property = viaDependencyResource ? undefined : declaredAt(types, mountPath)?.get(propertyId)
  // A property that is not found gives no fault here. Only one that is found and has an unfit type
  // does.
  return property === undefined || DomainPropertyKeyBinding.acceptsSourcePropertyType(property.type)
    ? undefined
    : `domainPropertyKey source property ${JSON.stringify(property.name)} must be a string primitive`
}

/** The properties that this package declares where a mount leads. */
function declaredAt(types: BuiltPackageView['types'], mountPath: MountPath): DeclaredProperties | undefined {
  // A mount that leads into another package has no host here, and the result is then undefined.
  const route = Mounts.typeRoute(mountPath)
  const host = route.kind === 'local' ? types.get(route.typeId)?.declared : undefined
  // Other kinds of mount end at the type itself, not inside one of its lists.
  if (mountPath.kind !== 'inlineElement') return host
  // Goes one list deeper for each id of the path. For the path [a, b] it takes the element schema
  // of a in the host, and then that of b inside it. Once a step finds nothing, the remaining steps
  // keep undefined.
  return mountPath.propertyPath.reduce<DeclaredProperties | undefined>((declared, id) => {
    const list = declared?.get(id)
    return list && elementSchemaOf(list.type)?.declared
  }, host)
}

function zuqRefFaults(view: BuiltPackageView, resource: UserDataResource, binding: ZuqRefBinding): readonly Fault[] {
  const { parameterName, keyMappings } = binding
  const model = view.catalog.getModelFor(resource.location)
  // Undefined when the catalog has no such model. The field is then not judged, while the key
  // mappings below still are.
  const field = model && resolveZuqRefCatalogField(binding, model)
  // Worked out once for the binding, because all its mappings fill the same rows.
  const host = mappingHost(view, resource)
  const messages = [
    ...(field?.kind === 'failure' ? [fieldText(field.error, parameterName, resource)] : []),
    ...keyMappings.flatMap(({ targetMountPath, targetKeyPropertyId }) => {
      // Both ends must be known here: the type whose rows are filled, and the type that the key
      // maps to. Otherwise a refusal could rest on nothing more than a type that this view lacks.
      if (host === undefined || targetMountPath.kind !== 'local' || !view.types.has(targetMountPath.typeId)) return []
      const targetType = { packageId: view.packageId, domainTypeId: targetMountPath.typeId }
      const target = resolveZuqRefMappingTarget({ targetType, targetKeyPropertyId }, host.host)
      // A target can be resolved and still be refused, when its hint says that it is authored on
      // master rows. That refusal is made here in the same shape as the others, so that targetText
      // can word them all.
      const refusal: ZuqKeyTargetRefusal | undefined =
        target.kind === 'failure'
          ? target.error
          : BindingHint.isAuthoredOnMasterRows(target.value.bindingHint)
            ? { code: 'masterAuthored', propertyName: target.value.name }
            : undefined
      return refusal === undefined ? [] : [targetText(refusal, JSON.stringify(host.type.name))]
    }),
  ]
  // Faults of the field and of its mappings are all told under the parameter, as a mapping has no
  // path of its own.
  return messages.map((message) => ({ parameterName, message }))
}

function fieldText(failure: ZuqRefCatalogFieldFailure, parameterName: string, resource: UserDataResource): string {
  const quoted = JSON.stringify(parameterName)
  switch (failure.kind) {
    case 'noField':
      return `${quoted} is not a top-level field of ${modelText(resource)}`
    case 'notZuq':
      return `${quoted} is not a ZUQ field (type ${JSON.stringify(failure.fieldType)})`
    case 'formatMismatch': {
      const { catalogFormat } = failure
      // A missing catalog format is told without quotes, so that it cannot be taken for a format
      // with that text.
      const expected = catalogFormat === undefined ? '(none)' : JSON.stringify(catalogFormat)
      return `zuqFormat does not match the catalog field's format ${expected}`
    }
    default:
      return assertNever(failure)
  }
}

/**
 * The host comes in already quoted, so only names and ids from the refusal are quoted here.
 * Quoting the host again would show escaped quotes in the message.
 */
function targetText(refusal: ZuqKeyTargetRefusal, host: string): string {
  switch (refusal.code) {
    case 'targetUnresolvable':
      return 'the host or mapped type has no resolvable owner'
    case 'ownIdentity':
      return `the key maps onto the id of ${host} itself, which a load never rewrites`
    case 'ownPropertyMissing':
      return `${JSON.stringify(refusal.propertyId)} is not a property of ${host}`
    case 'compositeKeyMember': {
      const name = JSON.stringify(refusal.propertyName)
      return `${name} is a composite-key member of ${host}, which a load never rewrites`
    }
    case 'notStringAssignable': {
      const name = JSON.stringify(refusal.propertyName)
      return `${name} is neither a string nor a reference, so a ZUQ key cannot fill it`
    }
    case 'foreignNonIdKey':
      return "only a key mapped onto the target type's id can fill a reference to it"
    case 'noRefToTarget':
      return `${host} has no reference to the mapped type`
    case 'ambiguousRefToTarget': {
      const { propertyNames } = refusal
      // For the properties A and B this reads "2 references to the mapped type (A, B)".
      const references = `${propertyNames.length} references to the mapped type (${propertyNames.join(', ')})`
      return `${host} has ${references}; the key names none of them in particular`
    }
    case 'masterAuthored': {
      const name = JSON.stringify(refusal.propertyName)
      return `${name} is authored on master data, which a user-data load must not overwrite`
    }
    default:
      return assertNever(refusal)
  }
}

/** The rows that the resource fills, when this package declares their type. */
function mappingHost(
  { packageId, types, userData, masterData }: BuiltPackageView,
  resource: UserDataResource,
): { readonly type: DomainType; readonly host: ZuqRefMappingHost } | undefined {
  // The mount need not be on the resource itself: it can also come from an ancestor, or from
  // linked master data and the ancestors of that.
  const lineage = selfAndAncestors(userData, resource)
  // A link on an ancestor counts too, and the first one along the lineage is taken. If the linked
  // resource is not in the view, only the mounts of the lineage remain.
  const linkedId = lineage.find(({ linkedMasterResourceId }) => linkedMasterResourceId)?.linkedMasterResourceId
  const linked = linkedId && masterData.get(linkedId)
  // User data is searched first, so a mount there wins over one on the linked master data. The
  // first mount found decides: if it is not local, the search does not go on and there is no host.
  const mountPath = [...lineage, ...(linked ? selfAndAncestors(masterData, linked) : [])].find(
    ({ ownMountPath }) => ownMountPath !== undefined,
  )?.ownMountPath
  const type = mountPath?.kind === 'local' ? types.get(mountPath.typeId) : undefined
  // An overlay is no host either, since it declares only part of its properties, and an inherited
  // one would be told as missing.
  if (type?.kind !== 'local') return undefined
  const ordered: readonly DomainTypeProperty[] = type.declared.toArray()
  // Pairs the id of each property that refers to a type of this package with the key of that type.
  // Inline types do not count as references, and references to types outside the view are left
  // out.
  const targets = ordered.flatMap(({ id, type: propertyType }): readonly (readonly [typeof id, PackageTypeKey])[] => {
    const targetId = PropertyType.referencedTypeId(propertyType, { includeInline: false })
    return targetId !== undefined && types.has(targetId) ? [[id, { packageId, domainTypeId: targetId }]] : []
  })
  // The properties are given twice, in their order and by id for lookups. The composite key is
  // left out altogether when the type has none, rather than set to undefined.
  const host: ZuqRefMappingHost = {
    type: { kind: 'ordinary', type: { packageId, domainTypeId: type.id } },
    properties: { ordered, byId: new Map(ordered.map((property) => [property.id, property])) },
    ...(type.compositeKey !== undefined && { compositeKey: type.compositeKey }),
    referenceTargets: new Map(targets),
  }
  return { type, host }
}

/** Fixed values that the loaders of the model would refuse or ignore. Each is judged by itself. */
function fixedValueFaults({ catalog }: BuiltPackageView, resource: UserDataResource): readonly Fault[] {
  const { location, declaredBindings } = resource
  return declaredBindings.filterByKind('static').flatMap((binding) => {
    const { parameterName } = binding
    // The binding is prepared in a collection of its own, so a failure silences this one alone and
    // the others are still judged.
    const prepared = prepareUserDataModelBindings({
      catalog,
      location,
      declaredBindings: ValueBindingCollection.of([binding]),
    })
    if (prepared.kind === 'failure') return []
    const { errors, warnings } = prepared.value.loaderLiterals
    // Of the literal errors, only those about an invalid literal are worded here; other codes add
    // no message.
    const messages = errors.flatMap((error) =>
      error.code === 'loaderConstructorLiteralInvalid' ? [loaderText(error.problem, parameterName)] : [],
    )
    // However many warnings there are for a binding, it gets this message once.
    const isIgnored = warnings.some(({ kind }) => kind === 'loaderConstructorLiteralIgnored')
    const ignored = `no loader of ${modelText(resource)} takes a fixed value for ${JSON.stringify(parameterName)}: remove it`
    return [...messages, ...(isIgnored ? [ignored] : [])].map((message) => ({ parameterName, message }))
  })
}

function loaderText(problem: LoaderCtorLiteralProblem, parameterName: string): string {
  const quoted = JSON.stringify(parameterName)
  switch (problem.kind) {
    case 'partialDefault':
      return `only some loaders take a fixed value for ${quoted}: remove it`
    case 'typeMismatch':
      return `the value for ${quoted} must be of the type ${problem.expectedType}, not ${problem.actualType}`
    default:
      return assertNever(problem)
  }
}

/** Properties into which models or actions are read, and which list no records of a type. */
const decoderFaults = ({ types }: BuiltPackageView, { declaredBindings }: UserDataResource): readonly Fault[] =>
  [...declaredBindings.filterByKind('modelArrayDecode'), ...declaredBindings.filterByKind('transformDecode')].flatMap(
    ({ parameterName, targetMountPath, targetPropertyId }) => {
      const type = targetMountPath.kind === 'local' ? types.get(targetMountPath.typeId) : undefined
      // An overlay inherits properties that only the project knows.
      if (type?.kind !== 'local') return []
      // The lookup can give undefined, which is handed on as it is. Whatever the cause of a
      // failure, the message is the same and names the property by its id.
      const target = resolveDecodeTargetInlineProperty(type.declared.get(targetPropertyId))
      if (target.kind === 'success') return []
      const message = `targetPropertyId ${JSON.stringify(targetPropertyId)} is not a list<inline> property`
      return [{ parameterName, message }]
    },
  )
