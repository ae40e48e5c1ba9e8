/*
 * Judges whether the master linked to a user data resource fits its model, and derives from that
 * judgement the findings, the possible masters and the fixed keys. One classifier holds the rules,
 * and the other functions reach it through a lookup in the package, so a changed rule takes effect
 * in all three. A master inherited from above does not replace a missing link: it only leads the
 * candidates, or brings a finding when it is gone.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { resolveUserDataKeys } from './parent-keys.ts'
import { resolveUserDataBinderMount } from './user-data-mounts.ts'

/** Why the master that a user data resource names, or lacks, does not fit its model. */
export type MasterLinkTargetFinding =
  | { readonly code: 'unexpectedMasterLink'; readonly modelName: KvxModelName }
  | {
      readonly code: 'masterLinkMissing'
      readonly modelName: KvxModelName
      readonly expectedMasterModelName: KvxModelName
    }
  | { readonly code: 'masterResourceNotFound'; readonly linkedMasterResourceId: MasterDataResourceId }
  | {
      readonly code: 'masterServiceMismatch'
      readonly masterServiceName: KvxServiceName
      readonly serviceName: KvxServiceName
    }
  | {
      readonly code: 'masterModelMismatch'
      readonly modelName: KvxModelName
      readonly expectedMasterModelName: KvxModelName
      readonly masterModelName: KvxModelName
    }

/** A finding about a resource of a package; one about a missing master names the resource. */
export type MasterLinkFinding =
  | Exclude<MasterLinkTargetFinding, { readonly code: 'masterResourceNotFound' }>
  | {
      /**
       * The first code is for a link that the resource names itself, the second for one that it
       * takes over while naming none.
       */
      readonly code: 'masterResourceNotFound' | 'inheritedMasterResourceNotFound'
      readonly linkedMasterResourceId: MasterDataResourceId
      readonly resource: ExternalResourceRef
    }

/**
 * Returns the first reason that applies, in the order existence, service, model. A master of
 * another service and another model is thus reported as masterServiceMismatch alone.
 */
export function classifyUserDataMasterLinkTarget(
  { name: modelName, serviceName, masterLink }: ModelCatalog,
  linkedMasterResourceId: MasterDataResourceId | undefined,
  locationOf: (id: MasterDataResourceId) => KvxResourceLocation | undefined,
): MasterLinkTargetFinding | undefined {
  // With no master expected, a link is unexpected even when its target does not exist, so the
  // target is not looked up.
  if (masterLink.kind === 'none') {
    return linkedMasterResourceId === undefined ? undefined : { code: 'unexpectedMasterLink', modelName }
  }
  const expectedMasterModelName = masterLink.modelName
  if (linkedMasterResourceId === undefined) {
    // Optional only excuses a link that is absent. One that is present has to pass the same checks
    // below.
    return masterLink.kind === 'optional'
      ? undefined
      : { code: 'masterLinkMissing', modelName, expectedMasterModelName }
  }
  const master = locationOf(linkedMasterResourceId)
  if (master === undefined) return { code: 'masterResourceNotFound', linkedMasterResourceId }
  if (master.service !== serviceName) {
    return { code: 'masterServiceMismatch', masterServiceName: master.service, serviceName }
  }
  return master.modelName === expectedMasterModelName
    ? undefined
    : { code: 'masterModelMismatch', modelName, expectedMasterModelName, masterModelName: master.modelName }
}

export const classifyUserDataMasterLink = (
  { masterDataResources }: PackageStructure,
  model: ModelCatalog,
  linkedMasterResourceId: MasterDataResourceId | undefined,
): MasterLinkTargetFinding | undefined =>
  classifyUserDataMasterLinkTarget(model, linkedMasterResourceId, (id) => masterDataResources.get(id)?.location)

/** Without a linked master the success holds nothing. */
function resolveUserDataMasterLink(
  pkg: PackageStructure,
  model: ModelCatalog,
  linkedMasterResourceId: MasterDataResourceId | undefined,
): Result<MasterDataResource | undefined, MasterLinkTargetFinding> {
  const finding = classifyUserDataMasterLink(pkg, model, linkedMasterResourceId)
  if (finding !== undefined) return Result.failure(finding)
  // Once there is no finding, a given id is known to exist in the package, so undefined here means
  // that no link was given and none was required.
  return Result.success(linkedMasterResourceId && pkg.masterDataResources.get(linkedMasterResourceId))
}

