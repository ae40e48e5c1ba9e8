import type { Catalog } from '#core/catalog/catalog.ts'
import { CatalogBindingFilter } from '#core/catalog/schema/requirement-resolution.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { conditionContributors } from '#core/rows/binding-analysis/hidden-fields.ts'
import { modelRowSchema } from '#core/transforms/binding-checks/schema/model-binding-validation.ts'
import type { ResourceEdit } from './edited-fields.ts'

/**
 * The edited resource without values that a choice of this edit has hidden. A draft keeps them, so that whoever looks at
 * another choice and goes back has lost nothing.
 */
export function withoutHiddenValues(
  { base, edited }: ResourceEdit<MasterDataResource>,
  catalog: Catalog,
): MasterDataResource {
  const schema = modelRowSchema(catalog, edited.location)
  if (schema.kind === 'failure') return edited
  const filterOf = ({ declaredBindings, resourceLinks }: MasterDataResource) =>
    CatalogBindingFilter.of(schema.value.properties, conditionContributors(declaredBindings, resourceLinks.zuqMounts))
  const [before, after] = [filterOf(base), filterOf(edited)]
  const stored = new Set<string>(base.declaredBindings.toArray().map(({ parameterName }) => parameterName))
  // What was hidden before stays as others have left it.
  const isKept = ({ parameterName }: { readonly parameterName: string }) =>
    after.isSent(parameterName) || (stored.has(parameterName) && !before.isSent(parameterName))
  const kept = edited.declaredBindings.toArray().filter(isKept)
  return kept.length === edited.declaredBindings.size
    ? edited
    : { ...edited, declaredBindings: ValueBindingCollection.of(kept) }
}
