/*
 * Checks the resources that turn rows referring to a parent row into elements of the parent's
 * list, and returns the first reason why one of them cannot work. First each must stand in a list,
 * then no list may have a second filler, and last the mount, the type of the parent and the
 * reference property must fit together. The order decides which fault is told when there are
 * several, and the later checks use the parent and list name found by the first.
 */
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { DomainTypeSite } from '#core/model/project/mounted-site.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { type FkFanoutRowSelection, MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeId, MasterDataResourceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'

/** A resource that gives its parent's list an element for each row that refers to the parent's row. */
type FanoutTemplate = {
  readonly template: MasterDataResource
  readonly elementSource: FkFanoutRowSelection
  readonly parentId: MasterDataResourceId
  readonly arrayProperty: KvxPropertyName
}

/**
 * The refused fan-out, the resource that fills the same list, and the list itself, given by parent
 * and property.
 */
type OtherFiller = {
  readonly resourceRef: string
  readonly otherResourceRef: string
  readonly parentResourceRef: string
  readonly arrayProperty: KvxPropertyName
}

type ReferenceProperty = {
  readonly ownerPackageId: PackageId
  readonly childTypeId: DomainTypeId
  readonly propertyId: PropertyId
}

/** Why the rows of a fan-out cannot be made. */
type FanoutMisfit =
  | { readonly code: 'fkFanout.notArrayElement'; readonly cause: { readonly resourceRef: string } }
  | { readonly code: 'fkFanout.duplicateTemplate' | 'fkFanout.manualSibling'; readonly cause: OtherFiller }
  | {
      readonly code: 'fkFanout.mountPathMismatch'
      readonly cause: {
        readonly resourceRef: string
        readonly reason:
          | { readonly kind: 'notLocal' }
          /** The type on which the resource is mounted instead. */
          | { readonly kind: 'otherType'; readonly typeId: DomainTypeId; readonly typeName?: DomainTypeName }
      }
    }
  | {
      readonly code: 'fkFanout.parentNotLocal'
      readonly cause: {
        readonly parentResourceRef: string
        readonly reason: { readonly kind: 'notLocal' } | { readonly kind: 'typeMissing'; readonly typeId: DomainTypeId }
      }
    }
  | {
      readonly code: 'fkFanout.invalidProperty'
      readonly cause: Omit<ReferenceProperty, 'propertyId'> & {
        readonly reason:
          | { readonly kind: 'missingType' }
          | { readonly kind: 'missingProperty'; readonly propertyId: PropertyId }
      }
    }
  | { readonly code: 'fkFanout.notRef'; readonly cause: ReferenceProperty }
  | {
      readonly code: 'fkFanout.parentMismatch'
      readonly cause: ReferenceProperty & { readonly parentCanonicalType: PackageTypeKey }
    }

type FanoutScope = Pick<PackageReadScope, 'pkg' | 'bound'>

/** The choice of rows that is wrong stands at the resource. */
export type FanoutRefusal = FanoutMisfit & { readonly templateId: MasterDataResourceId }

/** Tells the first of the resources whose elements cannot be made. */
export function validateFanoutTemplates(
  resources: Iterable<MasterDataResource>,
  scope: FanoutScope,
): FanoutRefusal | undefined {
  // Copied because the resources are walked again when the other fillers are sought, and an
  // iterable may allow a single pass.
  const all = [...resources]
  const templates: FanoutTemplate[] = []
  for (const template of all) {
    // Resources with another choice of rows are not checked themselves, but stay in the copied
    // list, where they count as possible siblings.
    const elementSource = MasterDataRowSelection.fanoutOf(template.rowSelection)
    if (elementSource === undefined) continue
    const { parent: place } = template
    if (place.kind !== 'arrayElement') {
      const { id: templateId } = template
      return { code: 'fkFanout.notArrayElement', cause: { resourceRef: refOf(templateId, scope) }, templateId }
    }
    const { parentId, arrayProperty } = place
    templates.push({ template, elementSource, parentId, arrayProperty })
  }
  // Ordinary elements that share a list are no concern here, so without a fan-out there is nothing
  // to compare.
  if (templates.length === 0) return undefined
  const refusal = findOtherFiller(templates, all, scope)
  if (refusal !== undefined) return refusal
  for (const template of templates) {
    const misfit = findMisfit(template, scope)
    if (misfit !== undefined) return { ...misfit, templateId: template.template.id }
  }
  return undefined
}

/** Two fan-outs, or a fan-out and a resource of its own, cannot share a list. */
function findOtherFiller(
  templates: readonly FanoutTemplate[],
  resources: readonly MasterDataResource[],
  scope: FanoutScope,
): FanoutRefusal | undefined {
  const causeOf = (
    { template, parentId, arrayProperty }: FanoutTemplate,
    otherId: MasterDataResourceId,
  ): OtherFiller => ({
    resourceRef: refOf(template.id, scope),
    otherResourceRef: refOf(otherId, scope),
    parentResourceRef: refOf(parentId, scope),
    arrayProperty,
  })
  const firstTemplates = new Map<string, FanoutTemplate>()
  for (const template of templates) {
    // The first fan-out of a list gets itself back; a later one gets the first and is refused.
    // With Ranks at Clans.roles.0 and More at Clans.roles.1, both have the key md_Clans/roles, so
    // More is refused and Ranks is named as the other.
    const first = entryOf(firstTemplates, slotOf(template), () => template)
    if (first !== template) {
      return {
        code: 'fkFanout.duplicateTemplate',
        cause: causeOf(template, first.template.id),
        templateId: template.template.id,
      }
    }
  }
  const ordinary = new Map<string, MasterDataResourceId>()
  for (const { id, parent: place, rowSelection } of resources) {
    // Fan-outs are passed over, since each would otherwise be found as its own sibling below.
    if (place.kind !== 'arrayElement' || MasterDataRowSelection.fanoutOf(rowSelection) !== undefined) continue
    // Keeps the first ordinary element of a list, which is the one that the refusal names.
    entryOf(ordinary, slotOf(place), () => id)
  }
  // The refusal stands at the fan-out, whichever of the two comes first in the package.
  for (const template of templates) {
    const sibling = ordinary.get(slotOf(template))
    if (sibling !== undefined)
      return { code: 'fkFanout.manualSibling', cause: causeOf(template, sibling), templateId: template.template.id }
  }
  return undefined
}

