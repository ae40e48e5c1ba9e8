import { createContext, useMemo } from 'react'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { FormulaParameter } from '#core/editing/bindings/formula-suggestions.ts'
import { type NamedEntry, namingProperty } from '#core/editing/bindings/sent-names.ts'
import { rowIdsAt } from '#core/editing/resources/create/propose-rows.ts'
import { DomainPropertyDropdownModel } from '#core/messages/labels/property-groups.ts'
import { sourceText } from '#core/messages/labels/property-labels.ts'
import { CatalogResourceDisplayLabeler } from '#core/messages/labels/resource-labels.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import {
  type BindableProperty,
  collectOfferedProperties,
} from '#core/rows/binding-analysis/choices/bindable-properties.ts'
import { type FilledField, propertyChoices } from '#core/rows/binding-analysis/choices/property-choices.ts'
import type { StaticExpansionIssue } from '#core/rows/binding-analysis/fixed-values/static-values.ts'
import { aggregationVocabularyOf } from '#core/transforms/binding-checks/documents/aggregation-vocabulary.ts'
import { BindingExpression } from '#core/values/expressions/binding-expression.ts'
import type { ExpressionText } from '#core/values/expressions/call-arguments.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { Result } from '#core/values/result.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'

export type Bindings = readonly RuntimeValueBinding[]

type BindingChange = (bindings: Bindings) => Result<Bindings, StaticExpansionIssue | { readonly kind: string }>

/** The rows that a resource reads, as far as its fields can take something from them. */
export type RowProperties = {
  readonly hasRows: boolean
  readonly choicesFor: (field: FilledField) => readonly BindableProperty[]
  /** All that any field could take. */
  readonly offered: () => readonly BindableProperty[]
  readonly labelOf: (source: BindingSource) => string
  /** Of these, the one that holds what resources of the model are called. */
  readonly namingOf: (named: NamedEntry, choices: readonly BindableProperty[]) => BindableProperty | undefined
  /** The ids of rows that can be read, as the project has them now. */
  readonly idsAt: (mountPath: MountPath, project: Project) => readonly string[]
  /** For a list to choose from, in the same order. */
  readonly optionsOf: (properties: readonly BindableProperty[]) => readonly SearchableOption[]
  /** The formula with names. */
  readonly formulaText: (formula: ExpressionText) => string
}

/** What the rows of a form share: the model's fields, or those of an action's request. */
export type BindingEditing = {
  /** Names the action program to findings; absent for the model's fields. */
  readonly scope?: string | undefined
  readonly isEditable: boolean
  /** The model of which the field names an entry. */
  readonly namedModelOf: (field: Pick<FilledField, 'path' | 'type'>) => KvxResourceLocation | undefined
  /** An action takes what its request names. */
  readonly isTaken?: boolean
  readonly rows: RowProperties
  /** What the resource that an action refers to gives to the field. */
  readonly keyValues?: StaticObject | undefined
  readonly edit: (change: BindingChange) => void
  /** The other fields that a formula can use. */
  readonly parametersFor: (path: BindingParameterPath) => readonly FormulaParameter[]
}

export const BindingEditingContext = createContext<BindingEditing>({
  isEditable: false,
  namedModelOf: () => undefined,
  rows: {
    hasRows: false,
    choicesFor: () => [],
    offered: () => [],
    labelOf: () => '',
    namingOf: () => undefined,
    idsAt: () => [],
    optionsOf: () => [],
    formulaText: () => '',
  },
  edit: () => {},
  parametersFor: () => [],
})

/** The same object while the resource reads the same rows, whatever it binds. */
export function useRowProperties(resource: MasterDataResource): RowProperties {
  const t = useTranslate()
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const { ownMountPath, parent } = resource
  // biome-ignore lint/correctness/useExhaustiveDependencies: neither rows nor bindings have a say in it
  return useMemo(
    () => rowPropertiesOf({ resource, bound: requirePackageRevision(project, pkg) }, { catalog, t }),
    [t, project.structure, pkg.id, catalog, ownMountPath, parent],
  )
}

export function rowPropertiesOf(
  reader: { readonly resource: MasterDataResource; readonly bound: ProjectPackage },
  { catalog, t }: { readonly catalog: Catalog; readonly t: Translate },
): RowProperties {
  const { resource, bound } = reader
  const labeler = CatalogResourceDisplayLabeler.of(bound, catalog, t)
  return {
    hasRows: bound.resolveEffectiveMountPath(resource) !== undefined,
    choicesFor: (field) => propertyChoices(field, reader),
    offered: () => collectOfferedProperties(resource, bound),
    labelOf: (source) => sourceText(source, reader, t),
    namingOf: (named, choices) => namingProperty({ ...named, catalog }, choices, reader),
    idsAt: (mountPath, present) => rowIdsAt(requirePackage(present, bound.pkg.id), mountPath) ?? [],
    optionsOf: (properties) => DomainPropertyDropdownModel.build(properties, reader, { labeler, t }),
    formulaText: (formula) => BindingExpression.renderNames(formula, () => aggregationVocabularyOf(bound)),
  }
}
