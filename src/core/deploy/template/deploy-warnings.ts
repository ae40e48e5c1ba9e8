import type { MasterDataBuildError } from '#core/deploy/master-data/build-errors.ts'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import type {
  BindingRefusedNamespace,
  NamelessNamespace,
  NamespaceNotBuilt,
  NamespaceNotBuiltReason,
} from '#core/deploy/master-data/namespaces/namespace-judgement.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { UnknownValue } from '#core/rows/checks/unknown-values.ts'
import type { RowRecord } from '#core/rows/composition/row-composition.ts'
import type { InlineElementDeployIssue } from '#core/rows/identity/deploy/deploy-identity-issue.ts'
import type { TypeReference } from '#core/rows/identity/instance-view.ts'
import type { CompositeKeyFailureDetail } from '#core/rows/identity/keys/composite-key-failure.ts'
import type { ActionPropertyTransformDiagnostic } from '#core/transforms/transform-checks/overlays/overlay-transform-diagnostics.ts'
import type { TransformValidationError } from '#core/transforms/transform-checks/transform-validation-error.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { KvxServiceName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type {
  DomainTypeId,
  DomainTypeInstanceId,
  MasterDataResourceId,
  PackageId,
  PropertyId,
} from '#core/values/names/identifiers.ts'

/** The resource that a warning is about, as messages name it. */
export type MasterDataResourceSite = KvxResourceLocation & { readonly resourceId: MasterDataResourceId }

export const MasterDataResourceSite = {
  fromResource: ({
    id,
    location,
  }: {
    readonly id: MasterDataResourceId
    readonly location: KvxResourceLocation
  }): MasterDataResourceSite => ({ resourceId: id, service: location.service, modelName: location.modelName }),
}

/** Why the master data of a namespace was not built: an error of the build itself, or of the rows that it reads. */
export type SettingsBuildDetail =
  | { readonly kind: 'structured'; readonly error: MasterDataBuildError }
  | { readonly kind: 'applicationError'; readonly error: ApplicationError }

type OfNamespace = MasterDataResourceSite & { readonly namespaceName: string }
type Reporting = MasterDataResourceSite & { readonly reports: readonly MasterDataBuildWarning[] }

type SkippedOverlay = {
  /** What the package stores for the row, with what became of it. */
  readonly source: Extract<RowRecord, { readonly kind: 'overlay' }>
  readonly packageId: PackageId
  readonly domainType: TypeReference
  readonly rowId: DomainTypeInstanceId
}

type OfDeployedRow = {
  readonly domainType: TypeReference
  readonly authorPackageId: PackageId
  readonly rowKey: AuthoredValueRowKey
  readonly rowId: DomainTypeInstanceId
}

type OfDeployId = OfDeployedRow & {
  readonly deployId: DomainTypeInstanceId
  readonly canonicalType: PackageTypeKey
  readonly keyPropertyIds: readonly PropertyId[]
}

/** Other faults have kinds of their own, or are told by the build. */
type OverlayCallIssue = Exclude<
  ActionPropertyTransformDiagnostic,
  { readonly kind: 'orphanedTarget' | 'replaceConflict' | 'transformNotFound' }
>

