export const RESOURCE_KINDS = ['masterData', 'userData'] as const
export type ResourceKind = (typeof RESOURCE_KINDS)[number]

/** First segments of the two forms of a resource reference's key text. */
export const LOCAL_KEY_TAG = 'local'
export const ABSOLUTE_KEY_TAG = 'absolute'
/** No segment of a key holds it. */
export const RESOURCE_KEY_SEPARATOR = ':'

type SplitResourceKey =
  | { readonly kind: 'local'; readonly resourceKind: ResourceKind; readonly resourceId: string }
  | {
      readonly kind: 'external'
      readonly sourcePackageId: string
      readonly resourceKind: ResourceKind
      readonly resourceId: string
    }

/** The parts of a resource reference's key text; nothing for any other text. */
export function splitKey(text: string): SplitResourceKey | undefined {
  const [tag, ...segments] = text.split(RESOURCE_KEY_SEPARATOR)
  if (tag === LOCAL_KEY_TAG && segments.length === 2) {
    const [resourceKind, resourceId] = segments
    if (isResourceKind(resourceKind) && resourceId !== undefined) return { kind: 'local', resourceKind, resourceId }
  }
  if (tag === ABSOLUTE_KEY_TAG && segments.length === 3) {
    const [sourcePackageId, resourceKind, resourceId] = segments
    if (sourcePackageId !== undefined && isResourceKind(resourceKind) && resourceId !== undefined) {
      return { kind: 'external', sourcePackageId, resourceKind, resourceId }
    }
  }
  return undefined
}

const isResourceKind = (text: string | undefined): text is ResourceKind => RESOURCE_KINDS.some((kind) => kind === text)
