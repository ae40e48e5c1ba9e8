import type { MountedSite } from '#core/model/project/mounted-site.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'

/** Whether the rows of one site hold those of another as elements of their lists. */
export type ElementHostRelation = 'related' | 'unrelated' | 'unavailable'

/** `other` is absent when its mount does not resolve. */
export function elementHostRelation(child: MountedSite, other: MountedSite | undefined): ElementHostRelation {
  const childHost = hostTypeOf(child)
  const otherHost = other && hostTypeOf(other)
  const sharesHost = childHost !== undefined && otherHost !== undefined && PackageTypeKey.equals(childHost, otherHost)
  if (child.kind !== 'inlineElement') return other?.kind === 'inlineElement' && sharesHost ? 'related' : 'unrelated'
  if (other === undefined || childHost === undefined || otherHost === undefined) return 'unavailable'
  if (!sharesHost) return 'unrelated'
  return other.kind !== 'inlineElement' || isListAbove(other.propertyPath, child.propertyPath) ? 'related' : 'unrelated'
}

/** The type of the rows themselves, or of those in which the list stands. */
const hostTypeOf = (site: MountedSite): PackageTypeKey | undefined =>
  (site.kind === 'inlineElement' ? site.host : site).resolution.canonicalType

const isListAbove = (path: readonly string[], below: readonly string[]): boolean =>
  path.length < below.length && path.every((propertyId, index) => propertyId === below[index])
