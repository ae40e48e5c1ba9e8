/*
 * Turns the reason why a reference inside a composite key gives no id into a failure with a
 * readable message. A fault of the reference itself goes through `of`, and a fault in the key of
 * the row it names goes through `ofStoredRow`. Four of the reasons take their wording from
 * `refErrorDetail`, so the full message and the text about the holding member cannot drift apart.
 */
import { type DiagnosticTypeLabel, diagnosticTypeLabelText } from '#core/model/canonical-types/type-labels.ts'
import { COMPOSITE_KEY_DELIMITER } from '#core/model/domain-types/identity/composite-id-order.ts'
import { assertNever } from '#core/values/invariant.ts'
import {
  type CompositeKeyFailure,
  CompositeKeyFailureDetail,
  type ReferenceFailureDetail,
} from './composite-key-failure.ts'

/** A reference inside a key that gives no id. */
export type ReferenceFailure = ReferenceFailureDetail & { readonly message: string }

type RowKeyInvalid = Extract<ReferenceFailureDetail, { readonly reason: 'refTargetKeyInvalid' }>
/**
 * Leaves out the invalid row key, whose message needs the failure of that row, so only
 * `ofStoredRow` builds it.
 */
export type FailureOfReference = Exclude<ReferenceFailureDetail, RowKeyInvalid>

const quoted = (names: readonly { readonly packageName: string }[]): string =>
  names.map(({ packageName }) => `"${packageName}"`).join(', ')

export const ReferenceFailure = {
  of: (detail: FailureOfReference): ReferenceFailure => ({
    ...detail,
    message: `Composite-key ref value "${detail.value}" ${predicateOf(detail)}`,
  }),

  /** The key of the referenced row does not compose. Chains of references keep only the fault at their end. */
  ofStoredRow(value: string, failure: CompositeKeyFailure): ReferenceFailure {
    const targetType: DiagnosticTypeLabel = { kind: 'resolved', name: failure.typeName }
    // A cycle found further along stays a cycle with the same steps. Only the value and the target
    // type become those of this reference.
    if (failure.reason === 'refCycle') {
      return ReferenceFailure.of({ reason: 'refCycle', value, targetType, cycle: failure.cycle })
    }
    // Takes over the inner fault instead of nesting it. If A refers to B, B to C, and the key of C
    // is empty, the failures at B and at A both hold the empty key of C as `targetFailure`. The
    // message does grow with each link, since it quotes the message before it.
    const targetFailure =
      failure.reason === 'refTargetKeyInvalid' ? failure.targetFailure : CompositeKeyFailureDetail.from(failure)
    return {
      reason: 'refTargetKeyInvalid',
      value,
      targetType,
      targetFailure,
      message: `Composite-key ref value "${value}" names a "${failure.typeName}" row whose key is invalid: ${failure.message}`,
    }
  },
}

/** What a message says of the member that holds the reference; nothing where the reference speaks for itself. */
export function refErrorDetail({ reason, targetType }: ReferenceFailureDetail): string | undefined {
  const type = diagnosticTypeLabelText(targetType)
  // Reasons without a text are listed by name, so a newly added reason reaches `assertNever` and
  // shows up in type checking instead of silently giving undefined.
  switch (reason) {
    case 'refTargetMissing':
      return `did not resolve to any "${type}" instance`
    case 'refTargetAmbiguous':
      return `resolved to multiple "${type}" instances`
    case 'refTargetTypeUnresolved':
      return 'targets a type that cannot be resolved'
    case 'delimiterNotAllowed':
      return `targets non-composite "${type}" but contains the "${COMPOSITE_KEY_DELIMITER}" separator`
    case 'refTargetConflicted':
    case 'refTargetNotSent':
    case 'refTargetTypeOutsideDependencies':
    case 'refCycle':
    case 'refTargetKeyInvalid':
      return undefined
    default:
      return assertNever(reason)
  }
}

function predicateOf(detail: FailureOfReference): string {
  const type = diagnosticTypeLabelText(detail.targetType)
  switch (detail.reason) {
    case 'refTargetConflicted':
      return `names a "${type}" instance that several packages each define`
    case 'refTargetNotSent': {
      const fact = `names a "${type}" row of this package or its dependencies that this project's deploy does not send under it`
      // An empty `withheldBy` means no package is known to name as the cause, so the message ends
      // with the bare fact.
      return detail.withheldBy.length === 0
        ? fact
        : `${fact}, because ${quoted(detail.withheldBy)} hides or rewrites it`
    }
    case 'refTargetTypeOutsideDependencies':
      return `targets type "${type}", a local type of package "${detail.definerPackage.packageName}", which this package does not depend on`
    case 'refCycle': {
      const types = detail.cycle.map((step) => `"${diagnosticTypeLabelText(step.type)}"`)
      return `targets type "${type}", whose key refers back to itself through ${types.join(', ')}`
    }
    case 'refTargetMissing':
    case 'refTargetAmbiguous':
    case 'refTargetTypeUnresolved':
    case 'delimiterNotAllowed':
      // Each of these four reasons has a text in `refErrorDetail`. The empty string only satisfies
      // the return type, which allows undefined for the others.
      return refErrorDetail(detail) ?? ''
    default:
      return assertNever(detail)
  }
}
