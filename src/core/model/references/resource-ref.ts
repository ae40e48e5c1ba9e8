import type { ActionKey } from '#core/catalog/actions/action-key.ts'
import type { IdentifierFormatError } from '#core/values/errors/core-error.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { MasterDataResourceId, PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import {
  ABSOLUTE_KEY_TAG,
  LOCAL_KEY_TAG,
  RESOURCE_KEY_SEPARATOR,
  RESOURCE_KINDS,
  type ResourceKind,
  splitKey,
} from '#core/values/names/resource-key.ts'
import { Result } from '#core/values/result.ts'

type ResourceIdOfKind = { readonly masterData: MasterDataResourceId; readonly userData: UserDataResourceId }

/** A resource inside a package that the context names. */
export type ResourceRefTarget<Kind extends ResourceKind = ResourceKind> = {
  [K in Kind]: { readonly resourceKind: K; readonly resourceId: ResourceIdOfKind[K] }
}[Kind]

export const ResourceRefTarget = {
  /** The id must have the form of its kind. */
  create: (resourceKind: ResourceKind, resourceId: unknown): Result<ResourceRefTarget, IdentifierFormatError> =>
    resourceKind === 'masterData'
      ? Result.map(MasterDataResourceId.create(resourceId), (id) => ({ resourceKind, resourceId: id }))
      : Result.map(UserDataResourceId.create(resourceId), (id) => ({ resourceKind, resourceId: id })),
}

/** A resource of a named package. */
export type ExternalResourceRef = { readonly sourcePackageId: PackageId } & ResourceRefTarget

type LocalResourceRef<Kind extends ResourceKind = ResourceKind> = {
  readonly kind: 'local'
} & ResourceRefTarget<Kind>

/** A resource of the package that holds the reference, or of another one. */
export type ResourceRef = LocalResourceRef | ({ readonly kind: 'external' } & ExternalResourceRef)

const TARGET_FIELDS = ['resourceKind', 'resourceId']
const EXTERNAL_FIELDS = ['sourcePackageId', ...TARGET_FIELDS]

export const ExternalResourceRef = {
  masterData: (sourcePackageId: PackageId, resourceId: MasterDataResourceId): ExternalResourceRef => ({
    sourcePackageId,
    resourceKind: 'masterData',
    resourceId,
  }),

  userData: (sourcePackageId: PackageId, resourceId: UserDataResourceId): ExternalResourceRef => ({
    sourcePackageId,
    resourceKind: 'userData',
    resourceId,
  }),

  fromTarget: (sourcePackageId: PackageId, target: ResourceRefTarget): ExternalResourceRef =>
    target.resourceKind === 'masterData'
      ? ExternalResourceRef.masterData(sourcePackageId, target.resourceId)
      : ExternalResourceRef.userData(sourcePackageId, target.resourceId),

  /** The key text of the same reference as a `ResourceRef`. */
  keyOf: ({ sourcePackageId, resourceKind, resourceId }: ExternalResourceRef): string =>
    [ABSOLUTE_KEY_TAG, sourcePackageId, resourceKind, resourceId].join(RESOURCE_KEY_SEPARATOR),

  masterDataKey: (sourcePackageId: PackageId, resourceId: MasterDataResourceId): string =>
    ExternalResourceRef.keyOf(ExternalResourceRef.masterData(sourcePackageId, resourceId)),

  /** Names one backend action on the resource. */
  actionKey: (ref: ExternalResourceRef, actionKey: ActionKey): string =>
    `${ExternalResourceRef.keyOf(ref)}/${actionKey}`,

  renamePackageId: <Ref extends ExternalResourceRef>(ref: Ref, oldId: PackageId, newId: PackageId): Ref =>
    ref.sourcePackageId === oldId ? { ...ref, sourcePackageId: newId } : ref,

  restore(json: unknown): Result<ExternalResourceRef, RestoreError> {
    const refusal = RestoreError.unlessClosedObject(json, 'external resource reference', EXTERNAL_FIELDS)
    return refusal ?? restoreExternal(json)
  },
}

export const ResourceRef = {
  local: <Kind extends ResourceKind>(
    resourceKind: Kind,
    resourceId: ResourceIdOfKind[Kind],
  ): LocalResourceRef<Kind> => ({
    kind: 'local',
    resourceKind,
    resourceId,
  }),

  equals: (a: ResourceRef, b: ResourceRef): boolean => a === b || ResourceRef.toKey(a) === ResourceRef.toKey(b),

  /** Two references share a key exactly when they are equal. */
  toKey: (ref: ResourceRef): string =>
    ref.kind === 'external'
      ? ExternalResourceRef.keyOf(ref)
      : [LOCAL_KEY_TAG, ref.resourceKind, ref.resourceId].join(RESOURCE_KEY_SEPARATOR),

  /** Nothing for a text that is no key. */
  fromKey(key: string): ResourceRef | undefined {
    const parts = splitKey(key)
    return parts && Result.valueOrUndefined(ResourceRef.restore(parts))
  },

  renamePackageId: (ref: ResourceRef, oldId: PackageId, newId: PackageId): ResourceRef =>
    ref.kind === 'external' ? ExternalResourceRef.renamePackageId(ref, oldId, newId) : ref,

  restore(json: unknown): Result<ResourceRef, RestoreError> {
    const fieldsByKind = { local: TARGET_FIELDS, external: EXTERNAL_FIELDS }
    const refusal = RestoreError.unlessTaggedObject(json, 'resource reference', fieldsByKind, 'local or external')
    if (refusal) return refusal
    if (RestoreError.fieldsOf(json).kind === 'local') {
      return Result.map(restoreTarget(json), (target) => ({ kind: 'local', ...target }))
    }
    return Result.map(restoreExternal(json), (ref) => ({ kind: 'external', ...ref }))
  },
}

function restoreExternal(json: unknown): Result<ExternalResourceRef, RestoreError> {
  const packageId = RestoreError.parseAt(['sourcePackageId'], RestoreError.fieldsOf(json).sourcePackageId, PackageId)
  if (packageId.kind === 'failure') return packageId
  return Result.map(restoreTarget(json), (target) => ExternalResourceRef.fromTarget(packageId.value, target))
}

function restoreTarget(json: unknown): Result<ResourceRefTarget, RestoreError> {
  const { resourceKind, resourceId } = RestoreError.fieldsOf(json)
  const kind = RestoreError.oneOfAt(['resourceKind'], resourceKind, RESOURCE_KINDS, 'masterData or userData')
  if (kind.kind === 'failure') return kind
  return RestoreError.parseAt(['resourceId'], resourceId, {
    create: (text) => ResourceRefTarget.create(kind.value, text),
  })
}
