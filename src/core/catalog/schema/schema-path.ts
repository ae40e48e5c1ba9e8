/*
 * Follows the steps of a property path through resolved slots, one level of inner models at a
 * time, until it reaches a slot or the first step that does not fit. `resolvePathInOwner` does the
 * walk and also tells which model holds the slot found. The other two functions build on it and
 * return less: one drops the owner, the other drops the reason for a failure as well.
 */
import { invariantViolation } from '#core/values/invariant.ts'
import { type BindingParameterPath, type PathStep, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { CatalogSchemaSlot, type CatalogSchemaType, type InnerModelSchemaType } from './schema-type.ts'

/** The first step at which a path leaves the schema. */
export type SchemaPathFailure =
  | { readonly kind: 'propertyNotFound'; readonly stepName: string; readonly parentPath: string }
  | {
      readonly kind: 'notArray'
      readonly stepName: string
      readonly index: number
      readonly actualKind: CatalogSchemaType['kind']
    }
  | {
      readonly kind: 'notInnerModel'
      readonly stepName: string
      readonly index?: number
      readonly actualKind: CatalogSchemaType['kind']
    }

type ResolvedSchemaPath = {
  readonly property: CatalogSchemaSlot
  /** The inner model that holds the property; absent at the top level. */
  readonly owner?: InnerModelSchemaType
}

/** Walks a path through resolved slots. */
function resolvePathInOwner(
  slots: readonly CatalogSchemaSlot[],
  steps: readonly PathStep[],
): Result<ResolvedSchemaPath, SchemaPathFailure> {
  // Undefined while the walk is still at the top level, where names are looked up in `slots`
  // instead of in a model.
  let owner: InnerModelSchemaType | undefined
  for (const [position, { name: stepName, index }] of steps.entries()) {
    const found = (owner?.properties ?? slots).find(({ name }) => name === stepName)
    if (found === undefined) {
      // The steps already passed, without the failing one: for `rewards[0].count` this is
      // `rewards[0]`, and for a failure at the first step it is empty.
      const parentPath = PropertyPath.formatSteps(steps.slice(0, position))
      return Result.failure({ kind: 'propertyNotFound', stepName, parentPath })
    }
    let property = found
    if (index !== undefined) {
      if (found.type.kind !== 'array') {
        return Result.failure({ kind: 'notArray', stepName, index, actualKind: found.type.kind })
      }
      // One index takes off one array level, so the checks below and the caller see the type of
      // the element, not of the list.
      property = CatalogSchemaSlot.withType(found, found.type.elementType)
    }
    // Tested before the kind of the type, because a path may end at any type, but only an inner
    // model can be entered by a further step.
    if (position === steps.length - 1) return Result.success({ property, owner })
    if (property.type.kind !== 'innerModel') {
      return Result.failure({ kind: 'notInnerModel', stepName, index, actualKind: property.type.kind })
    }
    owner = property.type
  }
  // Every pass of the loop that is not the last either fails or enters a model, and the last one
  // returns, so this is reached only without steps.
  return invariantViolation('Invariant violation: empty property path')
}

export const CatalogSchemaProperty = {
  resolvePath: (
    slots: readonly CatalogSchemaSlot[],
    steps: readonly PathStep[],
  ): Result<CatalogSchemaSlot, SchemaPathFailure> =>
    Result.map(resolvePathInOwner(slots, steps), ({ property }) => property),

  resolvePathInOwner,

  /** Nothing when the path leads out of the schema. */
  resolvePathString: (slots: readonly CatalogSchemaSlot[], path: BindingParameterPath): CatalogSchemaSlot | undefined =>
    Result.valueOrUndefined(
      CatalogSchemaProperty.resolvePath(slots, PropertyPath.fromBindingParameterPath(path).segments),
    ),
}
