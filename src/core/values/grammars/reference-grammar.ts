import { z } from 'zod'
import { RESOURCE_KINDS } from '#core/values/names/resource-key.ts'
import type { DomainTypeMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import { type ShapesByKind, tagged, taggedUnion } from './tagged-union.ts'

export type ReferenceShapes = ReturnType<typeof referenceGrammar>

const resourceKind = z.enum(RESOURCE_KINDS)

/** JSON forms of references between resources, types and transforms. */
export function referenceGrammar(identifier: z.ZodType, type: z.ZodType) {
  const selectedTransformTarget = z.strictObject({
    kind: z.literal('selected'),
    transformPackageId: identifier,
    transformId: identifier,
  })
  const domainTypeMounts = {
    local: tagged('local', { typeId: type }),
    dependency: tagged('dependency', { firstHopPackageId: type, typeId: type }),
  } satisfies ShapesByKind<DomainTypeMountPath['kind']>
  const domainTypeMountPath = taggedUnion(domainTypeMounts)
  const inlineElementMountPath = tagged('inlineElement', {
    host: domainTypeMountPath,
    propertyPath: z.array(type).nonempty(),
  })
  const mounts = {
    ...domainTypeMounts,
    inlineElement: inlineElementMountPath,
  } satisfies ShapesByKind<MountPath['kind']>
  const externalResource = { sourcePackageId: identifier, resourceKind, resourceId: identifier }
  return {
    selectedTransformTarget,
    transformTarget: z.discriminatedUnion('kind', [
      z.strictObject({ kind: z.literal('unselected') }),
      selectedTransformTarget,
    ]),
    domainTypeMountPath,
    inlineElementMountPath,
    mountPath: taggedUnion(mounts),
    refChainEntry: z.strictObject({ refPropertyId: identifier, targetMountPath: domainTypeMountPath }),
    resourceRef: z.discriminatedUnion('kind', [
      z.strictObject({ kind: z.literal('local'), resourceKind, resourceId: identifier }),
      z.strictObject({ kind: z.literal('external'), ...externalResource }),
    ]),
    /** The fields of an external reference, for the records that hold them beside a kind of their own. */
    externalResource,
  }
}
