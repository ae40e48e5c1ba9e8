import type { PropertyId } from '#core/values/names/identifiers.ts'
import { PackageTypeKey } from './package-type-key.ts'

export type OrdinaryRowSource = { readonly kind: 'ordinary'; readonly type: PackageTypeKey }

/** The elements of an inline list of a host type. */
export type InlineElementRowSource = {
  readonly kind: 'inlineElement'
  /** The type of the host rows. */
  readonly hostType: PackageTypeKey
  /** The declaration that declares the first list of the path. */
  readonly declaringHost: PackageTypeKey
  readonly propertyPath: readonly [PropertyId, ...PropertyId[]]
}

/** Where rows come from: a type's own rows, or the elements of a list inside them. */
export type RowSourceCoordinate = OrdinaryRowSource | InlineElementRowSource

export const RowSourceCoordinate = {
  hostType: (source: RowSourceCoordinate): PackageTypeKey =>
    source.kind === 'ordinary' ? source.type : source.hostType,

  equals: (a: RowSourceCoordinate, b: RowSourceCoordinate): boolean =>
    a === b || RowSourceCoordinate.key(a) === RowSourceCoordinate.key(b),

  /** Two row sources share a key exactly when they are equal. */
  key(source: RowSourceCoordinate): string {
    if (source.kind === 'ordinary') return `ordinary/${PackageTypeKey.toKeyString(source.type)}`
    const types = [source.hostType, source.declaringHost].map(PackageTypeKey.toKeyString)
    return ['inlineElement', ...types, ...source.propertyPath].join('/')
  },

  /** The rows that hold the elements; a type's own rows are held by none. */
  parentOf(source: RowSourceCoordinate): RowSourceCoordinate | undefined {
    if (source.kind === 'ordinary') return undefined
    const [first, ...further] = source.propertyPath
    if (further.length === 0) return { kind: 'ordinary', type: source.hostType }
    return { ...source, propertyPath: [first, ...further.slice(0, -1)] }
  },
}
