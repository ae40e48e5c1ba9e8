import { textIn } from '#core/editing/grid/clipboard/cell-text.ts'
import type { RefCandidate } from '#core/editing/grid/planning/reference-candidates.ts'
import type { Language } from '#core/messages/language.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { inNaturalOrder } from '#core/values/collections/ordinal-order.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'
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

/** The first text of rows that is no part of their id is most often their name. */
function rowNamesIn(
  project: Project,
  type: PackageTypeKey | undefined,
  language: Language,
): (row: RefCandidate) => string | undefined {
  const pkg = type && project.getPackage(type.packageId)
  const resolved = pkg && project.typeIndex.resolvedTypeInPackage(pkg, type.domainTypeId)?.resolved
  const partsOfId = new Set([RESERVED_ID, ...(resolved?.identity.compositeKey ?? [])])
  const name = resolved?.effectiveProperties.ordered.find(
    (property) => !partsOfId.has(property.id) && isText(property.type),
  )
  if (name === undefined) return () => undefined
  return ({ values }) => {
    const value = values.get(name.id)
    return typeof value === 'string' ? value : textIn(language, value)?.text
  }
}

const isText = (type: PropertyType): boolean =>
  type.kind === 'localizedString' || (type.kind === 'primitive' && type.primitiveType === 'string')
