import type { BindingExpansionWarning } from '#core/deploy/expansion/expansion-warnings.ts'
import { bindingExpansionWarningKey, referenceReadOf } from './warning-keys.ts'

/** Keeps the first of all warnings that say the same of one resource and element. */
export class BindingExpansionWarningDeduplicator {
  readonly #keys = new Set<string>()

  /** The warnings that say something new, in their order. */
  takeNew<Warning extends BindingExpansionWarning>(warnings: readonly Warning[]): readonly Warning[] {
    return warnings.filter((warning) => {
      if (!isRepeatable(warning)) return true
      const known = this.#keys.size
      this.#keys.add(bindingExpansionWarningKey(warning))
      return this.#keys.size > known
    })
  }
}

/** References in cells that nobody can name may be as many faults as there are warnings. */
const isRepeatable = (warning: BindingExpansionWarning): boolean => {
  const read = referenceReadOf(warning)
  return read === undefined || read.kind === 'known'
}

export const deduplicateBindingExpansionWarnings = <Warning extends BindingExpansionWarning>(
  warnings: readonly Warning[],
): readonly Warning[] => (warnings.length < 2 ? warnings : new BindingExpansionWarningDeduplicator().takeNew(warnings))
