/** A bound of numeric values. Whole numbers beyond what a JSON number holds exactly are written as decimal text. */
export type NumericBoundary = number | string

export const DECIMAL_INTEGER = /^-?(0|[1-9][0-9]*)$/

/** Negative, 0 or positive, in numeric order. */
export function compareMasterDataNumericBoundaries(a: NumericBoundary, b: NumericBoundary): number {
  const left = exactValue(a)
  const right = exactValue(b)
  if (left < right) return -1
  return left > right ? 1 : 0
}

/** Big integers and numbers compare with each other without rounding. */
const exactValue = (boundary: NumericBoundary): number | bigint =>
  typeof boundary === 'string' ? BigInt(boundary) : boundary
