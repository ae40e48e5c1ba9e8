import { type BindingRecord, type Directive, isDirective } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'

type FlatBinding = {
  /** Leads into the request or model, as in "targetCounter.value". */
  readonly parameterName: string
  readonly directive: Directive
}

/** What is bound, field by field. Fields inside a field stand in an object of their own. */
export const flattenBindingRecord = (
  context: Pick<BuildContext, 'errors'>,
  record: BindingRecord | undefined,
): readonly FlatBinding[] => (record === undefined ? [] : flatten(context, record, '', [record]))

function flatten(
  context: Pick<BuildContext, 'errors'>,
  record: object,
  prefix: string,
  above: readonly object[],
): readonly FlatBinding[] {
  return Object.entries(record).flatMap(([name, value]: [string, unknown]): readonly FlatBinding[] => {
    if (value === undefined) return []
    const path = `${prefix}${name}`
    if (isDirective(value)) return [{ parameterName: path, directive: value }]
    if (isPlainObject(value) && !above.includes(value)) return flatten(context, value, `${path}.`, [...above, value])
    context.errors.push({ kind: 'invalidBindingValue', context: `"${path}": ${problemOf(value, path)}` })
    return []
  })
}

function problemOf(value: unknown, path: string): string {
  if (isPlainObject(value)) return 'circular object in binding record'
  const expected = 'expected BindingDirective or nested object'
  return Array.isArray(value) ? `${expected}; bind each element of a list by its own key, as in "${path}[0]"` : expected
}
