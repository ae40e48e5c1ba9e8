import { z } from 'zod'
import { guardInputTree } from '#core/values/grammars/input-tree-guard.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { NestedTreeTraversal, type NestingRefusal } from '#core/values/json/nested-traversal.ts'
import { Result } from '#core/values/result.ts'
import { type GrammarContext, JsonInputSchema, stringSchema } from './input-shapes.ts'

/** A call of an action transform; its arguments may hold further calls. */
export function transformInvocationSchema({ selection, references }: GrammarContext, bindingSource: z.ZodType) {
  const source = z.discriminatedUnion('kind', [
    z.strictObject({ kind: z.literal('static'), value: JsonInputSchema.value }),
    z.strictObject({ kind: z.literal('domainProperty'), source: bindingSource }),
    z.strictObject({ kind: z.literal('actionLiteral'), value: JsonInputSchema.value }),
    z.strictObject({ kind: z.literal('actionTransformRef'), invocation: z.lazy(() => invocation) }),
    z.strictObject({ kind: z.literal('placeholder'), value: stringSchema }),
  ])
  const invocation: z.ZodType = z.strictObject({
    target: references.transformTarget,
    arguments: z.array(z.strictObject({ parameterName: selection, source })),
  })
  return guardInputTree(invocation, (input) => {
    const guarded = guardTransformArguments(
      isPlainObject(input) ? input.arguments : undefined,
      new NestedTreeTraversal(),
    )
    return guarded.kind === 'failure' ? [{ path: ['arguments'], message: ARGUMENT_MESSAGES[guarded.error] }] : []
  })
}

const ARGUMENT_MESSAGES: Readonly<Record<NestingRefusal['kind'], string>> = {
  circularReference: 'Cyclic transform invocation',
  depthLimitExceeded: 'Transform invocation depth exceeded',
}

/** Keeps the recursive shape of invocations from walking an input that nests without end. */
export function guardTransformArguments(
  args: unknown,
  traversal: NestedTreeTraversal,
): Result<undefined, NestingRefusal['kind']> {
  if (!Array.isArray(args)) return Result.success()
  return traversal.visit(
    args,
    (refusal) => refusal.kind,
    (inner) => {
      for (const argument of args) {
        const guarded = guardTransformArguments(nestedArguments(argument), inner)
        if (guarded.kind === 'failure') return guarded
      }
      return Result.success()
    },
  )
}

function nestedArguments(argument: unknown): unknown {
  if (!isPlainObject(argument) || !isPlainObject(argument.source)) return undefined
  const { kind, invocation } = argument.source
  return kind === 'actionTransformRef' && isPlainObject(invocation) ? invocation.arguments : undefined
}

/** Decodes the actions of an array field into inline elements, each recognised by a transform. */
export function transformDecodeSchema({ selection, references }: GrammarContext) {
  const source = z.discriminatedUnion('kind', [
    z.strictObject({ kind: z.literal('domainProperty'), propertyId: selection }),
    z.strictObject({ kind: z.literal('static'), value: JsonInputSchema.value }),
  ])
  const entry = z.strictObject({
    target: references.selectedTransformTarget,
    arguments: z.array(z.strictObject({ parameterName: selection, source })),
  })
  return z.strictObject({
    kind: z.literal('transformDecode'),
    parameterName: selection,
    targetMountPath: references.domainTypeMountPath,
    targetPropertyId: selection,
    entries: z.array(entry),
  })
}
