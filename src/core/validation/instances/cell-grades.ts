import { blockingCauseOfActionRequest } from '#core/deploy/template/blocking-causes.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type {
  GradedCellError,
  InstanceCellCause,
  InstanceCellCauseKind,
  InstanceCellError,
  ReadBy,
  ValidationTier,
} from '#core/rows/checks/cell-causes.ts'
import { instanceValidationTierOf, REF_SEVERITY } from '#core/rows/checks/validation-tiers.ts'
import type { CellReader } from '#core/transforms/resource-facts/cell-readers.ts'
import { invariantViolation } from '#core/values/invariant.ts'

/** What decides how much a cause weighs. */
type Weight =
  /** An error, unless nothing reads the cell. */
  | 'reader'
  /** The cause itself, with who reads the reference or the id. */
  | 'cause'
  /** The deployment reads rows of all packages, but their author should know them. */
  | 'warning'
  /** What is to be mended stands elsewhere, and is told and counted there. */
  | 'elsewhere'

const WEIGHTS: Readonly<Record<InstanceCellCauseKind, Weight>> = {
  required: 'reader',
  valueTypeMismatch: 'reader',
  enumValueNotAllowed: 'reader',
  notActionLiteral: 'reader',
  notAList: 'reader',
  localizedTextInvalid: 'reader',
  storedActionInvalid: 'reader',
  assetValueUnwritable: 'reader',
  inlineTypeUnresolved: 'reader',
  valueOutOfRange: 'reader',
  transformArgumentEmpty: 'reader',
  catalogRequired: 'reader',
  catalogRequiredUnbound: 'reader',

  refIdInvalid: 'reader',
  ambiguousRef: 'reader',
  missingRef: 'cause',
  refTargetNotSent: 'cause',
  refTargetOutsideDependencies: 'warning',
  refTargetTypeOutsideDependencies: 'elsewhere',
  dependencyTypeUncomposable: 'elsewhere',

  duplicateId: 'cause',
  singleEntryFixedId: 'cause',
  electedSingleEntryFixedId: 'cause',
  compositeKeyIdDrift: 'cause',
  compositeKeyValueInvalid: 'cause',
  electedCompositeKeyValueInvalid: 'cause',
  electedKeyDuplicateId: 'cause',
  electedKeyStoredIdShadowed: 'cause',
  deployIdSharedAcrossPackages: 'cause',

  unknownAuthoredProperty: 'elsewhere',
  unknownOverriddenProperty: 'elsewhere',
  authoredValueOutsideDeployView: 'reader',
  overriddenPropertyOutsideDeployView: 'reader',
  writerViewUnreadable: 'reader',
  packageMovesDeployView: 'cause',

  elementNotAnObject: 'reader',
  elementUnknownProperty: 'elsewhere',
  elementKeyMissing: 'reader',
  elementKeyNotSingleValue: 'reader',
  elementKeyContainsDelimiter: 'reader',
  elementIdInvalid: 'reader',
  duplicateElementKey: 'reader',
}

function tierOf(cause: InstanceCellCause, reader: () => CellReader): ValidationTier {
  switch (WEIGHTS[cause.kind]) {
    case 'elsewhere':
      return 'notice'
    case 'warning':
      return 'warning'
    case 'cause':
      return instanceValidationTierOf(cause)
    case 'reader': {
      const { readBy, isOnlyCalculated } = reader()
      const isPassedOver =
        readBy === 'none' ||
        (cause.kind === 'required' && isOnlyCalculated) ||
        (cause.kind === 'storedActionInvalid' && blockingCauseOfActionRequest(cause.issue) === undefined)
      return isPassedOver ? 'warning' : 'error'
    }
  }
}

/** References learn here who reads them. */
const withReader = (cause: InstanceCellCause, reader: () => CellReader): InstanceCellCause =>
  cause.kind === 'missingRef' || cause.kind === 'refTargetNotSent' ? { ...cause, readBy: reader().readBy } : cause

const lastGraded = new WeakMap<InstanceCellError, GradedCellError>()

/** The finding with its weight; the same object while others do the same with the cell. */
export function gradedCellError(
  error: InstanceCellError,
  rowType: PackageTypeKey,
  readerOf: (error: InstanceCellError) => CellReader,
): GradedCellError {
  let known: CellReader | undefined
  const reader = (): CellReader => {
    known ??= readerOf(error)
    return known
  }
  const causes = [error.cause, ...(error.otherCauses ?? [])].map((found) => {
    const cause = withReader(found, reader)
    return { cause, tier: tierOf(cause, reader) }
  })
  const [first, ...others] = causes.toSorted((a, b) => REF_SEVERITY[b.tier] - REF_SEVERITY[a.tier])
  if (first === undefined) return invariantViolation('Invariant violation: a finding has a cause')
  const { cause, tier } = first
  const last = lastGraded.get(error)
  if (last?.tier === tier && readByOf(last.cause) === readByOf(cause)) return last
  const graded = {
    ...error,
    cause,
    ...(others.length > 0 && { otherCauses: others.map((other) => other.cause) }),
    tier,
    rowType,
  }
  lastGraded.set(error, graded)
  return graded
}

const readByOf = (cause: InstanceCellCause): ReadBy | undefined => ('readBy' in cause ? cause.readBy : undefined)
