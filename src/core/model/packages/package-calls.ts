/*
 * Hands the transform calls of a package to a callback and builds the package anew from what comes
 * back. The calls come from four collections: master data, user data, action transforms and domain
 * types. Along with a call goes a place that tells where it sits, so one callback can treat the
 * kinds of places differently. Change is detected by reference: a callback that wants to leave a
 * call alone has to return the object it was given, not an equal copy.
 */
import type { CallInProgram } from '#core/model/bindings/action-program.ts'
import type { StaticSource, TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import { TransformCall } from '#core/model/bindings/transform-invocation.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type {
  ActionTransformId,
  DomainTypeId,
  MasterDataResourceId,
  PropertyId,
  UserDataResourceId,
} from '#core/values/names/identifiers.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import type { Package } from './package.ts'

/**
 * Of these sources only the kind is exposed, so a callback can tell them from a static source but
 * can read nothing further without narrowing the call itself.
 */
type OtherSource = {
  readonly kind: 'domainProperty' | 'parameter' | 'actionLiteral' | 'placeholder' | 'actionTransformRef'
}

/** A call of an action transform, whoever makes it. */
export type PackageCall = {
  readonly target: TransformTarget
  readonly arguments: readonly {
    readonly parameterName: TransformParameterName
    readonly source: StaticSource | OtherSource
  }[]
}

/** Where a package calls transforms. */
export type CallPlace =
  | ({
      /**
       * The fields of CallInProgram are filled by MasterDataResource.mapCalls, whose place is
       * spread in after the kind and the resource id.
       */
      readonly kind: 'masterDataCall'
      readonly resourceId: MasterDataResourceId
      /** Absent where the model itself is the action. */
      readonly propertyName: KvxPropertyName | undefined
    } & CallInProgram)
  /** Actions of a player that are recognised by their transform. */
  | {
      readonly kind: 'decodedCall'
      readonly resourceId: UserDataResourceId
      readonly parameterName: KvxPropertyName
    }
  /** A transform that hands on to another one. */
  | { readonly kind: 'delegation'; readonly transformId: ActionTransformId; readonly outputIndex: number }
  /** What an extension lays over an action property. */
  | { readonly kind: 'laidCall'; readonly typeId: DomainTypeId; readonly propertyId: PropertyId }

/**
 * Generic so that a caller gets back the type of call it passed in: a decode entry stays a decode
 * entry, with the fields that PackageCall doesn't know.
 */
type CallMapper = <Calling extends PackageCall>(call: Calling, place: CallPlace) => Calling

/** The package with other calls in the place of its own; the same one when none of them changes. */
export const mapPackageCalls = (pkg: Package, map: CallMapper): Package =>
  pkg.withFields({
    masterDataResources: pkg.masterDataResources.mapRevisions((resource) =>
      MasterDataResource.mapCalls(resource, (call, place) =>
        map(call, { kind: 'masterDataCall', resourceId: resource.id, ...place }),
      ),
    ),
    userDataResources: pkg.userDataResources.mapRevisions((resource) => withDecodedCalls(resource, map)),
    actionTransforms: pkg.actionTransforms.mapRevisions((transform) => {
      // The index counts all outputs, not just the delegations: in a list whose second output is
      // the only delegation, its place has outputIndex 1.
      const outputs = mapIfChanged(transform.outputs, (output, outputIndex) =>
        output.kind === 'delegation'
          ? withMembers(output, {
              invocation: map(output.invocation, { kind: 'delegation', transformId: transform.id, outputIndex }),
            })
          : output,
      )
      return withMembers(transform, { outputs })
    }),
    domainTypes: pkg.domainTypes.mapRevisions((type) => withLaidCalls(type, map)),
  })

function withDecodedCalls(resource: UserDataResource, map: CallMapper): UserDataResource {
  const bindings = resource.declaredBindings.toArray()
  const mapped = mapIfChanged(bindings, (binding) => {
    // Other bindings have no entries to map. Returning the same object lets mapIfChanged count
    // them as unchanged.
    if (binding.kind !== 'transformDecode') return binding
    const { parameterName } = binding
    const entries = mapIfChanged(binding.entries, (entry) =>
      map(entry, { kind: 'decodedCall', resourceId: resource.id, parameterName }),
    )
    return withMembers(binding, { entries })
  })
  // The collection is built again only if some binding changed. Otherwise the resource itself is
  // returned, which keeps its identity.
  return mapped === bindings ? resource : { ...resource, declaredBindings: ValueBindingCollection.of(mapped) }
}

function withLaidCalls(type: DomainType, map: CallMapper): DomainType {
  // Local types lay no calls over properties of another type, so there is nothing to map.
  if (type.kind === 'local') return type
  let { actionPropertyTransforms } = type
  // The array is taken once, before the first replacement, so reassigning the collection inside
  // the loop neither disturbs the walk nor visits a replaced entry twice.
  for (const transform of actionPropertyTransforms.toArray()) {
    const { targetPropertyId } = transform
    const invocation = TransformCall.mapCalls(transform.invocation, (call) =>
      map(call, { kind: 'laidCall', typeId: type.id, propertyId: targetPropertyId }),
    )
    // Without this skip an unchanged call would still be upserted, and the collection might no
    // longer be the object that the type holds.
    if (invocation === transform.invocation) continue
    actionPropertyTransforms = actionPropertyTransforms.withUpserted({ ...transform, invocation }, targetPropertyId)
  }
  return withMembers(type, { actionPropertyTransforms })
}
