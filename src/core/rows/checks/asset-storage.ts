import type { InlineValueFailure, InlineValueRefusal } from '#core/model/canonical-types/inline-value-shape.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import type { NamedProperty } from './cell-causes.ts'

type StorageReason =
  | { readonly kind: 'keyedType' | 'selfContaining' | 'tooLarge' }
  | Extract<InlineValueRefusal, { readonly kind: 'memberKindUnsupported' }>

/** Why no asset can hold records of another type. */
export type InlineAssetStorageRefusal = {
  /** Down to the member at fault; empty for the record itself. */
  readonly memberPath: readonly PropertyName[]
  readonly reason: StorageReason
}

/** Nothing where the type of the record itself is missing or contradictory, which is told there. */
export function classifyInlineAssetStorageRefusal({
  memberPath,
  refusal,
}: InlineValueFailure): InlineAssetStorageRefusal | undefined {
  const refused = (reason: StorageReason) => ({
    memberPath: memberPath.map(({ propertyName }) => propertyName),
    reason,
  })
  switch (refusal.kind) {
    case 'keyedType':
    case 'selfContaining':
    case 'tooLarge':
      return refused({ kind: refusal.kind })
    case 'memberKindUnsupported':
      return refused(refusal)
    case 'targetTypeMissing':
    case 'targetTypeUnavailable':
    case 'compositionDisabled':
      return undefined
  }
}

/**
 * The refusal at the property of the type where it is mended. `steps` lead from the type to the list whose elements
 * hold the record; without any it is the property itself.
 */
export function anchorInlineAssetStorageRefusal(
  steps: readonly NamedProperty[],
  { propertyId, propertyName }: NamedProperty,
  { memberPath, reason }: InlineAssetStorageRefusal,
): NamedProperty & InlineAssetStorageRefusal {
  const [first, ...further] = steps
  if (first === undefined) return { propertyId, propertyName, memberPath, reason }
  const inside = [...further.map((step) => step.propertyName), propertyName, ...memberPath]
  return { propertyId: first.propertyId, propertyName: first.propertyName, memberPath: inside, reason }
}
