/*
 * Turns the mount options of a package into the entries of one searchable select. The entries keep
 * the keys of the options, and the chosen key goes back to the caller unchanged. A stored path
 * that is no longer among the options gets a disabled entry of its own, so that the field can
 * still name it.
 */
import {
  type DependencyMountOption,
  keyOfMountPath,
  MOUNT_PATH_NONE_KEY,
  type MountPathOptions,
} from '#core/editing/bindings/mount-options.ts'
import type { Translate } from '#core/messages/translator.ts'
import { resolveMountPathLabel } from '#core/model/canonical-types/mount-labels.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'

/**
 * Apart from options, noneLabel and current, these props go straight to the select.
 */
type TypeSelectProps = {
  readonly id?: string
  /** Of the chosen option, see `decideMountOption`. */
  readonly value: string
  readonly options: MountPathOptions
  /** What it means to choose none. */
  readonly noneLabel: string
  readonly onValueChange: (key: string) => void
  /** What a stored resource reads, which may be gone. */
  readonly current?: MountPath | undefined
  readonly disabled?: boolean
}

/** The types whose rows a resource can read: those of the package, the lists in their rows, and those of others. */
export function TypeSelect({ options, noneLabel, current, ...select }: TypeSelectProps) {
  const t = useTranslate()
  const { pkg, project } = usePackagePage()
  const nameOf = usePackageDisplayNameLookup()
  // Choosing none comes first, then local types, then lists inside rows, labelled by their path:
  // type Item with property tags reads 'Item.tags'. Types of other packages follow in a group, and
  // those that cannot be extended are shown disabled with the reason.
  const listed: readonly SearchableOption[] = [
    { value: MOUNT_PATH_NONE_KEY, label: noneLabel },
    ...options.localTypes.map(({ key, typeName }) => ({ value: key, label: typeName })),
    ...options.inlineElements.map(({ key, typeName, propertyNames }) => ({
      value: key,
      label: [typeName, ...propertyNames].join('.'),
      description: t('dialogs:createResource.listInType'),
    })),
    ...options.dependencyTypes.map((option) => ({
      value: option.key,
      label: option.typeName,
      group: t('dialogs:createResource.otherPackages'),
      description: dependencyText(t, option, nameOf(option.packageId) ?? option.packageId),
      isDisabled: option.kind !== 'extend',
    })),
  ]
  const currentKey = keyOfMountPath(current)
  // Compared by key, because the options carry keys and not the path itself.
  const isListed = listed.some(({ value }) => value === currentKey)
  // The label is resolved only for a path that is not listed; the others already have one.
  const { type, properties } = current && !isListed ? resolveMountPathLabel(current, pkg.id, project) : NOTHING
  // A part without a name is shown by its id, and a type that was not found is left out. A found
  // type Item with a nameless property prop_x gives 'Item.prop_x'.
  const missing = [type, ...properties].flatMap((part) => (part === undefined ? [] : [part.name ?? part.id])).join('.')
  return (
    <SearchableSelect
      {...select}
      options={isListed ? listed : [...listed, { value: currentKey, label: missing, isDisabled: true }]}
      placeholder={noneLabel}
      searchPlaceholder={t('dialogs:createResource.searchType')}
      emptyText={t('dialogs:createResource.noType')}
      testId="mount-type-select"
    />
  )
}

/**
 * Stands in when there is no label to resolve, so the destructuring above works in both cases.
 */
const NOTHING = { type: undefined, properties: [] }

/**
 * The package is named only for a type that can be extended. The other kinds explain why the entry
 * is disabled, and whatever is not nameTaken counts as unclear.
 */
function dependencyText(t: Translate, { kind }: DependencyMountOption, packageName: string): string {
  if (kind === 'extend') return t('dialogs:createResource.ofPackage', { package: packageName })
  return t(kind === 'nameTaken' ? 'dialogs:createResource.nameTaken' : 'dialogs:createResource.typeUnclear')
}
