/*
 * Turns the choices for a new resource, its place, model, rows and key states, into the value from
 * which createMasterDataResource creates it. The keys are settled first; only then are the first
 * bindings made from the schema of the model and put together with the parent. Nothing is stored
 * here, so a form can be built again whenever a choice changes.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { MasterDataResourceLinks } from '#core/model/resources/master-data/resource-links.ts'
import { evaluateKeyBindings } from '#core/rows/binding-analysis/choices/key-bindings.ts'
import { modelRowSchema } from '#core/transforms/binding-checks/schema/model-binding-validation.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import type { CreateLocation } from './create-location.ts'
import type { NewMasterDataResource } from './create-resource.ts'
import { type KeyStates, ownKeysOf } from './key-proposals.ts'
import { startBindings } from './start-bindings.ts'

type NewResourceForm = {
  readonly catalog: Catalog
  readonly place: CreateLocation
  /**
   * Whether this model fits the place is not checked here.
   */
  readonly location: KvxResourceLocation
  /** The rows that it reads; without them those of the resource above, or none. */
  readonly mountPath?: MountPath | undefined
  /** Those of the resource above, which it reads without rows of its own. */
  readonly mountPathAbove?: MountPath | undefined
  readonly keys: KeyStates
}

/** The resource with its keys and first values. Nothing while a key is undecided. */
export function buildNewResource({
  catalog,
  place,
  location,
  mountPath,
  mountPathAbove,
  keys: state,
}: NewResourceForm): NewMasterDataResource | undefined {
  // Each call makes another id, so building twice from one form gives two different resources.
  const id = MasterDataResourceId.generate()
  // Property keys are evaluated against the rows that the resource will really read: its own
  // before those from above. Skipping is not allowed, unlike for player data, whose proposals may
  // skip a key.
  const keys = evaluateKeyBindings({
    keys: ownKeysOf(catalog, location),
    state,
    mountPath: mountPath ?? mountPathAbove,
    allowSkip: false,
  })
  if (keys.kind !== 'ready') return undefined
  // A schema that can't be read does not stop the creation; the resource then starts without the
  // model's fields.
  const schema = Result.valueOrUndefined(modelRowSchema(catalog, location))
  const resource = {
    id,
    location,
    parent: parentAt(place),
    ...(mountPath && { ownMountPath: mountPath }),
    declaredBindings: ValueBindingCollection.of(startBindings(schema?.properties ?? [], keys.bindings)),
    resourceLinks: MasterDataResourceLinks.EMPTY,
    actionPropertyBindings: [],
  }
  // Rows of its own replace those from above, so at most one of the two goes along.
  const rowsAbove = mountPath === undefined ? mountPathAbove : undefined
  if (place.kind !== 'intermediateArrayChild') return { resource, rowsAbove }
  const { parentResourceId: parentId, propertyName, service, modelName } = place.intermediate
  const between = { parentId, propertyName, location: { service, modelName }, childProperty: place.arrayProperty }
  // The list belongs to a resource that is still to be made between the parent and the new one.
  // Its id is seeded with the new id, so both are fixed before the creation runs.
  return {
    resource,
    rowsAbove,
    intermediate: { ...between, newId: MasterDataResourceId.fromSeed(`intermediate:${id}`) },
  }
}

/** Where an element stands in its list is decided when it is added. */
function parentAt(place: CreateLocation): ParentRef {
  switch (place.kind) {
    case 'root':
      return ParentRef.root()
    case 'directChild':
      return ParentRef.direct(place.parentResourceId)
    case 'arrayChild':
      return ParentRef.arrayElement(place.parentResourceId, place.arrayProperty, 0)
    case 'intermediateArrayChild':
      // This names the existing resource above the gap, although the list is a field of the one in
      // between.
      return ParentRef.arrayElement(place.intermediate.parentResourceId, place.arrayProperty, 0)
  }
}
