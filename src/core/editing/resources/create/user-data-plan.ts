/*
 * Takes player data from the choice of a model to the edit that adds it to a package. The models
 * are offered in order of usefulness, each with the master data it fits; the chosen pair is
 * planned, which tells the keys that are still open; a ready plan and the key states then make the
 * resource. Only the last step yields an edit, as a command that returns it together with the
 * resource. A blocked plan cannot be built from, which the form's type enforces.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import { keysInRecord } from '#core/editing/resources/user-data/record-keys.ts'
import { UserDataProjectionBindings } from '#core/model/bindings/user-data/user-data-projection.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { classifyUserDataMasterLink, resolveFixedKeysFromMount } from '#core/model/bound-resources/master-links.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { ancestorsOf, ParentRef } from '#core/model/references/parent-ref.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { evaluateKeyBindings } from '#core/rows/binding-analysis/choices/key-bindings.ts'
import type { MappableError } from '#core/values/errors/application-error-mapping.ts'
import type { MasterDataResourceId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import type { KeyStates } from './key-proposals.ts'
import type { OfferedModel } from './offered-models.ts'

type PackageModels = { readonly pkg: Package; readonly catalog: Catalog }

/** Player data of a model, with the master data that it can belong to, first that which has none yet. */
type OfferedUserData = OfferedModel & {
  readonly masters: readonly MasterDataResource[]
}

/**
 * The player data of a service: first what belongs to master data that rows fill and that has none yet, last what lacks
 * its master data.
 */
export function offeredUserData(
  { pkg, catalog }: PackageModels,
  rootResourceId: MasterDataResourceId | undefined,
): readonly OfferedUserData[] {
  // Undefined both when no root was asked for and when the package no longer holds it, so the next
  // check looks at the id as well.
  const root = rootResourceId && pkg.masterDataResources.get(rootResourceId)
  // Others have deleted it.
  if (rootResourceId !== undefined && root === undefined) return []
  const services = Array.from(catalog).filter(({ serviceName }) => !root || serviceName === root.location.service)
  const present = pkg.userDataResources.toArray()
  // Lower ranks come first: 0 for a master with an effective mount path and no data of this model,
  // 1 for one without a mount path, 2 for one that has such data already, mounted or not.
  const placeOfMaster = ({ serviceName, name }: ModelCatalog, master: MasterDataResource): number => {
    // Service and model name have to match as well as the link, because data of another model on
    // the same master does not count.
    const hasData = present.some(
      ({ location, linkedMasterResourceId }) =>
        linkedMasterResourceId === master.id && location.service === serviceName && location.modelName === name,
    )
    if (hasData) return 2
    return pkg.masterDataResources.resolveEffectiveMountPath(master) === undefined ? 1 : 0
  }
  const offered = services.flatMap((service) =>
    service.models
      .toArray()
      .filter(({ dataKind }) => dataKind === 'userData')
      .map((model) => {
        const masters = mastersOf(model, pkg, root)
        // Sorting is stable, so masters of equal rank keep the order of the package.
        const inOrder = masters.toSorted((a, b) => placeOfMaster(model, a) - placeOfMaster(model, b))
        return { service, model, masters: inOrder }
      }),
  )
  // The masters are sorted already, so the first one gives the model its best rank: masters ranked
  // 2 and 0 become 0 and 2, and the model gets 0. Models without a fitting master stay in the list
  // behind the others, at 3 if they can do without one and at 4 if they cannot.
  const placeOf = ({ model, masters: [first] }: OfferedUserData) => {
    if (first !== undefined) return placeOfMaster(model, first)
    return model.masterLink.kind === 'required' ? 4 : 3
  }
  return offered.toSorted((a, b) => placeOf(a) - placeOf(b))
}

