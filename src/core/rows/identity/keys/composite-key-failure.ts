import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { WithholdingPackage } from '#core/rows/composition/withheld-rows.ts'
import type { DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'

/** A type of a circle of keys, with the package whose key leads on to the next one. */
export type KeyCycleStep = { readonly type: DiagnosticTypeLabel; readonly keyPackage: PackageRef }

/** The id that several rows get from the key which a package gives their type. */
export type IdByKey = { readonly id: DomainTypeInstanceId; readonly keyPackage: PackageRef }

/** What a failed reference tells besides its text and the type that it names. */
type ReferenceReasonFields = {
  /** The target has no composite key, so that none of its ids holds the delimiter. */
  readonly delimiterNotAllowed: unknown
  readonly refTargetMissing: unknown
  /** The rows may also store the same id. */
  readonly refTargetAmbiguous: { readonly idByKey?: IdByKey | undefined }
  readonly refTargetTypeUnresolved: unknown
  readonly refTargetConflicted: {
    readonly writers: readonly PackageRef[]
    readonly writersOutsideDependencies: readonly PackageRef[]
  }
  readonly refCycle: { readonly cycle: readonly [KeyCycleStep, ...KeyCycleStep[]] }
  readonly refTargetTypeOutsideDependencies: {
    readonly definerPackage: PackageRef
    /** The package that declares the reference. */
    readonly referenceDeclarer: PackageRef
  }
  readonly refTargetNotSent: {
    readonly targetRowType: PackageTypeKey
    /** Empty when no single package keeps the row back. */
    readonly withheldBy: readonly WithholdingPackage[]
  }
  /** The innermost row whose key is at fault, however many references lead to it. */
  readonly refTargetKeyInvalid: { readonly targetFailure: CompositeKeyFailureDetail }
}

/** Why a reference gives no id to the key that holds it. */
export type ReferenceFailureDetail = {
  [Reason in keyof ReferenceReasonFields]: {
    readonly reason: Reason
    /** As it is stored. */
    readonly value: string
    readonly targetType: DiagnosticTypeLabel
  } & ReferenceReasonFields[Reason]
}[keyof ReferenceReasonFields]

/** Why the plain value of a key member cannot stand in an id. */
export type MemberValueFailure =
  | { readonly reason: 'missingOrUnsupportedType' | 'empty' }
  /** The type has no such property any more. */
  | { readonly reason: 'unknownMember' }
  | { readonly reason: 'delimiterNotAllowed'; readonly value: string; readonly targetType?: undefined }

/** What findings, warnings and cells keep of a failure. */
export type CompositeKeyFailureDetail =
  | MemberValueFailure
  | ReferenceFailureDetail
  /** `value` is the whole id, which holds a sign that no id may hold. */
  | { readonly reason: 'invalidIdGrammar'; readonly value: string }

export type CompositeKeyFailureReason = CompositeKeyFailureDetail['reason']

/** The key of a row does not compose. */
export type CompositeKeyFailure = CompositeKeyFailureDetail & {
  readonly typeName: DomainTypeName
  /** Absent when the id as a whole is at fault. */
  readonly member?: { readonly propertyId: PropertyId }
  readonly message: string
}

export const CompositeKeyFailureDetail = {
  from({ typeName, member, message, ...detail }: CompositeKeyFailure): CompositeKeyFailureDetail {
    return detail
  },
}
