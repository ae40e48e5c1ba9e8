import { isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'

/** The members that an inline value may have. */
export type InlineMemberShape = {
  readonly members: readonly { readonly id: PropertyId; readonly nested?: InlineMemberShape }[]
}

/** Drops what no member declares, on every level; the same value when that is nothing. */
export function dropUndeclaredInlineMembers(value: StaticValue, { members }: InlineMemberShape): StaticValue {
  if (!isStaticObject(value)) return value
  const byId = new Map<string, InlineMemberShape['members'][number]>(
    members.toReversed().map((member) => [member.id, member]),
  )
  const before = Object.entries(value)
  const kept = before.flatMap(([name, stored]): [string, StaticValue][] => {
    const member = byId.get(name)
    if (member === undefined) return []
    return [[name, member.nested === undefined ? stored : dropUndeclaredInlineMembers(stored, member.nested)]]
  })
  const isSame = kept.length === before.length && kept.every(([name, stored]) => stored === value[name])
  return isSame ? value : Object.fromEntries(kept)
}