/** The master data to which the data can belong; with a root only what stands below it. */
export const mastersOf = (
  model: ModelCatalog,
  pkg: Package,
  root?: MasterDataResource,
): readonly MasterDataResource[] => {
  if (model.masterLink.kind === 'none') return []
  return pkg.masterDataResources.toArray().filter((resource) => {
    // The comparison is by object identity, so the root has to be the object that the package
    // holds, not a copy of it.
    const isBelow = !root || ancestorsOf(pkg.masterDataResources, resource).ancestors.includes(root)
    // The classification returns undefined when nothing speaks against the link, so only those
    // masters are kept.
    return isBelow && classifyUserDataMasterLink(pkg.structure, model, resource.id) === undefined
  })
}

type UserDataPlan =
  | {
      readonly kind: 'ready'
      /** Those that the master data does not fill. */
      readonly keys: readonly ModelKey[]
      readonly linkedMasterResourceId?: MasterDataResourceId
    }
  | { readonly kind: 'blocked'; readonly reason: 'masterDataMissing' | 'masterDataUnfit' }

/** What a person still has to decide for the player data of a model. */
export function planUserDataResourceCreation({
  model,
  linkedMasterResourceId,
  pkg,
  catalog,
}: PackageModels & {
  readonly model: ModelCatalog
  readonly linkedMasterResourceId?: MasterDataResourceId | undefined
}): UserDataPlan {
  const keys = keysInRecord(model)
  const { masterLink } = model
  // A model without a master link ignores an id that is passed anyway: its plan is ready with all
  // keys and carries no link.
  if (masterLink.kind === 'none' || linkedMasterResourceId === undefined) {
    return masterLink.kind === 'required' ? { kind: 'blocked', reason: 'masterDataMissing' } : { kind: 'ready', keys }
  }
  const { location } = model
  const fixed = resolveFixedKeysFromMount({ linkedMasterResourceId, pkg: pkg.structure, catalog, location })
  // A missing result blocks the plan just as a failed one does, since neither tells which keys the
  // master data fills.
  if (fixed?.kind !== 'success') return { kind: 'blocked', reason: 'masterDataUnfit' }
  // If the record has the keys a and b and the master data fixes a, only b is left to decide. If
  // it fixes both, the plan is still ready, with no keys.
  return { kind: 'ready', keys: keys.filter(({ fieldName }) => !fixed.value.has(fieldName)), linkedMasterResourceId }
}

type NewUserDataForm = {
  readonly id: UserDataResourceId
  readonly location: KvxResourceLocation
  readonly plan: Extract<UserDataPlan, { readonly kind: 'ready' }>
  /** Only needed without master data, which brings its rows along. */
  readonly mountPath?: MountPath | undefined
  readonly keys: KeyStates
}

/** Nothing while a key is undecided. A key of player data may be left out. */
export function buildNewUserData({
  id,
  location,
  plan,
  mountPath,
  keys: state,
}: NewUserDataForm): UserDataResource | undefined {
  // Only the keys of the plan are evaluated, so those that the master data fills do not end up
  // among the declared bindings.
  const keys = evaluateKeyBindings({ keys: plan.keys, state, mountPath, allowSkip: true })
  if (keys.kind !== 'ready') return undefined
  // The resource starts at the root even with master data, to which it is tied by the linked id
  // and not by its parent. Without a link or a mount path the property is absent instead of
  // undefined.
  return {
    id,
    location,
    parent: ParentRef.root(),
    ...(plan.linkedMasterResourceId && { linkedMasterResourceId: plan.linkedMasterResourceId }),
    ...(mountPath && { ownMountPath: mountPath }),
    declaredBindings: ValueBindingCollection.of(keys.bindings),
    projectionBindings: UserDataProjectionBindings.empty(),
  }
}

/**
 * A failure to open the package or to add the resource becomes the failure of the command, and no
 * edit results.
 */
export const createUserDataResource =
  (resource: UserDataResource): PackageCommand<UserDataResource, MappableError> =>
  ({ pkg }) =>
    Result.flatMap(editablePackageFromPackage(pkg), (editable) =>
      Result.map(EditablePackage.addUserDataResource(editable, resource), (edit) => ({ edit, result: resource })),
    )
