/*
 * Checks the mounts of a resource and gives an error for each mistake. Each mount is looked at in
 * three ways: its own structure, its field and key names against the model of the resource, and
 * its source keys against the model of the resource it points to. These looks do not wait for each
 * other, so one mount can give several errors. Names used by more than one mount are told after
 * all of that. Names that are not present yet are skipped along the way instead of being refused.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { OwnedStructureOccurrence } from '#core/model/resources/master-data/resource-structure.ts'
import {
  presentZuqMountName,
  type ZuqKeyMapping,
  type ZuqMountError,
  ZuqMountLink,
} from '#core/model/resources/master-data/zuq-mount-link.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { ResourceStructuralError } from '#core/model/resources/resource-error.ts'
import { collectZuqFieldMountHostParameterIssues } from '#core/rows/binding-analysis/zuq-keys/zuq-field-mounts.ts'
import type { ZuqMountFault } from '#core/transforms/binding-checks/analysis/resource-analysis.ts'
import { repeatedItems } from '#core/values/collections/occurrence-matching.ts'
import { type TypedValidationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { type ResourceSaveError, saveError } from './save-error.ts'

/** What is wrong with a field that takes its name from another resource. */
export type MountFault =
  | OwnedStructureOccurrence
  | { readonly kind: 'zuqMountInvalid'; readonly fault: ZuqMountFault }
  /** The resource that it names cannot give what is asked of it. */
  | { readonly kind: 'mountRefused'; readonly parameterName: string; readonly refusal: TypedValidationError }

/**
 * The parts of a resource that the checks read, so that a caller need not have a whole one.
 */
type MountingResource = Pick<MasterDataResource, 'id' | 'location' | 'resourceLinks'>

type MountQuestion = { readonly resource: MountingResource; readonly bound: ProjectPackage; readonly catalog: Catalog }

/** All mistakes of all mounts. What is not chosen yet, and a resource that somebody has deleted, is none. */
export const mountSaveErrors = (question: MountQuestion): readonly ResourceSaveError<MountFault>[] => {
  const { zuqMounts } = question.resource.resourceLinks
  // Names are compared as they are written, across all mounts. Two mounts without a name yet
  // repeat each other too, which is why the result is filtered by `presentZuqMountName` before
  // anything is told.
  const repeated = repeatedItems(zuqMounts, ({ parameterName }) => parameterName)
  return [
    ...zuqMounts.flatMap((mount) => [
      ...ZuqMountLink.collectStructuralErrors(mount).flatMap(structuralError),
      ...fieldErrors(mount, question),
      ...targetErrors(mount, question),
    ]),
    ...repeated.flatMap(({ item: { parameterName } }) =>
      presentZuqMountName(parameterName) === undefined
        ? []
        : structuralError({ code: 'duplicateZuqMountParameterName', parameterName }),
    ),
  ]
}

/**
 * Errors found in one mount and repeated names both pass through here, so that `blocksSave`
 * decides on both.
 */
const structuralError = (error: ZuqMountError): readonly ResourceSaveError<MountFault>[] =>
  ResourceStructuralError.blocksSave(error)
    ? [saveError({ kind: 'resourceStructure', owner: 'resource', error }, error)]
    : []

function fieldErrors(mount: ZuqMountLink, question: MountQuestion): readonly ResourceSaveError<MountFault>[] {
  const { parameterName, keyMappings } = mount
  const model = question.catalog.getModelFor(question.resource.location)
  // A mapping whose key name is not present is unfinished and is left out of both checks that
  // follow.
  const named = keyMappings.filter(({ zuqKeyName }) => presentZuqMountName(zuqKeyName) !== undefined)
  // A key name is wrong if no path under `field` can be made of it. That takes no model, so it is
  // found even if the catalog does not know the resource's own.
  const misnamed = named
    .filter(({ zuqKeyName }) => ZuqKeyPath.fromParts('field', zuqKeyName) === undefined)
    .map(({ zuqKeyName }) => refused('invalidZuqKeyName', { zuqKeyName }, mount, question))
  // The other checks compare the field with the model and need both. What was found up to here is
  // still told.
  if (model === undefined || presentZuqMountName(parameterName) === undefined) return misnamed
  const issues = collectZuqFieldMountHostParameterIssues({ parameterName, keyMappings: named }, model)
  return [
    ...misnamed,
    ...issues.map((issue) => {
      // The same object is the fault and the detail of the save error, so the name of the field is
      // in both.
      const fault = { ...issue, parameterName }
      return saveError<MountFault>({ kind: 'zuqMountInvalid', fault }, fault)
    }),
  ]
}

function targetErrors(mount: ZuqMountLink, question: MountQuestion): readonly ResourceSaveError<MountFault>[] {
  const { mountedResourceId, keyMappings } = mount
  const target = mountedResourceId && question.bound.resolveMasterDataResourceId(mountedResourceId)
  // No target chosen, an id that leads nowhere and a target of another kind all end here without
  // an error.
  if (target?.kind !== 'masterData') return []
  const { resource, pkg } = target
  // The package is the one in which the target was found, which need not be that of the mount.
  const place = { mountedLocation: resource.location, mountedOwnerPackageId: pkg.id }
  const model = question.catalog.getModelFor(resource.location)
  // Without the model no source key can be checked, so there is one error for the mount and none
  // for its mappings.
  if (model === undefined) return [refused('mountedModelNotInCatalog', place, mount, question)]
  // Names have to match exactly. With the keys a and b, and mappings from a, from c and from a
  // name not yet present, only c is refused.
  const keyNames = new Set<string>(model.keyChain.orderedExternalNames)
  return keyMappings
    .filter(({ sourceKeyName }) => presentZuqMountName(sourceKeyName) !== undefined && !keyNames.has(sourceKeyName))
    .map(({ sourceKeyName }) => refused('unknownSourceKeyName', { sourceKeyName, ...place }, mount, question))
}

/**
 * Each code fills in only what it is about: a key name, the place of the target, or a source key
 * with that place.
 */
type RefusedPart = Partial<ZuqKeyMapping> & {
  readonly mountedLocation?: KvxResourceLocation
  readonly mountedOwnerPackageId?: string
}

function refused(
  code: 'invalidZuqKeyName' | 'mountedModelNotInCatalog' | 'unknownSourceKeyName',
  part: RefusedPart,
  { parameterName, mountedResourceId }: ZuqMountLink,
  { resource, bound }: MountQuestion,
): ResourceSaveError<MountFault> {
  // Tells where the mount stands, while `part` tells what is wrong with it.
  const site = {
    ownerPackageId: bound.pkg.id,
    ownerResourceId: resource.id,
    hostLocation: resource.location,
    parameterName,
    mountedResourceId,
  }
  const refusal = typedValidationError({
    field: 'zuqFieldMount',
    code: `zuqFieldMount.${code}`,
    cause: { kind: 'zuqFieldMount', site, ...part },
  })
  // The detail leaves out the mounting resource, which is the same for all errors of one question.
  return saveError(
    { kind: 'mountRefused', parameterName, refusal },
    { code, parameterName, mountedResourceId, ...part },
  )
}
