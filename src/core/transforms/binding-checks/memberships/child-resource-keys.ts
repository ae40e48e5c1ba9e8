/*
 * Decides whether a player's list names rows by the key under which the resources below a root
 * send them. Preparation runs once per root: it binds the root, gathers its eligible descendants
 * and notes the catalog key and mount path of each. The function it returns takes one target at a
 * time and compares those identities with the target's mount root and property keys. A failed
 * search for descendants surfaces in the Result, whereas a target that no resource sends is the
 * plain answer 'unreachable'.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { isDynamicCatalogKeyName } from '#core/catalog/catalog-queries.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { type BoundMasterDataResource, bindMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { inspectBindingSourceProperty } from '#core/rows/binding-analysis/sources/source-inspection.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import type { MasterDataResourceId, PropertyId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { eligibleMembershipDescendants } from './membership-sections.ts'

/** The rows that a membership marks, and the property that holds what the player's list names them by. */
export type MembershipTarget = {
  readonly targetMountPath: MountPath
  readonly targetKeyPropertyId: PropertyId
  readonly targetPropertyId: PropertyId
}

/** Whether the list names the rows by the key under which a resource sends them. */
export type ChildKeyAnswer = 'matched' | 'mismatch' | 'unreachable'

/**
 * A binding may use either name for its parameter, so both are kept for the comparison.
 */
type EntryKey = Pick<ModelCatalog['keys'][number], 'fieldName' | 'externalName'>

/** How the backend knows the entries of a resource. */
type ResourceKeyIdentity = {
  readonly resource: MasterDataResource
  /**
   * Absent when the catalog has no model at the location or when all of the model's key names are
   * dynamic. Such a resource takes part in no comparison.
   */
  readonly key?: EntryKey
  readonly mountPath?: MountPath
}

/** For the rows of a resource and of all below it. */
export function prepareChildResourceKeyIdentity(
  rootId: MasterDataResourceId | undefined,
  { bound, catalog }: { readonly bound: ProjectPackage; readonly catalog: Catalog },
): Result<(target: MembershipTarget) => ChildKeyAnswer, NotFoundError> {
  // A missing id and an id that the package does not hold end alike: every target is
  // 'unreachable'.
  const stored = rootId && bound.pkg.masterDataResources.get(rootId)
  if (stored === undefined) return Result.success(() => 'unreachable')
  const root = bindMasterDataResource(bound.pkg.structure, stored)
  return Result.map(eligibleMembershipDescendants(catalog, root), (descendants) => {
    const rootIdentity = keyIdentityOf(root, catalog)
    const identities = descendants.map((descendant) => keyIdentityOf(descendant, catalog))
    return (target) => {
      const childRootKey = bound.mountRootKey(target.targetMountPath)
      if (childRootKey === undefined) return 'unreachable'
      // Only a true answer from the root counts. If it gives false or undefined, the descendants
      // decide, so a root that sends the rows under another key is not a mismatch by itself.
      if (matchesChildResourceKey(rootIdentity, childRootKey, target, bound)) return 'matched'
      // Undefined answers are dropped and false ones kept. Descendants that give undefined, true
      // and false leave [true, false], which is a 'mismatch', since one resource sending the rows
      // under another key is enough; [true] alone is 'matched'.
      const answers = identities.flatMap(
        (identity) => matchesChildResourceKey(identity, childRootKey, target, bound) ?? [],
      )
      if (answers.length === 0) return 'unreachable'
      return answers.includes(false) ? 'mismatch' : 'matched'
    }
  })
}

function keyIdentityOf(bound: BoundMasterDataResource, catalog: Catalog): ResourceKeyIdentity {
  const key = catalog.getModelFor(bound.location)?.keys.find(({ fieldName }) => !isDynamicCatalogKeyName(fieldName))
  const mountPath = bound.effectiveMountPath()
  return { resource: bound.resource, ...(key && { key }), ...(mountPath && { mountPath }) }
}

/** Nothing when the resource sends other rows than those of the target. */
function matchesChildResourceKey(
  { resource, key, mountPath }: ResourceKeyIdentity,
  childRootKey: string,
  { targetMountPath, targetKeyPropertyId, targetPropertyId }: MembershipTarget,
  bound: ProjectPackage,
): boolean | undefined {
  // The order of these tests matters: undefined means that the resource sends other rows and is
  // ignored, false that it sends these rows but not by this key.
  if (key === undefined || mountPath === undefined || bound.mountRootKey(mountPath) !== childRootKey) return undefined
  const written = bound.mountPropertyKey(targetMountPath, targetPropertyId)
  // A target property without a key of its own rules nothing out; only one that resolves
  // differently under the resource's mount does.
  if (written !== undefined && written !== bound.mountPropertyKey(mountPath, targetPropertyId)) return undefined
  const targetKey = bound.mountPropertyKey(targetMountPath, targetKeyPropertyId)
  // The resource has already passed as a sender of these rows, so an unresolvable key property
  // counts against the match instead of being ignored.
  if (targetKey === undefined) return false
  if (targetKey !== bound.mountPropertyKey(mountPath, targetKeyPropertyId)) return undefined
  return hasTargetKeyBinding({ resource, key, childRootKey, targetKey, targetKeyPropertyId, bound })
}

/** Whether the resource sends the property as the key of its rows. */
const hasTargetKeyBinding = ({
  resource,
  key,
  childRootKey,
  targetKey,
  targetKeyPropertyId,
  bound,
}: {
  readonly resource: MasterDataResource
  readonly key: EntryKey
  readonly childRootKey: string
  readonly targetKey: string
  readonly targetKeyPropertyId: PropertyId
  readonly bound: ProjectPackage
}): boolean =>
  resource.declaredBindings.toArray().some((binding) => {
    const names: readonly string[] = [key.fieldName, key.externalName]
    if (binding.kind !== 'domainProperty' || !names.includes(binding.parameterName)) return false
    const { source } = binding
    // A scoped source reads through something else before it reaches the property, so it does not
    // count even when the property id agrees.
    if (source.scopes.length > 0 || BindingSource.getPropertyId(source) !== targetKeyPropertyId) return false
    // Equal property ids are not enough: the source must also resolve, start from the same row
    // source as the target, and yield the same property key from its own mount path.
    const read = inspectBindingSourceProperty({ source, resource, bound })
    return (
      read.kind === 'success' &&
      RowSourceCoordinate.key(read.value.coordinate) === childRootKey &&
      bound.mountPropertyKey(BindingSource.getMountPath(source), targetKeyPropertyId) === targetKey
    )
  })
