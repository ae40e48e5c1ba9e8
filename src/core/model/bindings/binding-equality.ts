/*
 * Compares bindings by parameter name and then by the canonical text of their remaining content,
 * cached for each binding object.
 */
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { ValueBinding } from './value-binding.ts'

const contentKeys = new WeakMap<ValueBinding, string>()

/** Whether two bindings fill their parameters alike, whichever parameters these are. */
const bindingContentEquals = (a: ValueBinding, b: ValueBinding): boolean =>
  a === b || (a.kind === b.kind && contentKeyOf(a) === contentKeyOf(b))

export const valueBindingEquals = (a: ValueBinding, b: ValueBinding): boolean =>
  a.parameterName === b.parameterName && bindingContentEquals(a, b)

/**
 * Blanking the parameter name lets bindings of different parameters share a key. The cache
 * requires that bindings are not changed in place.
 */
const contentKeyOf = (binding: ValueBinding): string =>
  cachedCompute(contentKeys, binding, () => DomainFingerprint.canonicalize({ ...binding, parameterName: undefined }))