/** The masters that a resource without one could name, first the one that it inherits. */
export function candidateUserDataMasterLinkIds(
  pkg: PackageStructure,
  resource: UserDataResource,
  catalog: Catalog,
): readonly MasterDataResourceId[] {
  const model = catalog.getModelFor(resource.location)
  if (resource.linkedMasterResourceId !== undefined || model === undefined) return []
  // This id may belong to a master that is gone; the filter at the end then removes it.
  const inheritedId = resolveUserDataBinderMount(pkg, resource).masterResourceId
  const ids = [...pkg.masterDataResources.keys()].sort(compareIdentifierOrdinal)
  // A set keeps the first place of a repeated id: md_Items before md_Goods and md_Items becomes
  // md_Items, md_Goods.
  const candidates = new Set(inheritedId === undefined ? ids : [inheritedId, ...ids])
  // For a model that takes no master each id counts as unexpected, which leaves an empty list.
  return [...candidates].filter((id) => classifyUserDataMasterLink(pkg, model, id) === undefined)
}

/**
 * Shared by all results without findings, so that they are the same array from call to call.
 */
const NO_FINDINGS: readonly MasterLinkFinding[] = []

export function collectMasterLinkFindings(
  pkg: PackageStructure,
  resource: UserDataResource,
  catalog: Catalog,
): readonly MasterLinkFinding[] {
  const model = catalog.getModelFor(resource.location)
  if (model === undefined) return NO_FINDINGS
  const ref = ExternalResourceRef.userData(pkg.id, resource.id)
  const own = classifyUserDataMasterLink(pkg, model, resource.linkedMasterResourceId)
  // The resource names a master itself, so nothing is inherited and no second finding can follow.
  if (own?.code === 'masterResourceNotFound') return [{ ...own, resource: ref }]
  const findings: MasterLinkFinding[] = own === undefined ? [] : [own]
  // A link of the resource's own takes precedence over whatever stands above it.
  const inheritedId =
    resource.linkedMasterResourceId === undefined
      ? resolveUserDataBinderMount(pkg, resource).masterResourceId
      : undefined
  // Independent of the finding above: a model with an optional master gets only this one, a model
  // that requires a master gets both.
  if (inheritedId !== undefined && !pkg.masterDataResources.has(inheritedId)) {
    findings.push({ code: 'inheritedMasterResourceNotFound', linkedMasterResourceId: inheritedId, resource: ref })
  }
  return findings.length === 0 ? NO_FINDINGS : findings
}

type FixedKeysQuery = {
  /**
   * When undefined, the outcome is a failure if the model requires a master, and nothing if it
   * does not.
   */
  readonly linkedMasterResourceId: MasterDataResourceId | undefined
  readonly pkg: PackageStructure
  readonly catalog: Catalog
  /** Of the user data. */
  readonly location: KvxResourceLocation
}

/** The key fields of the user data whose values follow from its master. Nothing without a model or a master. */
export function resolveFixedKeysFromMount({
  linkedMasterResourceId,
  pkg,
  catalog,
  location,
}: FixedKeysQuery): Result<ReadonlyMap<KvxPropertyName, RuntimeValueBinding>, MasterLinkTargetFinding> | undefined {
  const model = catalog.getModelFor(location)
  if (model === undefined) return undefined
  const master = resolveUserDataMasterLink(pkg, model, linkedMasterResourceId)
  if (master.kind === 'failure') return master
  if (master.value === undefined) return undefined
  // Holds the keys of the master's parents as well as its own, each under its external name and
  // marked with its kind.
  const masterKeys = resolveUserDataKeys({ resource: master.value, pkg, catalog })
  const parentNames = new Set(model.parentKeys.map(({ externalName }) => externalName))
  const ownNames = new Set(model.keys.map(({ externalName }) => externalName))
  const ownFields = new Set(model.keys.map(({ fieldName }) => fieldName))
  // The master is searched by external name, but the result is keyed by field name. Two entries
  // with the same field would overwrite each other, which the check on ownFields prevents between
  // a parent key and an own key.
  return Result.success(
    new Map(
      model.keyChain.effectiveEntries.flatMap(({ key: { externalName, fieldName }, source }) => {
        const masterKey = masterKeys.get(externalName)
        // The name of a namespace says nothing about a name that the record has itself.
        const isOfOtherField = source === 'parentKey' && ownFields.has(fieldName)
        if (masterKey === undefined || isOfOtherField) return []
        // One name for a key of the parent and a key of the entry itself: the master's may be the other one.
        const isBoth = parentNames.has(externalName) && ownNames.has(externalName)
        // A name that is both kinds is taken only from a master key of the same kind. A name of
        // one kind is taken whatever the master's kind, so an own key of the master can fill a
        // parent key here.
        return isBoth && masterKey.keyKind !== source ? [] : [[fieldName, masterKey.binding]]
      }),
    ),
  )
}
