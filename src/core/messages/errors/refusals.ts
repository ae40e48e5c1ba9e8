import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import type { FactParams, WordingTable } from '#core/messages/findings/wording-table.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import type { ValidationCode } from '#core/values/errors/validation-code.ts'

/** A refused edit, save or build, by its code. */
export type Refused<Code extends ValidationCode> = TypedValidationError & { readonly code: Code }

/** The words of all codes that begin with the areas named. */
export type RefusalTable<Area extends string> = WordingTable<
  'validation:refusal',
  Refused<Extract<ValidationCode, Area | `${Area}.${string}`>>,
  'code'
>

/** What an error carries under a name. It may come from the other process. */
export const memberOf = ({ context, cause }: TypedValidationError, name: string): unknown =>
  context?.[name] ?? cause?.[name]

/** The names that an error carries as a list. */
export function namesIn(error: TypedValidationError, name: string): readonly string[] {
  const value = memberOf(error, name)
  return Array.isArray(value) ? value.filter((member) => typeof member === 'string') : []
}

/** Parameters as the error carries them, or under another name: `{ package: 'viewPackageName' }`. */
export const carried =
  (...names: readonly (string | Readonly<Record<string, string>>)[]) =>
  (error: TypedValidationError): FactParams =>
    Object.fromEntries(
      names
        .flatMap((name) => (typeof name === 'string' ? [[name, name] as const] : Object.entries(name)))
        .map(([param, name]) => {
          const value = memberOf(error, name)
          return [param, typeof value === 'string' || typeof value === 'number' ? value : namesIn(error, name)]
        }),
    )

/** The package that stands in the way. */
export function otherPackage(error: TypedValidationError, names: FindingNames): FactParams {
  const [packageId, packageName] = [memberOf(error, 'packageId'), memberOf(error, 'packageName')].map(String)
  return { package: names.package({ packageId: packageId ?? '', packageName: packageName ?? '' }) }
}
