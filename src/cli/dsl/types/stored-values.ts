import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import { LocalizedDisplay, type LocalizedDisplayDto } from '#core/values/types/localized-display.ts'

type Errors = Pick<BuildContext, 'errors'>

/** A fixed value of the script. `slot` says to people where it stands. */
export function storedValue(context: Errors, written: unknown, slot: string): StaticValue {
  const value = StaticValue.normalize(written)
  if (value.kind === 'success') return value.value
  const problem =
    value.error.kind === 'unsupportedType'
      ? 'holds something that JSON cannot write, such as a function, undefined in a list, or NaN'
      : `cannot be stored (${value.error.kind})`
  context.errors.push({ kind: 'invalidBindingValue', context: `${slot}: ${problem}` })
  // Null is itself a storable value, so callers can't tell a refusal from a written null; only the
  // pushed error marks it.
  return null
}

/** Nothing for a display without texts, and for one that is refused. */
export function storedDisplay(context: Errors, written: unknown, path: string): LocalizedDisplayDto | undefined {
  // A missing display counts as `{}`, which ends as undefined below without an error.
  const plain = StaticValue.normalize(written ?? {})
  // When normalizing fails, the raw value goes on, so `create` gives the verdict and its error is
  // the one reported.
  const display = LocalizedDisplay.create(plain.kind === 'success' ? plain.value : written)
  if (display.kind === 'failure') {
    context.errors.push({ kind: 'schemaValidation', path, message: JSON.stringify(display.error) })
    return undefined
  }
  const texts = display.value.toSnapshotDto()
  return Object.keys(texts).length === 0 ? undefined : texts
}
