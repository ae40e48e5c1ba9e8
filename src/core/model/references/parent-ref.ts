import { type ParsedType, RestoreError } from '#core/values/errors/restore-error.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

export type ResourceId = MasterDataResourceId | UserDataResourceId

type DirectParentRef<Id extends ResourceId = MasterDataResourceId> = {
  readonly kind: 'direct'
  readonly parentId: Id
}

/** One element of an array property of the parent's model. The index may be any position: nothing is filled up to it. */
export type ArrayElementParentRef<Id extends ResourceId = MasterDataResourceId> = {
  readonly kind: 'arrayElement'
  readonly parentId: Id
  readonly arrayProperty: KvxPropertyName
  readonly index: number
}

/** The place of a resource in the tree of its package; a parent is a resource of the same kind. */
export type ParentRef<Id extends ResourceId = MasterDataResourceId> =
  { readonly kind: 'root' } | DirectParentRef<Id> | ArrayElementParentRef<Id>

const ROOT = { kind: 'root' } as const
const FIELDS = { root: [], direct: ['parentId'], arrayElement: ['parentId', 'arrayProperty', 'index'] }

const direct = <Id extends ResourceId>(parentId: Id): DirectParentRef<Id> => ({ kind: 'direct', parentId })

const arrayElement = <Id extends ResourceId>(
  parentId: Id,
  arrayProperty: KvxPropertyName,
  index: number,
): ArrayElementParentRef<Id> => ({ kind: 'arrayElement', parentId, arrayProperty, index })

export const ParentRef = {
  root: () => ROOT,
  direct,
  arrayElement,

  parentId: <Id extends ResourceId>(parent: ParentRef<Id>): Id | undefined =>
    parent.kind === 'root' ? undefined : parent.parentId,

  isValidArrayIndex: (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0,

  /** A stored root needs no parent. */
  restore<Id extends ResourceId>(json: unknown, idType: ParsedType<Id>): Result<ParentRef<Id>, RestoreError> {
    if (json === undefined) return Result.success(ROOT)
    const refusal = RestoreError.unlessTaggedObject(json, 'resource parent', FIELDS, 'root, direct or arrayElement')
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    if (fields.kind === 'root') return Result.success(ROOT)
    const parentId = RestoreError.parseAt(['parentId'], fields.parentId, idType)
    if (parentId.kind === 'failure') return parentId
    if (fields.kind === 'direct') return Result.success(direct(parentId.value))
    const arrayProperty = RestoreError.parseAt(['arrayProperty'], fields.arrayProperty, KvxPropertyName)
    if (arrayProperty.kind === 'failure') return arrayProperty
    if (!ParentRef.isValidArrayIndex(fields.index)) {
      return Result.failure(RestoreError.invalidField(['index'], 'non-negative safe integer', fields.index))
    }
    return Result.success(arrayElement(parentId.value, arrayProperty.value, fields.index))
  },
}

/** A resource of either kind, by its place in the tree. */
export type PlacedResource<Id extends ResourceId> = { readonly id: Id; readonly parent: ParentRef<Id> }

export type ResourceAncestry<Resource, Id extends ResourceId> = {
  /** Nearest first. */
  readonly ancestors: readonly Resource[]
  readonly end:
    | { readonly kind: 'root' }
    /** No resource has the id of the next parent. */
    | { readonly kind: 'missingParent'; readonly parentId: Id }
    /** The next parent was met before, or is the resource itself. */
    | { readonly kind: 'cycle'; readonly parentId: Id }
}

export function ancestorsOf<Id extends ResourceId, Resource extends PlacedResource<Id>>(
  lookup: { readonly get: (id: Id) => Resource | undefined },
  resource: Resource,
): ResourceAncestry<Resource, Id> {
  const ancestors: Resource[] = []
  const visited = new Set([resource.id])
  let parentId = ParentRef.parentId(resource.parent)
  while (parentId !== undefined) {
    if (visited.has(parentId)) return { ancestors, end: { kind: 'cycle', parentId } }
    const parent = lookup.get(parentId)
    if (parent === undefined) return { ancestors, end: { kind: 'missingParent', parentId } }
    ancestors.push(parent)
    visited.add(parentId)
    parentId = ParentRef.parentId(parent.parent)
  }
  return { ancestors, end: ROOT }
}

export const selfAndAncestors = <Id extends ResourceId, Resource extends PlacedResource<Id>>(
  lookup: { readonly get: (id: Id) => Resource | undefined },
  resource: Resource,
): readonly Resource[] => [resource, ...ancestorsOf(lookup, resource).ancestors]
