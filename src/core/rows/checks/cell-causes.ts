import type { ActionRequestIssue } from '#core/catalog/actions/action-request-issue.ts'
import type { NumericBoundary } from '#core/catalog/values/numeric-boundary.ts'
import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { InstanceTypeDefinition } from '#core/model/project/types/closure-lookups.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { IdNumberField } from '#core/rows/binding-analysis/id-numbers.ts'
import type { WithholdingPackage } from '#core/rows/composition/withheld-rows.ts'
import type { InstanceIdentityRepair } from '#core/rows/identity/findings/repair-steps.ts'
import type { CompositeKeyFailureDetail, IdByKey } from '#core/rows/identity/keys/composite-key-failure.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type {
  ActionTransformId,
  DomainTypeInstanceId,
  InlineElementId,
  PackageId,
  PropertyId,
} from '#core/values/names/identifiers.ts'
import type { PropertyName, TransformParameterName } from '#core/values/names/names.ts'
import type { LocalizedTextIssue } from '#core/values/types/localized-string-value.ts'
import type { PrimitiveType, PrimitiveValueIssue } from '#core/values/types/primitive-type.ts'
import type { ProjectCompositionFailure } from './composition-failure.ts'

/** How much a cause matters: what nobody reads blocks nothing. */
export type ValidationTier = 'notice' | 'warning' | 'error'

/**
 * Who reads a reference, or the id of a row: the generator writes it into assets, the deployment follows it or sends
 * it as it stands. "unchecked" is a reader that nobody can tell more about.
 */
export type ReadBy = 'none' | 'unchecked' | 'generation' | 'deploy' | 'deploySendsAsAuthored'

type RowPackage = { readonly rowPackageEditable: boolean }
type Read = { readonly readBy: ReadBy }
type Repaired = Read & { readonly repair: InstanceIdentityRepair }
type StoredReference = { readonly refId: string; readonly targetType: DiagnosticTypeLabel }
type OutsideView = RowPackage & {
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
  /** Whose declaration decides what is sent. */
  readonly viewPackage: PackageRef
}
type OutsideDeployView = OutsideView & {
  readonly causedBy: readonly PackageRef[]
  readonly editableCausedBy: readonly PackageRef[]
}
/** The id that another package's key gives the row in the deployment. */
type ElectedKey = Read & { readonly keyPackage: PackageRef }

/** What a stored value does not do for its type. */
type StoredValueFields = {
  readonly valueTypeMismatch: RowPackage & {
    readonly primitiveType: PrimitiveType
    readonly issue: PrimitiveValueIssue
  }
  /** The value as JSON text. */
  readonly enumValueNotAllowed: RowPackage & { readonly value: string }
  readonly notActionLiteral: RowPackage & { readonly value: string }
  readonly notAList: RowPackage
  readonly localizedTextInvalid: RowPackage & { readonly issue: LocalizedTextIssue }
}

/** Why a stored reference names no row, or more than one. */
type ReferenceFields = {
  /** `isNoText` marks values that no field for an ID takes. */
  readonly refIdInvalid: { readonly refId: string; readonly isNoText?: true }
  /** The packages and the type are known of a row that is merely hidden. */
  readonly missingRef: StoredReference &
    Read & { readonly hiddenBy?: readonly PackageRef[]; readonly targetRowType?: PackageTypeKey }
  readonly refTargetNotSent: StoredReference &
    Read & { readonly targetRowType: PackageTypeKey; readonly withheldBy: readonly WithholdingPackage[] }
  readonly refTargetOutsideDependencies: StoredReference & { readonly authorPackages: readonly PackageRef[] }
  readonly refTargetTypeOutsideDependencies: StoredReference & { readonly definerPackage: PackageRef }
  readonly dependencyTypeUncomposable: { readonly refId?: string; readonly failure: ProjectCompositionFailure }
  readonly ambiguousRef: StoredReference &
    Read & {
      readonly matchCount: number
      readonly targetRowType?: PackageTypeKey
      /** Absent when the rows store the same id. */
      readonly idByKey?: IdByKey | undefined
    }
}

type IdentityFields = {
  readonly duplicateId: Repaired & { readonly count: number }
  readonly singleEntryFixedId: Repaired & {
    readonly actualId: DomainTypeInstanceId
    readonly expectedId: DomainTypeInstanceId
  }
  /** Other packages make the type a single entry. */
  readonly electedSingleEntryFixedId: Repaired & {
    readonly actualId: DomainTypeInstanceId
    readonly expectedId: DomainTypeInstanceId
    readonly singleEntryPackages: readonly PackageRef[]
    readonly singleEntryPackagesEditable: boolean
  }
  readonly compositeKeyIdDrift: Repaired & {
    readonly actualId: DomainTypeInstanceId
    readonly expectedId: DomainTypeInstanceId
  }
  readonly compositeKeyValueInvalid: RowPackage & Read & CompositeKeyFailureDetail
  readonly electedCompositeKeyValueInvalid: ElectedKey & CompositeKeyFailureDetail
  readonly electedKeyDuplicateId: ElectedKey & { readonly deployId: DomainTypeInstanceId; readonly count: number }
  /** Another row takes the id under which this one is stored. */
  readonly electedKeyStoredIdShadowed: ElectedKey & {
    readonly deployId: DomainTypeInstanceId
    readonly shadowingInstanceIds: readonly DomainTypeInstanceId[]
    /** That has the row; absent for the package that is told. */
    readonly rowPackage?: PackageRef
  }
  readonly deployIdSharedAcrossPackages: RowPackage &
    Read & { readonly id: DomainTypeInstanceId; readonly packages: readonly PackageRef[] }
}