/**
 * The index of the element is left out, because a fan-out claims the list as a whole and not one
 * place in it.
 */
const slotOf = ({ parentId, arrayProperty }: Pick<FanoutTemplate, 'parentId' | 'arrayProperty'>): string =>
  `${parentId}/${arrayProperty}`

function findMisfit(
  { template, elementSource, parentId }: FanoutTemplate,
  scope: FanoutScope,
): FanoutMisfit | undefined {
  // The type of the rows is written twice, in the row selection and in the mount, and both must
  // agree before the property is looked up on it.
  const { childDomainTypeId: childTypeId, fkPropertyId: propertyId } = elementSource
  const resourceRef = refOf(template.id, scope)
  const mount = template.ownMountPath
  if (mount?.kind !== 'local') {
    return { code: 'fkFanout.mountPathMismatch', cause: { resourceRef, reason: { kind: 'notLocal' } } }
  }
  const { typeId } = mount
  if (typeId !== childTypeId) {
    // The name only enriches the refusal. When the type cannot be resolved, typeName is left out
    // and the id alone tells which type it was.
    const typeName = localTypeSite(typeId, scope)?.resolution.resolved.name
    const reason = { kind: 'otherType', typeId, ...(typeName === undefined ? {} : { typeName }) } as const
    return { code: 'fkFanout.mountPathMismatch', cause: { resourceRef, reason } }
  }
  // Comes before the check of the property, as the type found here is the one to which the
  // reference has to lead.
  const parent = resolveParentMount(parentId, scope)
  if (parent.kind === 'failure') return parent.error
  return validateFkPropertyShape({ ownerPackageId: scope.pkg.id, childTypeId, propertyId }, parent.value, scope)
}

/** The type whose rows the parent shows. */
function resolveParentMount(
  parentId: MasterDataResourceId,
  scope: FanoutScope,
): Result<PackageTypeKey, Extract<FanoutMisfit, { readonly code: 'fkFanout.parentNotLocal' }>> {
  const refuse = (
    reason: Extract<FanoutMisfit, { readonly code: 'fkFanout.parentNotLocal' }>['cause']['reason'],
  ): ReturnType<typeof resolveParentMount> =>
    Result.failure({
      code: 'fkFanout.parentNotLocal',
      cause: { parentResourceRef: refOf(parentId, scope), reason },
    })
  // Looked up in the package of the scope alone. A parent that is not there or has no mount of its
  // own is refused in the same way as one whose mount is not local.
  const mount = scope.pkg.masterDataResources.get(parentId)?.ownMountPath
  if (mount?.kind !== 'local') return refuse({ kind: 'notLocal' })
  // The canonical type names package and type together, which is what the target of the reference
  // is compared with later.
  const type = localTypeSite(mount.typeId, scope)?.resolution.canonicalType
  return type === undefined ? refuse({ kind: 'typeMissing', typeId: mount.typeId }) : Result.success(type)
}

function validateFkPropertyShape(
  reference: ReferenceProperty,
  parentCanonicalType: PackageTypeKey,
  scope: FanoutScope,
): FanoutMisfit | undefined {
  // Split so that a missing type can be told without a property; a missing property puts its id
  // into the reason instead.
  const { propertyId, ...owner } = reference
  const child = localTypeSite(owner.childTypeId, scope)
  if (child === undefined) {
    return { code: 'fkFanout.invalidProperty', cause: { ...owner, reason: { kind: 'missingType' } } }
  }
  const property = child.resolution.resolved.effectiveProperties.byId.get(propertyId)
  if (property === undefined) {
    return { code: 'fkFanout.invalidProperty', cause: { ...owner, reason: { kind: 'missingProperty', propertyId } } }
  }
  // The kind is tested before the target. For a parent that shows Clan, the text title gives
  // notRef, the property rank, which refers to Rank, gives parentMismatch, and clan passes.
  if (property.type.kind !== 'ref') return { code: 'fkFanout.notRef', cause: reference }
  return refersTo(parentCanonicalType, child, propertyId, scope)
    ? undefined
    : { code: 'fkFanout.parentMismatch', cause: { ...reference, parentCanonicalType } }
}

/** Nothing for a type without rows. */
function localTypeSite(typeId: DomainTypeId, { bound }: FanoutScope): DomainTypeSite | undefined {
  const site = bound.resolveMountPathToSite({ kind: 'local', typeId })
  // A site of another kind, or one without a canonical type, counts as absent, so that callers
  // have one case to handle.
  return site?.kind === 'domainType' && site.resolution.canonicalType !== undefined ? site : undefined
}

function refersTo(type: PackageTypeKey, site: DomainTypeSite, propertyId: PropertyId, { bound }: FanoutScope): boolean {
  const target = bound.refTargetTypeForProperty(site, propertyId)
  // A reference whose target cannot be found counts as leading elsewhere and is told as a
  // mismatch.
  return target !== undefined && PackageTypeKey.equals(target, type)
}

const refOf = (resourceId: MasterDataResourceId, { pkg }: FanoutScope): string =>
  ExternalResourceRef.masterDataKey(pkg.id, resourceId)
