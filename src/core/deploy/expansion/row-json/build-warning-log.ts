import type { BindingExpansionWarning, RowJsonWarning } from '#core/deploy/expansion/expansion-warnings.ts'
import { BindingExpansionWarningDeduplicator } from '#core/deploy/expansion/warnings/warning-deduplicator.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

/** The element of the backend's format that a resource fills. */
export type ElementSite = {
  readonly resourceId: MasterDataResourceId
  /** Absent for the fields of a namespace. */
  readonly elementName?: string
}

type SitedExpansionWarning = BindingExpansionWarning & ElementSite

/** The warnings of a build as they are met. What says the same for every row of an element stands there once. */
export class BuildWarningLog<Warning extends object = RowJsonWarning | SitedExpansionWarning> {
  readonly #items: (Warning | RowJsonWarning | SitedExpansionWarning)[] = []
  readonly #recordedOnce = new Set<string>()
  readonly #expansionBySite = new Map<string, BindingExpansionWarningDeduplicator>()

  get items(): readonly (Warning | RowJsonWarning | SitedExpansionWarning)[] {
    return this.#items
  }

  record(warning: Warning | RowJsonWarning): void {
    this.#items.push(warning)
  }

  /** For what is mostly the same in every row. The first row stands for all of them. */
  recordOnce(warning: RowJsonWarning): void {
    const known = this.#recordedOnce.size
    this.#recordedOnce.add(DomainFingerprint.canonicalize({ ...warning, instanceId: undefined }))
    if (this.#recordedOnce.size > known) this.#items.push(warning)
  }

  addDeduplicatedExpansionWarnings(warnings: readonly BindingExpansionWarning[], site: ElementSite): void {
    if (warnings.length === 0) return
    const { resourceId, elementName } = site
    const seen = entryOf(
      this.#expansionBySite,
      JSON.stringify([resourceId, elementName]),
      () => new BindingExpansionWarningDeduplicator(),
    )
    for (const warning of seen.takeNew(warnings)) this.#items.push({ ...warning, ...site })
  }
}
