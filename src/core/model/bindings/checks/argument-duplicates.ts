import type {
  PropertySource,
  TransformArgument,
  TransformInvocation,
} from '#core/model/bindings/transform-invocation.ts'
import { addedTexts, matchOccurrences } from '#core/values/collections/occurrence-matching.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import type { DuplicateTransformArgument } from './structural-error.ts'

/** For each argument of an edited call the previous one that it continues, with those of the call that it holds. */
export type ArgumentCorrespondence<Property extends PropertySource> = readonly {
  readonly previous?: TransformArgument<Property> | undefined
  readonly nested?: ArgumentCorrespondence<Property> | undefined
}[]

/**
 * Arguments that an edit gave to a parameter which has one already, here and in nested calls. Without a previous call
 * every such argument counts; without a correspondence the nested calls are matched here.
 */
export const addedDuplicateArguments = <Property extends PropertySource>(
  previous: TransformInvocation<Property> | undefined,
  next: TransformInvocation<Property>,
  correspondence?: ArgumentCorrespondence<Property>,
): readonly DuplicateTransformArgument[] => [
  ...collectLocalAddedDuplicates(previous, next),
  ...(correspondence === undefined
    ? collectUnpairedNestedDuplicates(previous, next)
    : next.arguments.flatMap((argument, index) => {
        const { previous: stored, nested } = correspondence[index] ?? {}
        return duplicatesInside(stored, argument, nested)
      })),
]

/** The duplicates among the call's own arguments. */
export function collectLocalAddedDuplicates<Property extends PropertySource>(
  previous: TransformInvocation<Property> | undefined,
  next: TransformInvocation<Property>,
): readonly DuplicateTransformArgument[] {
  const names = next.arguments.map(parameterNameOf)
  return addedTexts(previous?.arguments.map(parameterNameOf) ?? [], names).flatMap(({ index }) => {
    const argumentName = names[index]
    if (argumentName === undefined || names.indexOf(argumentName) === names.lastIndexOf(argumentName)) return []
    return [{ code: 'duplicateTransformArgument', argumentName }]
  })
}

/** The duplicates of nested calls that no nested call of the previous one explains; each explains one. */
function collectUnpairedNestedDuplicates<Property extends PropertySource>(
  previous: TransformInvocation<Property> | undefined,
  next: TransformInvocation<Property>,
): readonly DuplicateTransformArgument[] {
  const before = previous?.arguments ?? []
  // Kept beside each argument: looked for once more after the matching, they would cost double with every level.
  const faulty = next.arguments
    .map((argument) => ({ argument, duplicates: duplicatesInside(undefined, argument) }))
    .filter(({ duplicates }) => duplicates.length > 0)
  const matches = matchOccurrences({
    candidates: faulty.map(({ argument }) =>
      before.flatMap((stored, index) =>
        stored.parameterName === argument.parameterName && duplicatesInside(stored, argument).length === 0
          ? [index]
          : [],
      ),
    ),
  })
  return faulty.flatMap(({ duplicates }, index) => (matches[index] === undefined ? duplicates : []))
}

/** What an edit added to the call that an argument holds. */
function duplicatesInside<Property extends PropertySource>(
  previous: TransformArgument<Property> | undefined,
  { parameterName, source }: TransformArgument<Property>,
  correspondence?: ArgumentCorrespondence<Property>,
): readonly DuplicateTransformArgument[] {
  if (source.kind !== 'actionTransformRef') return []
  const stored = previous?.source.kind === 'actionTransformRef' ? previous.source.invocation : undefined
  return addedDuplicateArguments(stored, source.invocation, correspondence).map((duplicate) => ({
    ...duplicate,
    argumentPath: [parameterName, ...(duplicate.argumentPath ?? [])],
  }))
}

const parameterNameOf = ({ parameterName }: { readonly parameterName: TransformParameterName }) => parameterName