type CompositionFields = {
  /** Another package, on which this one builds, has a row with the same id. Only this one is sent. */
  readonly replacesRow: {
    readonly rowId: DomainTypeInstanceId
    readonly packages: readonly Pick<PackageRef, 'packageId'>[]
  }
}

/** Values that the deployment does not send, or cannot read. */
type DeployViewFields = {
  readonly unknownAuthoredProperty: RowPackage & {
    readonly propertyId: PropertyId
    readonly removableInTypeEditor: boolean
  }
  readonly unknownOverriddenProperty: { readonly propertyId: PropertyId; readonly removableInTypeEditor: boolean }
  readonly authoredValueOutsideDeployView: OutsideDeployView
  readonly overriddenPropertyOutsideDeployView: OutsideDeployView
  readonly writerViewUnreadable: OutsideView & {
    readonly written: 'authored' | 'overlay'
    /** Why the writing package has no view of the type. */
    readonly reason: Exclude<InstanceTypeDefinition['kind'], 'selected'>
  }
  /** Rows that the package writes change which declaration decides. */
  readonly packageMovesDeployView: Omit<OutsideView, 'rowPackageEditable'> & {
    readonly rowId: DomainTypeInstanceId
    readonly writer: PackageRef
  }
}

type InlineElementFields = {
  readonly elementNotAnObject: RowPackage
  readonly elementUnknownProperty: { readonly key: string }
  readonly elementKeyMissing: RowPackage
  readonly elementKeyNotSingleValue: RowPackage
  readonly elementKeyContainsDelimiter: RowPackage & { readonly value: string; readonly delimiter: string }
  readonly elementIdInvalid: RowPackage & { readonly value: string }
  readonly duplicateElementKey: RowPackage & { readonly firstIndex: number; readonly elementId: InlineElementId }
}

/** What the backend or the generated code asks of a value. */
type DemandFields = {
  readonly required: RowPackage
  readonly assetValueUnwritable: RowPackage
  /** The type of an inline value is missing, so that no asset can hold it. */
  readonly inlineTypeUnresolved: unknown
  readonly valueOutOfRange: {
    readonly bound: 'minimum' | 'maximum'
    readonly limit: NumericBoundary
    readonly value: number
  }
  /** The id of the row stands for no number that the field can hold. */
  readonly idNotNumber: RowPackage & IdNumberField
  /** The request of an action that the row stores does not fit the action. */
  readonly storedActionInvalid: RowPackage & { readonly issue: ActionRequestIssue }
  /** Packages that do not know each other give one row different values. */
  readonly disputedValue: DisputedValue
  readonly transformArgumentEmpty: RowPackage & {
    readonly transformPackageId: PackageId
    readonly transformId: ActionTransformId
    readonly argumentName: TransformParameterName
  }
  readonly catalogRequired: RowPackage & {
    readonly fieldName: KvxPropertyName
    /** The objects around the field; absent at the top level. */
    readonly path?: readonly KvxPropertyName[]
  }
  /** No binding gives the field a value. */
  readonly catalogRequiredUnbound: {
    readonly fieldName: KvxPropertyName
    readonly path?: readonly KvxPropertyName[]
    readonly resource: {
      readonly package: PackageRef
      readonly service: KvxServiceName
      readonly modelName: KvxModelName
    }
  }
}

export type DisputedValue = {
  readonly propertyName: PropertyName
  /** What each package writes into the row of another one. */
  readonly values: readonly { readonly packageId: PackageId; readonly value: StaticValue | undefined }[]
}

type CausesOf<Fields> = { [Kind in keyof Fields]: { readonly kind: Kind } & Fields[Kind] }[keyof Fields]

export type StoredValueCause = CausesOf<StoredValueFields>

export type ReferenceCause = CausesOf<ReferenceFields>

/** What is wrong with a cell. */
export type InstanceCellCause =
  | StoredValueCause
  | ReferenceCause
  | CausesOf<IdentityFields>
  | CausesOf<CompositionFields>
  | CausesOf<DeployViewFields>
  | CausesOf<InlineElementFields>
  | CausesOf<DemandFields>

export type InstanceCellCauseKind = InstanceCellCause['kind']

/** A property as findings name it. */
export type NamedProperty = { readonly propertyId: PropertyId; readonly propertyName: PropertyName }

/** An element on the way from the row down. */
export type CellElementStep = {
  readonly listPropertyId: PropertyId
  readonly listPropertyName: PropertyName
  readonly index: number
}

/** The cell of a row. Changes of another package's row have no row key. */
export type CellAnchor = NamedProperty & {
  readonly instanceId: DomainTypeInstanceId
  readonly rowKey?: AuthoredValueRowKey
}

/** A finding at a cell of a row, or inside it. */
export type InstanceCellError = CellAnchor & {
  readonly kind: 'cell'
  readonly element?: { readonly path: readonly CellElementStep[] } & Partial<NamedProperty>
  /** Down into an inline value. */
  readonly inlineMember?: { readonly path: readonly NamedProperty[] }
  readonly cause: InstanceCellCause
  /** Only for references that have several causes. */
  readonly otherCauses?: readonly InstanceCellCause[]
}

/** The same with its weight, which also follows from what other packages do with the row. */
export type GradedCellError = InstanceCellError & {
  readonly tier: ValidationTier
  /** The type under which the row is stored. */
  readonly rowType: PackageTypeKey
}
