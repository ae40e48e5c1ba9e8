/*
 * Builds the options for selects over the types of a package and over component targets. Each list
 * ends with one extra entry whose value is no id and stands for extending another type. A select
 * therefore passes its choice to `isExtension` first, and takes the value for an id or a target
 * key only when the answer is false.
 */
import { componentLabel } from '#core/messages/labels/component-labels.ts'
import { languageOf } from '#core/messages/language.ts'
import { labelBeside } from '#core/messages/localized-entry.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import { UiComponentTarget } from '#core/model/ui-components/component-target.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'

/** No id has spaces. */
const EXTEND = 'extend another type'

type OptionsOf = {
  readonly typeOptions: (isMeant?: (typeId: DomainTypeId) => boolean) => readonly SearchableOption[]
  readonly targetOptions: (targets: readonly UiComponentTarget[]) => readonly SearchableOption[]
  /** Whether the choice stands for the types of other packages: `then` gets the one that is extended. */
  readonly isExtension: (value: string, then: (typeId: DomainTypeId) => void) => boolean
}

/** The types of the package, and the way to those of others: a component reads only what its package has. */
export function useTypeOptions(): OptionsOf {
  const t = useTranslate()
  const ask = useAskFor()
  const language = languageOf(useLanguage())
  const { project, pkg } = usePackagePage()
  const extending: SearchableOption = { value: EXTEND, label: t('pages:uiComponent.extendType') }
  // A function, so that the snapshots are read when type options are asked for and not at each
  // render.
  const snapshots = () => projectSnapshotReaderFor(project).getCompiledSnapshots(pkg)
  return {
    typeOptions(isMeant = () => true) {
      const known = snapshots()
      return [
        ...pkg.domainTypes
          .toArray()
          .filter(({ id }) => isMeant(id))
          .map(({ id, name }) =>
            optionOf(id, name, labelBeside(name, known.get(id)?.localizedDisplay ?? {}, language)),
          ),
        extending,
      ]
    },
    targetOptions: (targets) => [
      ...targets.map((target) => optionOf(UiComponentTarget.key(target), componentLabel(target, pkg.id, project, t))),
      extending,
    ],
    isExtension(value, then) {
      // `then` is not called here but travels with the request. True means that the choice is
      // dealt with, not that an extended type exists already.
      if (value === EXTEND) ask({ kind: 'extendDomainType', onExtended: then })
      return value === EXTEND
    },
  }
}

/**
 * Without a description the key is left out altogether instead of being present as undefined.
 */
const optionOf = (value: string, label: string, description?: string): SearchableOption => ({
  value,
  label,
  ...(description !== undefined && { description }),
})
