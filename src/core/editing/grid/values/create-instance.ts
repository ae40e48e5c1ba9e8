/*
 * Builds one new authored row from the property texts and values of a new grid row. The type must
 * be ready for writing and must know the properties named; a single unknown one fails the whole
 * row. What passes goes to the model, whose own refusal is mapped to the common error type.
 */
import type { GridNewRow } from '#core/editing/grid/grid-payload.ts'
import { AuthoredDomainInstance } from '#core/model/instances/instance-records.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InstanceTypeContext } from '#core/rows/identity/instance-type-resolution.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { sourceReadinessError, unknownEditedPropertyError } from './row-type-errors.ts'

/**
 * The type is what the row is stored under, while the context supplies the properties and the
 * readiness check.
 */
type RowToCreate = Pick<GridNewRow, 'rowKey' | 'values'> & {
  readonly context: InstanceTypeContext
  readonly type: PackageTypeKey
  readonly id: DomainTypeInstanceId
}

/** One row, without regard to others. A property without a value is left out. */
export function createInstance({
  context,
  type,
  id,
  rowKey,
  values,
}: RowToCreate): Result<AuthoredDomainInstance, ApplicationError> {
  const error = sourceReadinessError(context)
  if (error !== undefined) return Result.failure(error)
  // Widened to string keys so that raw text can be looked up; the id that goes on is the one of
  // the property found.
  const properties: ReadonlyMap<string, { readonly id: PropertyId }> =
    context.snapshot.resolved.effectiveProperties.byId
  const known = Result.traverse(
    Object.entries(values),
    ([text, value]): Result<readonly [PropertyId, StaticValue], ApplicationError> => {
      const property = properties.get(text)
      return property === undefined
        ? Result.failure(unknownEditedPropertyError(text))
        : Result.success([property.id, value])
    },
  )
  // Empty values are dropped only after the lookup, so an unknown property fails even with null.
  // For known a and b, the values a=1 and b=null give a row with a alone.
  return Result.flatMap(known, (entries) =>
    Result.mapError(
      AuthoredDomainInstance.create({
        type: { packageId: type.packageId, domainTypeId: type.domainTypeId },
        id,
        rowKey,
        values: entries.filter(([, value]) => value !== null),
      }),
      toApplicationError,
    ),
  )
}
