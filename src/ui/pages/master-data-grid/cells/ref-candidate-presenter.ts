import { rowNamesIn } from '#core/editing/grid/clipboard/row-names.ts'
import type { RefCandidate } from '#core/editing/grid/planning/reference-candidates.ts'
import type { Language } from '#core/messages/language.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { inNaturalOrder } from '#core/values/collections/ordinal-order.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'

const presenters = new WeakMap<readonly RefCandidate[], RefCandidatePresenter>()

/** The rows that a reference may name, as lists show them: by id, with the name of the row beside it. */
export class RefCandidatePresenter {
  readonly #candidates: readonly RefCandidate[]
  readonly #ids: ReadonlySet<string>
  readonly #options = new Map<Language, readonly SearchableOption[]>()

  private constructor(candidates: readonly RefCandidate[]) {
    this.#candidates = candidates
    this.#ids = new Set(candidates.map(({ id }) => id))
  }

  static fromCandidates = (candidates: readonly RefCandidate[]): RefCandidatePresenter =>
    cachedCompute(presenters, candidates, () => new RefCandidatePresenter(candidates))

  /** A reference that leads nowhere stands first, so that it can be seen and kept. */
  buildOptions(
    value: StaticValue | undefined,
    { project, language, t }: { readonly project: Project; readonly language: Language; readonly t: Translate },
  ): readonly SearchableOption[] {
    const options = cachedCompute(this.#options, language, () => {
      const nameOf = rowNamesIn(project, this.#candidates[0]?.type, language)
      return inNaturalOrder(this.#candidates, ({ id }) => id).map((row): SearchableOption => {
        const name = nameOf(row)
        return { value: row.id, label: row.id, ...(name !== undefined && { description: name }) }
      })
    })
    if (typeof value !== 'string' || value === '' || this.#ids.has(value)) return options
    return [{ value, label: value, description: t('pages:masterDataEditor.refNotFound') }, ...options]
  }
}
