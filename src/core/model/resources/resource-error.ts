import { ActionProgramIssue } from '#core/model/bindings/checks/program-structure.ts'
import type { ResourceId } from '#core/model/references/parent-ref.ts'
import type { CoreError } from '#core/values/errors/core-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { ProgramScope } from './master-data/program-scopes.ts'
import type { ZuqMountError } from './master-data/zuq-mount-link.ts'

/** A fault of a master data resource beside those of its model bindings. */
export type ResourceStructuralError =
  | { readonly code: 'duplicateActionPropertyGroup'; readonly propertyName: KvxPropertyName }
  | {
      readonly code: 'actionPropertyRootConflict'
      readonly propertyName: KvxPropertyName
      /** The model binding that fills the property too. */
      readonly parameterName: string
    }
  | { readonly code: 'actionProgramIssue'; readonly scope: ProgramScope; readonly cause: ActionProgramIssue }
  | ZuqMountError

export const ResourceStructuralError = {
  /** What is merely unfinished can be saved; what contradicts itself cannot. */
  blocksSave(error: ResourceStructuralError): boolean {
    switch (error.code) {
      case 'actionProgramIssue':
        return ActionProgramIssue.blocksSave(error.cause)
      case 'zuqMountEmptyField':
        return false
      case 'duplicateActionPropertyGroup':
      case 'actionPropertyRootConflict':
      case 'zuqMountInvalidName':
      case 'duplicateZuqKeyMapping':
      case 'duplicateZuqMountParameterName':
        return true
      default:
        return assertNever(error)
    }
  },

  /** Master data is never built from a faulty resource, also when the fault could be saved. */
  blocksBuild: (_error: ResourceStructuralError): boolean => true,
}

/** The resource would be an ancestor of itself. */
export type ResourceParentCycle = {
  readonly kind: 'resourceParentCycle'
  readonly resourceId: ResourceId
  readonly parentId: ResourceId
}

/** A resource or its collection refused an edit. */
export type ResourceError = CoreError | ResourceParentCycle
