import type { ZuqRefValueIssue } from '#core/catalog/values/zuq-keys.ts'
import type { DiagnosticMountLabel } from '#core/model/canonical-types/mount-labels.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataBindingScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { ArrayMembershipBlocker } from '#core/rows/binding-access/array-membership-adoption.ts'
import type { BindingSourceIssue, NameTaken } from '#core/rows/binding-analysis/sources/source-issues.ts'
import type { BindingDirection, UnwrittenReason } from '#core/rows/binding-analysis/type-grade.ts'
import type { ListedParents } from '#core/rows/row-scopes/listed-parents.ts'
import type { RowScopeIssue } from '#core/rows/row-scopes/row-scope-issue.ts'
import type { TransformValidationError } from '#core/transforms/transform-checks/transform-validation-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxModelName, KvxServiceName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type {
  ActionTransformId,
  DomainTypeInstanceId,
  InlineElementId,
  MasterDataResourceId,
  PackageId,
  PropertyId,
} from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** Where in a resource a parameter stands. */
export type ParameterPlace = {
  /** A field name, or a path of names and indexes below one. */
  readonly parameterName: string
  /** The action property whose program holds the binding. */
  readonly actionProperty?: string
  /** The call of a program with several. */
  readonly entryIndex?: number
}

type DataKind = { readonly dataKind: 'masterData' | 'userData' }

/** The row whose values stand for those of all rows. */
type SampleRow = { readonly row: DomainTypeInstanceId | InlineElementId }

/** Names the binding of the model in which a mount is written, as far as it is known. */
type MountProvenance = { readonly bindingSite?: 'modelBindings'; readonly sourceKey?: string }

type SourceUnresolvable =
  | {
      readonly reason: 'differentMountPath'
      readonly sourceMount: MountPath
      /** Absent when the resource has none. */
      readonly currentMount?: MountPath
    }
  | {
      readonly reason: 'refChainInvalid' | 'parentProviderInvalid'
      readonly issue: Extract<BindingSourceIssue, { readonly kind: 'refChainInvalid' | 'parentProviderInvalid' }>
    }
  | { readonly reason: 'parentMissing' }
  | ({ readonly reason: 'propertyMissing' } & NameTaken)
  | ({ readonly reason: 'mountPathUnresolvable' } & MountProvenance)

type SourceStateFields = {
  readonly bindingSourceUnresolvable: SourceUnresolvable
  readonly zuqFormatMismatch: ZuqRefValueIssue
  readonly requiredValueNullInSampleRow: SampleRow
  readonly timestampValueIncompatible: SampleRow
  readonly emptyRequiredPropertyValue: Partial<SampleRow>
  readonly transformNotFound: {
    readonly transformPackageId: PackageId
    readonly transformId: ActionTransformId
    readonly reason: 'packageNotInDependencyClosure' | 'transformNotFoundInPackage'
  }
}

/** The source of a binding, or the value that it gives a sample row, is doubtful. */
export type SourceStateWarning = ParameterPlace &
  {
    [Code in keyof SourceStateFields]: {
      readonly kind: 'sourceStateWarning'
      readonly code: Code
    } & SourceStateFields[Code]
  }[keyof SourceStateFields]

type ParentFacts = {
  readonly bindingName: string
  readonly parentResourceId: MasterDataResourceId
  readonly parentModel: KvxResourceLocation
  /** Resources that read the rows of the parent's mount because they have none of their own. */
  readonly mountInheritors: readonly MasterDataResourceId[]
}

/** Why the rows that a resource's bindings read through its parents are not there. */
export type ParentProviderIssue =
  | { readonly reason: 'mountPathRequired'; readonly bindingName: string }
  | {
      readonly reason: 'parentResourceNotFound'
      readonly bindingName: string
      readonly parentResourceId: MasterDataResourceId
    }
  | ({
      readonly reason: 'parentMissingMountPath' | 'parentNonLocalMountPath'
      readonly expectedType?: DiagnosticMountLabel
    } & ParentFacts)
  | ({
      readonly reason: 'parentMountTypeMismatch'
      readonly actualType: DiagnosticMountLabel
      readonly expectedType: DiagnosticMountLabel
    } & ParentFacts)

