import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { ActionProgram } from './action-program.ts'
import type { TransformInvocation } from './transform-invocation.ts'

/** Plain data that is equal for programs which differ only in the order of what they bind. */
export function canonicalActionProgram(program: ActionProgram): object {
  switch (program.kind) {
    case 'concrete':
      return { ...program, requestBindings: byParameterName(program.requestBindings.toArray()) }
    case 'transform':
      return { ...program, invocation: canonicalInvocation(program.invocation) }
    case 'transformEntries':
      return { ...program, entries: program.entries.map(canonicalInvocation) }
    case 'domainProperty':
      return program
    default:
      return assertNever(program)
  }
}

const canonicalInvocation = ({ target, arguments: args }: TransformInvocation): object => ({
  target,
  arguments: byParameterName(args).map(({ parameterName, source }) => ({
    parameterName,
    source:
      source.kind === 'actionTransformRef'
        ? { kind: source.kind, invocation: canonicalInvocation(source.invocation) }
        : source,
  })),
})

/** Items of one name keep their order, which decides which of them takes effect. */
export const byParameterName = <Item extends { readonly parameterName: string }>(
  items: readonly Item[],
): readonly Item[] => items.toSorted((a, b) => compareIdentifierOrdinal(a.parameterName, b.parameterName))