type WarningFields = {
  readonly noServiceCatalog: { readonly serviceName: KvxServiceName }
  readonly noRootModel: { readonly serviceName: KvxServiceName }
  readonly unsupportedRootResource: MasterDataResourceSite
  /** No namespace is above the resource, so that no build reaches it. */
  readonly parentOutsideNamespaces: MasterDataResourceSite & {
    readonly parentId: MasterDataResourceId
    readonly reason: 'missing' | 'circular'
  }
  /** A value that reaches no field of the resource. */
  readonly boundFieldInvalid: MasterDataResourceSite & {
    readonly fieldName: string
    readonly reason: 'unknown' | 'duplicate' | 'takesNoActions' | 'mistyped'
    /** The field is one of the action's request. */
    readonly actionName?: UnverifiedKvxActionName
  }
  /** A program of the resource calls a transform that does not take the call so. */
  readonly transformCallInvalid: MasterDataResourceSite & {
    readonly scope: ProgramScope
    readonly error: TransformValidationError
  }
  readonly namespaceNonStaticBindings: MasterDataResourceSite & { readonly deployment?: NamespaceNotBuilt }
  readonly namespaceMissingName: MasterDataResourceSite & { readonly deployment?: NamelessNamespace }
  readonly namespaceExpansionFailed: MasterDataResourceSite & {
    readonly reason: Exclude<NamespaceNotBuiltReason, { readonly kind: 'nonStaticBindings' }>
    readonly deployment?: NamespaceNotBuilt | BindingRefusedNamespace
  }
  readonly settingsBuildFailed: MasterDataResourceSite & { readonly detail: SettingsBuildDetail }
  /** Nothing below the namespace has a row: the backend deletes the master data that an update no longer names. */
  readonly namespaceWithoutMasterData: MasterDataResourceSite
  readonly masterDataBuildWarning: Reporting
  readonly namespaceBuildWarning: Reporting
  readonly unsupportedNamespaceChildResource: MasterDataResourceSite
  readonly namespaceChildNonStaticBindings: OfNamespace
  readonly namespaceChildMissingName: OfNamespace
  readonly instanceTypeUnresolved: {
    /** The package that stores the row. */
    readonly packageId: PackageId
    readonly instanceId: DomainTypeInstanceId
    readonly instanceTypeId: DomainTypeId
    /** The package that the type should belong to. */
    readonly instanceTypePackageId: PackageId
  }
  readonly actionPropertyTransformTargetMissing: {
    readonly packageId: PackageId
    readonly domainType: TypeReference
    readonly targetPropertyId: PropertyId
  }
  /** A transform that an overlay lays over an action property cannot run. */
  readonly actionPropertyTransformInvalid: {
    readonly packageId: PackageId
    readonly domainType: TypeReference
    readonly issue: OverlayCallIssue
  }
  readonly overlayOnOwnRow: SkippedOverlay
  readonly overlayTargetsMissingRow: SkippedOverlay
  readonly overlayOnSuppressedRow: SkippedOverlay
  /** The package that changes the row does not depend on the one that has it. */
  readonly overlayOutsideDependencies: SkippedOverlay & { readonly authorPackageId: PackageId }
  readonly inlineElementIdentityUnresolved: InlineElementDeployIssue
  readonly inlineElementKeyDuplicate: InlineElementDeployIssue
  readonly compositeKeyDeployIdInvalid: OfDeployedRow & {
    readonly cause: CompositeKeyFailureDetail
    /** The value at fault; absent when the id as a whole is. */
    readonly memberId?: PropertyId | undefined
  }
  readonly compositeKeyDeployIdCollision: OfDeployId & { readonly count: number }
  readonly compositeKeyStoredIdShadowed: OfDeployId & {
    readonly shadowingRowIds: readonly DomainTypeInstanceId[]
    readonly storedIdKey: string
  }
  /** A condition or call on which the template depends names what does not exist. */
  readonly fixedValueUnknown: { readonly value: UnknownValue }
  /** Rows hold a value that no declaration knows any more, or one in whose place only a list is read. */
  readonly storedValueUnread: {
    /** The package that stores the rows. */
    readonly packageId: PackageId
    readonly domainType: TypeReference
    readonly rowType: PackageTypeKey
    readonly reason: 'propertyMissing' | 'notAList'
    /** Names from the property of the row down to the value; an id where nothing has the name any more. */
    readonly path: readonly string[]
    readonly rowIds: readonly DomainTypeInstanceId[]
  }
  /** A reference to a row that is kept back arrives, and names the row that now has the id. */
  readonly referenceTakenOver: {
    /** The package that wrote the reference. */
    readonly packageId: PackageId
    readonly domainType: TypeReference
    readonly rowType: PackageTypeKey
    readonly rowId: DomainTypeInstanceId
    /** Absent for a change in a row of another package. */
    readonly rowKey?: AuthoredValueRowKey
    readonly refId: string
    readonly targetType: TypeReference
  }
}

export type DeployTemplateWarningKind = keyof WarningFields

/** What is left out of a package's template, or may not arrive as it is meant. */
export type DeployTemplateWarning<Kind extends DeployTemplateWarningKind = DeployTemplateWarningKind> = {
  [K in Kind]: { readonly kind: K } & WarningFields[K]
}[Kind]

/** Warnings that gather what a build reports about one resource. */
export type ReportGroupWarning = DeployTemplateWarning<'masterDataBuildWarning' | 'namespaceBuildWarning'>

export const isReportGroupWarning = (warning: DeployTemplateWarning): warning is ReportGroupWarning =>
  warning.kind === 'masterDataBuildWarning' || warning.kind === 'namespaceBuildWarning'
