import { assertNever } from '#core/values/invariant.ts'
import { PrimitiveType } from './primitive-type.ts'

/** How a generated Unity asset stores a single value; "unsupported" for what its fields cannot hold. */
export type AssetScalarKind = PrimitiveType | 'unsupported'

export function canStoreAssetScalar(kind: AssetScalarKind, value: unknown): boolean {
  if (value === null || value === undefined) return true
  switch (kind) {
    case 'unsupported':
      return false
    case 'string':
    case 'int32':
    case 'int64':
    case 'float32':
    case 'float64':
    case 'bool':
      return PrimitiveType.validateValue(value, kind) === undefined
    case 'timestamp':
      return value === '' || PrimitiveType.validateValue(value, kind) === undefined
    default:
      return assertNever(kind)
  }
}
