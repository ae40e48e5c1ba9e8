/*
 * Builds the package command that sets or clears transforms on the action properties of one
 * extending type. The changes are applied to the type's collection in the order given, each on the
 * result of the one before, and the first refusal drops them all. The finished collection goes
 * back into the type through withDomainType, which hands on the edited package.
 */
import {
  ActionPropertyTransform,
  type ActionPropertyTransformMode,
} from '#core/model/domain-types/actions/action-property-transform.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import { typedValidationError } from '#core/values/errors/application-error.ts'
import { restoreFailureOf } from '#core/values/errors/application-error-mapping.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type DomainTypeCommand, withDomainType } from './command-input.ts'

/** What fills one action property; nothing leaves the property as the source has it. */
export type ActionPropertyTransformChange = {
  readonly targetPropertyId: PropertyId
  readonly transform: {
    /** In its stored form. Transform and arguments may still be missing. */
    readonly invocation: unknown
    readonly mode: ActionPropertyTransformMode
  } | null
}

type TransformsToUpdate = {
  readonly typeId: DomainTypeId
  /** Properties that it does not name stay as they are. */
  readonly transforms: readonly ActionPropertyTransformChange[]
}

export const updateActionPropertyTransformsInPackage =
  ({ typeId, transforms }: TransformsToUpdate): DomainTypeCommand =>
  ({ pkg }) => {
    const edited = withDomainType(pkg, typeId, (type) => {
      // A local type is refused before the changes are read, so even an empty list fails for it.
      if (type.kind === 'local') {
        return Result.failure(
          typedValidationError({ field: 'typeName', code: 'domainType.actionTransformsRequireOverlay' }),
        )
      }
      let actionPropertyTransforms = type.actionPropertyTransforms
      for (const { targetPropertyId, transform } of transforms) {
        if (transform === null) {
          actionPropertyTransforms = actionPropertyTransforms.withRemovedKeys([targetPropertyId])
          continue
        }
        // The invocation arrives as unknown and is judged here. A refusal is wrapped with the
        // package and type IDs, because the inner error alone does not say where the input
        // belongs.
        const created = ActionPropertyTransform.create(targetPropertyId, transform.invocation, transform.mode)
        if (created.kind === 'failure') {
          const declaration = { packageId: pkg.id, domainTypeId: typeId }
          const failure = restoreFailureOf(created.error)
          return Result.failure(
            typedValidationError({
              field: 'actionPropertyTransforms',
              code: 'domainType.actionTransformsInvalid',
              cause: { kind: 'actionPropertyTransformsInput', type: declaration, failure },
            }),
          )
        }
        // Skipping a transform that is already held leaves the collection object as it was;
        // actions.test.ts expects the very same project back after such a repeat.
        if (actionPropertyTransforms.holds(created.value)) continue
        actionPropertyTransforms = actionPropertyTransforms.withUpserted(created.value, targetPropertyId)
      }
      return Result.success(withMembers(type, { actionPropertyTransforms }))
    })
    return Result.map(edited, (edit) => ({ edit, result: undefined }))
  }
