import type { OutsideViewFinding } from '#core/deploy/rows/views/outside-view-inspector.ts'
import type { InlineElementRow, InlineRowIssue } from '#core/model/instances/inline-element-rows.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { AuthoredRowScope, MatchedRowScopeDirection } from '#core/model/resources/master-data/row-selection.ts'
import type { IdNumberField } from '#core/rows/binding-analysis/id-numbers.ts'
import type { BindingSourceIssue } from '#core/rows/binding-analysis/sources/source-issues.ts'
import type { ReferenceReadCell } from '#core/rows/composition/row-provenance.ts'
import type { WithholdingPackage } from '#core/rows/composition/withheld-rows.ts'
import type { DeployIdentityIssue, InlineElementDeployIssue } from '#core/rows/identity/deploy/deploy-identity-issue.ts'
import type { PropertyReadSite, TypeReference } from '#core/rows/identity/instance-view.ts'
import type { IdByKey } from '#core/rows/identity/keys/composite-key-failure.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { RefMatchFailureCause } from '#core/rows/row-scopes/reference-match.ts'
import type { RowScopeIssue } from '#core/rows/row-scopes/row-scope-issue.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { MasterDataResourceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
import type { InlineElementMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import type { StoredValueIssue } from '#core/values/types/property-value.ts'

type OfParameter = {
  /** A field, a place inside one, or `ACTION_PROGRAM_PATH`. */
  readonly parameterName: string
}
type OfRow = OfParameter & { readonly instanceId: MountedRowId }

/** A reference that was followed; a property without a definition has no name. */
export type WalkedReference = { readonly propertyId: PropertyId; readonly propertyName?: PropertyName }

/** Why a row gives no value of a property. */
export type PropertyReadReason =
  | {
      readonly reason: 'refTargetPropertyDefinitionMissing' | 'refTargetTypeViewUnavailable'
      readonly readSite: PropertyReadSite
      readonly refChain: readonly WalkedReference[]
    }
  | { readonly reason: 'mountTypeMismatch'; readonly mountType: TypeReference; readonly instanceType: TypeReference }
  | {
      readonly reason:
        | 'nonLocalMountPath'
        | 'valueMissing'
        | 'refTargetValueMissing'
        | 'userDataProperty'
        | 'notAuthoredOnGrid'
    }

/** Why a reference leads to no row. */
export type RefTargetReason =
  | {
      readonly reason: 'refPropertyDefinitionMissing' | 'refTypeViewUnavailable'
      readonly readSite: PropertyReadSite
    }
  | { readonly reason: 'noInstance'; readonly targetType: TypeReference; readonly refId: string }
  | {
      readonly reason: 'notSent'
      readonly targetType: TypeReference
      readonly refId: string
      readonly withheldBy: readonly WithholdingPackage[]
    }
  | { readonly reason: 'refValueMissing' | 'refValueNotString' }
  | { readonly reason: 'targetMountUnresolvable'; readonly targetMountPath: MountPath }
  | {
      readonly reason: 'targetRowsUnresolvable'
      readonly targetPackageId: PackageId
      readonly targetType: TypeReference
      readonly cause: ApplicationError
    }

/** Why a row finds no single parent row. */
export type ParentMatchReason = { readonly reason: 'childTypeUnresolved' | 'noRefProperty' } | RefMatchFailureCause

/** The row may be another one than that of the resource: a parent's, or one that a reference leads to. */
type OfReadCell = OfRow & { readonly readCell: ReferenceReadCell; readonly propertyId: PropertyId }

/** The id of the row stands for no number that the field can hold. */
export type IdNotNumber = { readonly kind: 'idNotNumber' } & IdNumberField

/** A binding gets no value from a row, or a doubtful one. */
export type SourceReadWarning =
  | (OfParameter & {
      readonly kind: 'sourceThroughDependencyResource'
      /** Key of the first resource of another package on the way. */
      readonly dependencyResource: string
    })
  | (OfRow & {
      readonly kind: 'sourcePathInvalid'
      readonly propertyId: PropertyId
      readonly sourceKey: string
      readonly issue: BindingSourceIssue
      readonly outsideView?: OutsideViewFinding
      readonly bindingSite?: 'modelBindings'
      /** The mount that a person wrote for the binding. */
      readonly authoredMount?: { readonly sourceKey: string }
    })
  | (OfReadCell & {
      readonly kind: 'propertyNotFound'
      readonly propertyName?: PropertyName
    } & PropertyReadReason)
  | (OfReadCell & {
      readonly kind: 'propertyValueTypeMismatch'
      readonly propertyName: PropertyName
      readonly issue: StoredValueIssue | IdNotNumber
      /** For an element of a list value. */
      readonly elementIndex?: number
    })
  | (OfRow & {
      readonly kind: 'refTargetNotFound'
      readonly refChain: readonly WalkedReference[]
      readonly referenceRead: ReferenceReadCell
    } & RefTargetReason)
  | (OfParameter & {
      readonly kind: 'parentResourceNotFound'
      readonly reason: 'missing' | 'mountTypeUnresolved' | 'overrideTypeMismatch' | 'noParentRows'
      readonly parentResourceId: MasterDataResourceId
      readonly parentResourceRefKey: string
      /** Absent when the parent, or the type that it reads, is not known. */
      readonly parentType?: TypeReference
    })
  | (OfParameter & {
      readonly kind: 'circularParentReference'
      readonly parentResourceId: MasterDataResourceId
      readonly parentResourceRefKey: string
    })
  | (OfRow & {
      readonly kind: 'ambiguousParentInstance'
      readonly parentResourceId: MasterDataResourceId
      readonly parentType: TypeReference
      /** Rows of the parent's type. */
      readonly candidateCount: number
    } & ParentMatchReason)

/** The value is sent, but the row that it refers to is not. */
export type UnsentReferenceWarning = OfRow & {
  readonly kind: 'refValueTargetNotSent'
  readonly referenceRead: ReferenceReadCell
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
  readonly refId: string
  readonly targetType: TypeReference
  readonly reason:
    | { readonly kind: 'missing' }
    | { readonly kind: 'refTargetNotSent'; readonly withheldBy: readonly WithholdingPackage[] }
    /** Several rows get one id, so that nobody can tell which one is meant. */
    | { readonly kind: 'ambiguous'; readonly matchCount: number; readonly idByKey?: IdByKey | undefined }
  /** For a list of references. */
  readonly elementIndex?: number
}

/** Rows as warnings name them. */
export type WarningRowSource =
  | { readonly kind: 'ordinary'; readonly domainType: TypeReference; readonly canonicalType?: PackageTypeKey }
  | {
      readonly kind: 'inlineElement'
      readonly hostType: PackageTypeKey
      readonly schema: InlineElementRow['schema']
      readonly schemaName: DomainTypeName
    }

/** The scope that pairs rows: as a person chose it, or as it follows from the ancestors. */
type WarningRowScope =
  | AuthoredRowScope
  | {
      readonly kind: 'inferred'
      readonly ancestorResourceId: MasterDataResourceId
      readonly direction: MatchedRowScopeDirection
      readonly propertyId: PropertyId
    }
  | { readonly kind: 'inferredHost'; readonly ancestorResourceId: MasterDataResourceId }

/** Rows of a resource are left out, or may stand below the wrong row. */
export type RowScopeWarning =
  | {
      readonly kind: 'rowScopeUnresolved'
      readonly resourceId: MasterDataResourceId
      readonly rowScope: WarningRowScope
      readonly issue: RowScopeIssue
      readonly ancestorInstanceId?: MountedRowId
      readonly instanceId?: MountedRowId
      /** The reference that was read. */
      readonly reference?: { readonly source?: RowSourceCoordinate; readonly propertyId: PropertyId }
    }
  | {
      readonly kind: 'ambiguousAncestorRef'
      /** "unresolved": no scope decides, so that every row stands below every ancestor row. */
      readonly scopeResolution: 'resolved' | 'unresolved'
      readonly direction: MatchedRowScopeDirection
      readonly elementName: string
      readonly resourceId: MasterDataResourceId
      /** The rows that hold the references. */
      readonly childType: WarningRowSource
      readonly ancestorType: WarningRowSource
      readonly refCount: number
      readonly refDeclaringPackageIds: readonly PackageId[]
    }
  | {
      readonly kind: 'parentInstanceIdsMixed'
      readonly elementName: string
      readonly resourceId: MasterDataResourceId
    }

/** Two parent rows of a row cannot be paired. */
export type ParentScopeWarning = OfRow & {
  readonly kind: 'parentScopeUnresolved'
  readonly childResourceRefKey: string
  readonly ancestorResourceRefKey: string
  readonly issue: RowScopeIssue
}

/** An element that is left out of its list, with what is wrong with it. */
export type OmittedInlineElement = Omit<InlineElementDeployIssue, 'issue'> & InlineRowIssue

export const OmittedInlineElement = {
  fromDeployIssue: ({ issue, ...place }: InlineElementDeployIssue): OmittedInlineElement => ({ ...place, ...issue }),
}

/** Elements that an expression calculates with are not all there. */
export type AggregationWarning =
  | {
      readonly kind: 'aggregationHostIdentityIssue'
      readonly mount: InlineElementMountPath
      /** Names the host row as its author stores it. */
      readonly storedIdKey: string
      readonly owner: PackageId
      readonly issue: DeployIdentityIssue
    }
  | ({ readonly kind: 'aggregationElementOmitted' } & OmittedInlineElement)