type OnActionProperty = { readonly actionProperty?: string }

/** What the analysis of a master data resource finds before its bindings are judged one by one. */
type DiagnosticFields = {
  readonly mountPathUnresolved: {
    /** The resource from which the mount is inherited. */
    readonly mountOwner?: MasterDataResourceId
  }
  readonly rowScopeUnresolvable: { readonly issue: RowScopeIssue }
  readonly listedParents: ListedParents
  readonly arrayElementLocationMismatch: {
    readonly actualModel: KvxResourceLocation
    readonly parentProperty: string
    readonly expectedModels: readonly KvxResourceLocation[]
  }
  readonly arrayElementParentPropertyUnresolved: {
    readonly parentModel: KvxResourceLocation
    readonly parentProperty: string
    readonly reason: 'propertyMissing' | 'noChildModel'
  }
  readonly zuqFieldMountIncompatible: {
    readonly zuqPropertyName: string
    readonly mountedResourceRefKey: string
  }
  readonly resourceRefUnresolved: { readonly resourceRefKey: string }
  readonly actionSchemaUnavailable:
    | { readonly reason: 'modelSchemaUnresolved'; readonly model: KvxResourceLocation }
    | { readonly reason: 'actionSchemaUnresolved'; readonly actionName: UnverifiedKvxActionName }
  readonly actionPropertyModelUnresolved: KvxResourceLocation
  readonly bindingSourceUnresolvable: OnActionProperty & {
    readonly parameterName: string
    readonly issue: BindingSourceIssue
    /** The mount that a person wrote for the binding. */
    readonly authoredMount?: { readonly sourceKey: string }
    readonly modelSourceKey?: string
  }
}

type WarningFields = DiagnosticFields & {
  readonly externalBindingContextUnavailable: ParentProviderIssue & { readonly scope: MasterDataBindingScope }
  readonly arrayMembershipUnadopted: { readonly blocker: ArrayMembershipBlocker }
  readonly existencePropertyMayBeIncompatible: {
    readonly propertyId: PropertyId
    readonly cause: ExistencePropertyIssue
  }
  readonly resourceRefRequired: unknown
  readonly resourceRefTargetServiceMismatch: OnActionProperty & {
    readonly targetService: KvxServiceName
    readonly actionService: KvxServiceName
  }
  readonly resourceRefTargetLineageMismatch: OnActionProperty & {
    readonly targetService: KvxServiceName
    readonly targetModel: KvxModelName
    readonly actionService: KvxServiceName
    readonly actionModel: KvxModelName
  }
  readonly resourceRefInvalidKeyBinding: OnActionProperty & { readonly keyName: string }
  readonly resourceRefTargetModelNotInCatalog: {
    readonly targetService: KvxServiceName
    readonly targetModel: KvxModelName
  }
}

/** Why a property cannot tell whether the player has the record. */
export type ExistencePropertyIssue =
  | { readonly kind: 'mountMissing' | 'propertyNotFound' }
  | { readonly kind: 'mountUnresolved'; readonly mount: DiagnosticMountLabel }
  | { readonly kind: 'propertyNotBool'; readonly propertyName: string }

type FindingsOf<Fields> = { [Code in keyof Fields]: { readonly code: Code } & Fields[Code] }[keyof Fields]

export type ResourceDiagnostic = FindingsOf<DiagnosticFields>

/** About the resource rather than one of its bindings. */
export type ResourceWarning = { readonly kind: 'resourceWarning' } & FindingsOf<WarningFields>

export type TransformValidationWarning = ParameterPlace & {
  readonly kind: 'transformValidationWarning'
  readonly transformError: TransformValidationError
  readonly transformSeverity: 'error' | 'warning'
  readonly blocksGeneration: boolean
}

