import { assertNever } from './invariant.ts'

/** Edit of one optional field. */
export type FieldPatch<T> = { readonly kind: 'keep' } | { readonly kind: 'clear' } | SetField<T>

type SetField<T> = { readonly kind: 'set'; readonly value: T }

const keep = { kind: 'keep' } as const
const clear = { kind: 'clear' } as const

export const FieldPatch = {
  keep,
  clear,

  set: <T>(value: T): FieldPatch<T> => ({ kind: 'set', value }),

  /** Null clears the field. */
  fromNullable: <T>(value: T | null): FieldPatch<T> => (value === null ? clear : { kind: 'set', value }),

  apply<T>(patch: FieldPatch<T>, current: T | undefined): T | undefined {
    switch (patch.kind) {
      case 'keep':
        return current
      case 'clear':
        return undefined
      case 'set':
        return patch.value
      default:
        return assertNever(patch)
    }
  },
}
