/*
 * Judges an element projection, which picks elements by the values of some fields and copies
 * others. Each selector is graded on its own by `gradeSelector`; then the selectors are judged
 * together for whether they tell elements apart. For that, the comparable fields that the element
 * model shares with a master model form the identity: they may not be copied and, where required,
 * must be selected. Grades and identity issues are returned side by side, so neither hides the
 * other.
 */
import type { ModelCatalog, ModelProperty } from '#core/catalog/models/model-catalog.ts'
import { evaluateCatalogFieldRequirements } from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import { CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import type { CatalogValueIssue } from '#core/catalog/values/catalog-value-issues.ts'
import { validateStaticValue } from '#core/catalog/values/static-value-fit.ts'
import {
  ElementProjectionBinding,
  type ElementProjectionEntry,
  type ElementSelector,
} from '#core/model/bindings/user-data/element-projection-binding.ts'
import { INDETERMINATE } from '#core/values/conditions/condition-evaluation.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'

/** Whether generated code can tell by a selector which elements are meant. */
export type SelectorGrade = { readonly selector: ElementSelector } & (
  | { readonly kind: 'fieldMissing' | 'unsupported' }
  | { readonly kind: 'valueIncompatible' | 'scalar'; readonly field: ModelProperty }
  | { readonly kind: 'enum'; readonly name: string }
)

/** Why an entry may pick several elements, or elements that change. */
type ProjectionIdentityIssue = {
  readonly kind:
    | 'duplicateSelectorField'
    /** The field tells the elements apart, so that copying it gives no news. */
    | 'identitySourceProjected'
    | 'incompleteIdentity'
  /**
   * The field that is repeated, copied or left unselected, according to the kind.
   */
  readonly field: KvxPropertyName
}

type ElementProjectionEvaluation = {
  /** In the order of the selectors. */
  readonly selectors: readonly SelectorGrade[]
  readonly identityIssues: readonly ProjectionIdentityIssue[]
}

export function evaluateElementProjectionEntry({
  entry,
  elementModel,
  masterModels,
}: {
  readonly entry: ElementProjectionEntry
  readonly elementModel: ModelCatalog
  /** Their entries say which elements there are. */
  readonly masterModels: readonly ModelCatalog[]
}): ElementProjectionEvaluation {
  const selectors = entry.selectors.map((selector) => gradeSelector(elementModel, selector))
  const duplicate = ElementProjectionBinding.duplicateSelectorField(entry)
  // A repeated field ends the identity check here, because `identityIssueOf` keeps one value per
  // field and would go by the last one.
  if (duplicate !== undefined) {
    return { selectors, identityIssues: [{ kind: 'duplicateSelectorField', field: duplicate }] }
  }
  // Each master yields at most one issue, and the empty list drops those that yield none.
  const issues = masterModels.flatMap((master) => identityIssueOf(entry, elementModel, master) ?? [])
  // Masters with the same fields raise the same issue, so kind and field form the key: two masters
  // that both miss `week` leave a single `incompleteIdentity/week`.
  const distinct = new Map(issues.map((issue) => [`${issue.kind}/${issue.field}`, issue]))
  return { selectors, identityIssues: [...distinct.values()] }
}

export function gradeSelector(elementModel: ModelCatalog, selector: ElementSelector): SelectorGrade {
  const { fieldName, value } = selector
  const field = elementModel.getProperty(fieldName)
  if (field === undefined) return { kind: 'fieldMissing', selector }
  const issue = validateStaticValue(value, field)
  // Has to come before the general test below, which would otherwise call the value incompatible:
  // 1e39 for a `float32` is `unsupported`.
  if (issue !== undefined && isTooLargeForFloat(issue)) return { kind: 'unsupported', selector }
  // The backend may know members that this catalog lacks.
  if (issue !== undefined && issue.kind !== 'notEnumValue') return { kind: 'valueIncompatible', selector, field }
  // A value can be valid for its field and still be impossible to compare: `['a']` fits `tags`,
  // yet the selector is `unsupported`.
  if (!isComparable(field)) return { kind: 'unsupported', selector }
  if (!CatalogTypedField.declaresEnumValues(field)) return { kind: 'scalar', selector, field }
  // An enum grade hands the value on as a name, which only text can supply.
  return typeof value === 'string' ? { kind: 'enum', selector, name: value } : { kind: 'unsupported', selector }
}

const isTooLargeForFloat = (issue: CatalogValueIssue): boolean =>
  issue.kind === 'primitiveInvalid' && issue.issue.kind === 'float32OutOfRange'

/** Single values and names of other entries can be compared, lists and models cannot. */
const isComparable = ({ parsedType }: ModelProperty): boolean =>
  CatalogTypeParser.scalarOrRefPrimitive(parsedType) !== undefined

/** The fields that an element shares with its master tell it apart from the others. */
function identityIssueOf(
  { selectors, projections }: ElementProjectionEntry,
  elementModel: ModelCatalog,
  masterModel: ModelCatalog,
): ProjectionIdentityIssue | undefined {
  // The field must be comparable in both models, so a shared list such as `tags` does not join the
  // identity. If nothing is shared the set stays empty and no issue arises.
  const identityFields = new Set(
    elementModel.getPropertyEntries().flatMap(([name, field]) => {
      const masterField = masterModel.getProperty(name)
      return masterField !== undefined && isComparable(field) && isComparable(masterField) ? [name] : []
    }),
  )
  // Tested before completeness, and only the first copied field is reported, so an entry that also
  // leaves an identity field unselected shows just this issue.
  const projected = projections.find(({ fieldName }) => identityFields.has(fieldName))
  if (projected !== undefined) return { kind: 'identitySourceProjected', field: projected.fieldName }
  const selected = new Map(selectors.map(({ fieldName, value }) => [fieldName, value]))
  const fields = elementModel.getPropertyEntries().map(([name, { requirement }]) => ({ name, requirement }))
  // A requirement may hang on other fields, so it is evaluated with the selected values, and a
  // field without a selector counts as indeterminate. With `kind` set to `day` the condition of
  // `week` is false; with `week` it is `always` required and reported unless selected.
  const missing = evaluateCatalogFieldRequirements(fields, ({ name }) => selected.get(name) ?? INDETERMINATE).find(
    ({ name, requirement }) => identityFields.has(name) && requirement.kind === 'always' && !selected.has(name),
  )
  return missing && { kind: 'incompleteIdentity', field: missing.name }
}