/** Belongs to one parameter. */
export type ParameterBindingWarning =
  | SourceStateWarning
  | TransformValidationWarning
  /** A field that is always required has no binding, or one that leaves it out. */
  | (ParameterPlace & DataKind & { readonly kind: 'requiredPropertyMissing' | 'requiredPropertySkipped' })
  /** The value is converted on its way. */
  | (ParameterPlace &
      DataKind & {
        readonly kind: 'typeCompatibilityWarning'
        readonly direction: BindingDirection
        readonly reason: UnwrittenReason
        readonly sourcePropertyName?: string
      })
  /** The mounted type has no such action property. */
  | (ParameterPlace & { readonly kind: 'orphanActionProperty' })
  /** A request names one player for everybody, in place of the one for whom the action runs. */
  | (ParameterPlace & { readonly kind: 'fixedUser'; readonly user: string })
  /** No loader gives the parameter a default, so the fixed value is dropped. */
  | (ParameterPlace & { readonly kind: 'loaderConstructorLiteralIgnored' })

/** Shown, and refuses no save. */
export type BindingValidationWarning =
  | ParameterBindingWarning
  | ResourceWarning
  /** There is no row whose values could be tried. */
  | { readonly kind: 'domainInstanceUnavailable' }

/** Whether the rows that are built in spite of the warning must not be sent. */
export const blocksAssembledRows = (warning: BindingValidationWarning): boolean =>
  warning.kind === 'requiredPropertyMissing' ||
  warning.kind === 'requiredPropertySkipped' ||
  (warning.kind === 'sourceStateWarning' && warning.code === 'emptyRequiredPropertyValue')

/** A source that leads nowhere is shown at its binding, all else at the resource. */
function resolvedDiagnosticToWarning(diagnostic: ResourceDiagnostic): BindingValidationWarning {
  if (diagnostic.code !== 'bindingSourceUnresolvable') return { kind: 'resourceWarning', ...diagnostic }
  const { code, parameterName, actionProperty, issue, authoredMount, modelSourceKey } = diagnostic
  const warning = {
    kind: 'sourceStateWarning',
    code,
    parameterName,
    ...(actionProperty === undefined ? {} : { actionProperty }),
  } as const
  switch (issue.kind) {
    case 'refChainInvalid':
    case 'parentProviderInvalid':
      return { ...warning, reason: issue.kind, issue }
    case 'parentMissing':
    case 'propertyMissing':
      return { ...warning, reason: issue.kind }
    case 'mountPathUnresolvable': {
      const sourceKey = authoredMount?.sourceKey ?? modelSourceKey
      const provenance = sourceKey === undefined ? {} : ({ bindingSite: 'modelBindings', sourceKey } as const)
      return { ...warning, reason: issue.kind, ...provenance }
    }
    default:
      return assertNever(issue)
  }
}

const RESOURCE_LEVEL: Readonly<Record<ResourceDiagnostic['code'], boolean>> = {
  rowScopeUnresolvable: true,
  listedParents: true,
  arrayElementLocationMismatch: true,
  arrayElementParentPropertyUnresolved: true,
  zuqFieldMountIncompatible: true,
  bindingSourceUnresolvable: true,
  mountPathUnresolved: false,
  resourceRefUnresolved: false,
  actionSchemaUnavailable: false,
  actionPropertyModelUnresolved: false,
}

/** Without the sources whose authored mount is told elsewhere. */
export const collectResourceLevelWarnings = (
  diagnostics: readonly ResourceDiagnostic[] | undefined = [],
  reportedMounts: ReadonlySet<string>,
): readonly BindingValidationWarning[] =>
  diagnostics
    .filter((diagnostic) => {
      if (!RESOURCE_LEVEL[diagnostic.code]) return false
      const mount = diagnostic.code === 'bindingSourceUnresolvable' ? diagnostic.authoredMount : undefined
      return mount === undefined || !reportedMounts.has(mount.sourceKey)
    })
    .map(resolvedDiagnosticToWarning)
