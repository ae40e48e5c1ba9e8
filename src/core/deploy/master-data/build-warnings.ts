import type {
  BindingExpansionWarning,
  RowJsonWarning,
  RowsWithoutParentWarning,
  WarnedFieldPlace,
} from '#core/deploy/expansion/expansion-warnings.ts'
import type { RowScopeWarning, WarningRowSource } from '#core/deploy/reads/read-warnings.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { ZuqAssemblyIssue } from '#core/rows/binding-analysis/zuq-keys/zuq-key-assembly.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { BindingSlotIssue } from '#core/transforms/binding-checks/binding-slot-issue.ts'
import type { MasterDataChildDrop } from '#core/transforms/binding-checks/resources/array-elements.ts'
import type { ActionValueIssue } from '#core/transforms/requests/request-issues.ts'
import type { FieldFill } from '#core/transforms/resource-facts/field-sources/field-source.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { InlineElementMountPath } from '#core/values/paths/mount-path.ts'

type OfResource = { readonly resourceId: MasterDataResourceId }
type OfModel = OfResource & { readonly modelName: KvxModelName }
type OfElement = { readonly elementName: string }
/** Only for a resource that reads rows. */
type OfRow = { readonly instanceId?: MountedRowId }

/** Why a resource gets no keys of the one that it refers to. */
export type ResourceKeySkipReason =
  | { readonly reason: 'targetModelNotInCatalog'; readonly targetModel: KvxResourceLocation }
  | { readonly reason: 'unresolvedKeys'; readonly keyNames: readonly string[] }
  | { readonly reason: 'targetResolverFailed'; readonly error: ApplicationError }
  | { readonly reason: 'sourceUnresolved'; readonly mount: InlineElementMountPath }
  | {
      readonly reason: 'entryTypeMismatch' | 'noAncestorMountsType' | 'ambiguousAncestors'
      readonly rowId: MountedRowId
      readonly keyName: string
      readonly mountType: WarningRowSource
    }
  | { readonly reason: 'instanceValueMissing'; readonly instanceId: MountedRowId; readonly keyName: string }

/** References between backend resources that stay empty. */
export type ResourceKeyWarning =
  | (OfModel & { readonly kind: 'resourceKeyResolutionSkipped' } & ResourceKeySkipReason)
  | (OfModel & {
      readonly kind: 'zuqKeyParentKeyResolutionSkipped'
      readonly propertyName: KvxPropertyName
      readonly keyName: string
    })
  | (OfModel & { readonly kind: 'zuqAssemblySkipped' } & ZuqAssemblyIssue)

type PrimitiveArray = OfElement & {
  readonly elementType: string
  readonly parentResourceId: MasterDataResourceId
  readonly parentModel: KvxResourceLocation
  readonly parentInstanceId?: MountedRowId
}

/** Elements that the backend asks for and the rows don't give, or not as it asks for them. */
export type ElementWarning =
  | (OfElement & {
      readonly kind: 'serviceMismatch'
      readonly elementType: string
      readonly expectedService: KvxServiceName
      readonly actualService: KvxServiceName
    })
  | (OfElement & {
      readonly kind: 'noResourceForElement'
      readonly elementType: string
      /** Absent for a list at the top. */
      readonly parentResourceId?: MasterDataResourceId
    })
  | RowJsonWarning
  | (OfResource & OfElement & OfRow & { readonly kind: 'actionValueInvalid'; readonly issue: ActionValueIssue })
  | (PrimitiveArray & { readonly kind: 'primitiveArrayTypeMismatch' })
  | (PrimitiveArray & {
      readonly kind: 'primitiveArrayMissing'
      readonly minimumItems: number
      /** Absent when there is no list at all. */
      readonly actualLength?: number
      readonly fieldFill: FieldFill
    })
  | (OfResource &
      OfElement &
      OfRow & {
        readonly kind: 'requiredFieldMissing'
        readonly model: KvxResourceLocation
        readonly fieldName: string
      } & WarnedFieldPlace)

/** Of a namespace or what stands beside its master data. The catalog may ask for more than the backend does. */
type RequiredPropertiesWarning = OfResource & {
  readonly kind: 'requiredPropertiesMissing'
  /** In the order of the model, as in "notification.gateway". */
  readonly fieldPaths: readonly string[]
}

/** Each stands for one cause; those of the expansion name their resource here. */
export type MasterDataBuildWarning =
  | (BindingExpansionWarning & OfResource & Partial<OfElement>)
  | (BindingSlotIssue & OfResource)
  | RowScopeWarning
  | RowsWithoutParentWarning
  | ResourceKeyWarning
  | ElementWarning
  | RequiredPropertiesWarning
  | MasterDataChildDrop
