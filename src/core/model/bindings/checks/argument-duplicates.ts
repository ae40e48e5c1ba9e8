import type { PropertySource, TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import type { DuplicateTransformArgument } from './structural-error.ts'

/** Arguments of one parameter, of which a call takes one, here and in nested calls. */
export function duplicateArguments<Property extends PropertySource>({
  arguments: args,
}: TransformInvocation<Property>): readonly DuplicateTransformArgument[] {
  const names = args.map(({ parameterName }) => parameterName)
  return [
    ...names
      .filter((name) => names.indexOf(name) !== names.lastIndexOf(name))
      .map((argumentName) => ({ code: 'duplicateTransformArgument' as const, argumentName })),
    ...args.flatMap(({ parameterName, source }) =>
      source.kind === 'actionTransformRef'
        ? duplicateArguments(source.invocation).map((duplicate) => ({
            ...duplicate,
            argumentPath: [parameterName, ...(duplicate.argumentPath ?? [])],
          }))
        : [],
    ),
  ]
}
