import { type JsonValueTypeName, jsonValueTypeName } from '#core/values/json/json-kind.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import type { LoaderDefaultValue } from './bind-surface.ts'
import type { LoaderCtorLiteralSlots, PartialDefault } from './loader-defaults.ts'

export type LoaderCtorLiteralProblem =
  /** Only some of the model's loaders would take the value. */
  | ({ readonly kind: 'partialDefault' } & PartialDefault)
  | { readonly kind: 'typeMismatch'; readonly expectedType: JsonValueTypeName; readonly actualType: JsonValueTypeName }

export type LoaderCtorLiteralJudgement =
  | { readonly kind: 'valid'; readonly value: Exclude<LoaderDefaultValue, null> }
  /** No loader gives the parameter a default, so a fixed value for it is dropped. */
  | { readonly kind: 'undefaulted' }
  | { readonly kind: 'invalid'; readonly problem: LoaderCtorLiteralProblem }

/** Whether a fixed value can be passed to the constructors of a model's loaders. */
export function judgeLoaderCtorLiteral(
  { slots, partial }: LoaderCtorLiteralSlots,
  { parameterName, value }: { readonly parameterName: KvxActionParameterName; readonly value: StaticValue },
): LoaderCtorLiteralJudgement {
  const partialDefault = partial.get(parameterName)
  if (partialDefault !== undefined) return { kind: 'invalid', problem: { kind: 'partialDefault', ...partialDefault } }
  const defaultValue = slots.get(parameterName)
  if (defaultValue === undefined) return { kind: 'undefaulted' }
  // What the parameter takes is known only by its default; null tells nothing.
  const isScalar = typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
  if (isScalar && (defaultValue === null || typeof value === typeof defaultValue)) return { kind: 'valid', value }
  const [expectedType, actualType] = [jsonValueTypeName(defaultValue), jsonValueTypeName(value)]
  return { kind: 'invalid', problem: { kind: 'typeMismatch', expectedType, actualType } }
}
