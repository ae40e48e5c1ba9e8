import type { PackageRef } from '#core/model/packages/package.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'

/** The type of a property is unfinished, or leads nowhere. */
export type TypeDefinitionError =
  | { readonly kind: 'enumEmpty' | 'enumDuplicate' | 'refTargetUnset' }
  | {
      readonly kind: 'inlineMemberEnumEmpty' | 'inlineMemberTargetUnset'
      /** Down from the property. */
      readonly memberPath: readonly { readonly propertyId: PropertyId; readonly propertyName: PropertyName }[]
    }
  | {
      readonly kind: 'refTargetUnreachable'
      readonly targetTypeId: DomainTypeId
      /** The package that has the type, when another one does. */
      readonly definerPackage?: PackageRef
      /** Only for a member of inline elements. */
      readonly memberPath?: readonly { readonly propertyId: PropertyId; readonly propertyName: PropertyName }[]
    }

/** The same with the property of the type in which it stands. */
export type PropertyDefinitionError = TypeDefinitionError & {
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
}
