import type { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import type { BindLoaderClassName, LoaderDefaultValue, LoaderSurface } from './bind-surface.ts'

/** Constructor parameters of a model's loaders for which a resource may give a fixed value. */
export type LoaderCtorLiteralSlots = {
  /** Parameters that every loader defaults, with the default. */
  readonly slots: ReadonlyMap<KvxActionParameterName, LoaderDefaultValue>
  /** Parameters that only some loaders default; the others may not even take them. */
  readonly partial: ReadonlyMap<KvxActionParameterName, PartialDefault>
}

export type PartialDefault = {
  readonly defaultedBy: readonly BindLoaderClassName[]
  readonly notDefaultedBy: readonly BindLoaderClassName[]
}

export type LoaderDefaultConflict = {
  readonly parameterName: KvxActionParameterName
  readonly loaderClasses: readonly [BindLoaderClassName, BindLoaderClassName]
}

export function deriveLoaderCtorLiteralSlots(
  surfaces: readonly LoaderSurface[],
  leftOut: ReadonlySet<KvxActionParameterName>,
): Result<LoaderCtorLiteralSlots, LoaderDefaultConflict> {
  const recorded = new Map<KvxActionParameterName, { value: LoaderDefaultValue; className: BindLoaderClassName }>()
  for (const { className, defaults = [] } of surfaces) {
    for (const [parameterName, value] of defaults) {
      if (leftOut.has(parameterName)) continue
      const earlier = recorded.get(parameterName)
      if (earlier !== undefined && earlier.value !== value) {
        return Result.failure({ parameterName, loaderClasses: [earlier.className, className] })
      }
      recorded.set(parameterName, { value, className })
    }
  }
  const slots = new Map<KvxActionParameterName, LoaderDefaultValue>()
  const partial = new Map<KvxActionParameterName, PartialDefault>()
  for (const [parameterName, { value }] of recorded) {
    const { defaultedBy = [], notDefaultedBy = [] } = Object.groupBy(surfaces, ({ defaults }) =>
      defaults?.has(parameterName) ? 'defaultedBy' : 'notDefaultedBy',
    )
    if (notDefaultedBy.length === 0) slots.set(parameterName, value)
    else
      partial.set(parameterName, { defaultedBy: classNames(defaultedBy), notDefaultedBy: classNames(notDefaultedBy) })
  }
  return Result.success({ slots, partial })
}

const classNames = (surfaces: readonly LoaderSurface[]) => surfaces.map(({ className }) => className)
