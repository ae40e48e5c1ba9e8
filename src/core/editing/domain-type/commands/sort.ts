/*
 * Builds a command that stores a new row order on a type, provided the sort key can order rows.
 * The key is looked up among the effective properties of the resolved type, and an unusable key
 * gives a failure instead of an edit.
 */
import { setSort } from '#core/model/domain-types/domain-type-edits.ts'
import { DomainTypeSort } from '#core/model/domain-types/domain-type-sort.ts'
import { classifySortKey } from '#core/model/domain-types/properties/held-properties.ts'
import { typedValidationError } from '#core/values/errors/application-error.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type DomainTypeCommand, resolvedTypeOf, withDomainType } from './command-input.ts'

/** The order in which the rows of the type are shown. */
export const setDomainTypeSortInProject =
  ({ typeId, sort }: { readonly typeId: DomainTypeId; readonly sort: DomainTypeSort }): DomainTypeCommand =>
  (context) => {
    const edited = withDomainType(context.pkg, typeId, (type) => {
      const { effectiveProperties } = resolvedTypeOf(context, typeId)
      // Sorting by id needs no property and passes at once; for a property the reason is either
      // sortable or what goes into the error.
      const reason = sort.kind === 'id' ? 'sortable' : classifySortKey(effectiveProperties, sort.propertyId)
      if (sort.kind === 'id' || reason === 'sortable') {
        return Result.success(setSort(type, DomainTypeSort.forDomainType(sort)))
      }
      const { propertyId } = sort
      // A key that matches no effective property has no name, so the message falls back to its id.
      const propertyName = effectiveProperties.byId.get(propertyId)?.name ?? propertyId
      const cause = {
        kind: 'invalidSortKey',
        type: { packageId: context.pkg.id, domainTypeId: typeId },
        propertyId,
        reason,
      }
      return Result.failure(
        typedValidationError({ field: 'sort', code: 'invalidSortKey', cause, context: { propertyName } }),
      )
    })
    return Result.map(edited, (edit) => ({ edit, result: undefined }))
  }
