/*
 * Strips from an edited resource what its own choices have put out of use. Visibility is worked
 * out twice, for the base and for the edited revision, and only the difference between them is
 * removed. Bindings and mounts are filtered first, then the actions of the remaining resource.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { CatalogBindingFilter } from '#core/catalog/schema/requirement-resolution.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import {
  conditionContributors,
  type HiddenFields,
  staticallyHiddenModelFields,
} from '#core/rows/binding-analysis/hidden-fields.ts'
import { modelRowSchema } from '#core/transforms/binding-checks/schema/model-binding-validation.ts'
import { withoutActions } from './action-keys.ts'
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
  // Without a schema nothing can be told to be hidden, so everything stays.
  if (schema.kind === 'failure') return edited
  // Bindings and mounts decide the conditions, so each revision needs a filter of its own.
  const filterOf = ({ declaredBindings, resourceLinks }: MasterDataResource) =>
    CatalogBindingFilter.of(schema.value.properties, conditionContributors(declaredBindings, resourceLinks.zuqMounts))
  const [before, after] = [filterOf(base), filterOf(edited)]
  // What was hidden before stays as others have left it.
  const keptFrom = (stored: readonly Named[]) => {
    const names = new Set(stored.map(nameOf))
    // A hidden value stays only if the base had it and hid it too. One that was sent before goes,
    // and so does one that this edit has added to a hidden field.
    return ({ parameterName }: Named) =>
      after.isSent(parameterName) || (names.has(parameterName) && !before.isSent(parameterName))
  }
  const [hiddenBefore, hidden] = [hiddenFieldsOf(base, catalog), hiddenFieldsOf(edited, catalog)]
  const { declaredBindings, resourceLinks } = edited
  const bindings = declaredBindings.toArray().filter(keptFrom(base.declaredBindings.toArray()))
  const zuqMounts = resourceLinks.zuqMounts.filter(keptFrom(base.resourceLinks.zuqMounts))
  // Filtering only removes, so equal lengths mean that nothing went and the same object can be
  // passed on.
  const isSame = bindings.length === declaredBindings.size && zuqMounts.length === resourceLinks.zuqMounts.length
  const kept = isSame
    ? edited
    : {
        ...edited,
        declaredBindings: ValueBindingCollection.of(bindings),
        resourceLinks: { ...resourceLinks, zuqMounts },
      }
  // For actions the field alone decides: one hidden in both revisions stays, even if the base had
  // no action there.
  return withoutActions(kept, (name) => hidden.has(name) && !hiddenBefore.has(name))
}

type Named = { readonly parameterName: string }

const nameOf = ({ parameterName }: Named): string => parameterName

const hiddenFieldsOf = (
  { location, declaredBindings, resourceLinks: { zuqMounts } }: MasterDataResource,
  catalog: Catalog,
): HiddenFields => staticallyHiddenModelFields({ catalog, location, declaredBindings, zuqMounts })
