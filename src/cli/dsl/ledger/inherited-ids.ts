import type { BuiltPackage } from '#cli/dsl/records/built-package.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'

/**
 * A package that a script has built itself, with the ids of the ledger in place of those that were drawn for it. These are
 * long random texts, so that no other text equals one.
 */
export function withInheritedIds(built: BuiltPackage, inheritance: ReadonlyMap<string, string>): BuiltPackage {
  const inherited = (text: string): string => inheritance.get(text) ?? text
  const replace = <Value>(value: Value): Value => replaced(value) as Value
  const replaced = (value: unknown): unknown => {
    if (typeof value === 'string') return inherited(value)
    if (Array.isArray(value)) return value.map(replaced)
    if (!isPlainObject(value)) return value
    return Object.fromEntries(Object.entries(value).map(([name, member]) => [inherited(name), replaced(member)]))
  }
  return replace(built)
}
