import type { InstanceCellCause, InstanceCellCauseKind, ReadBy, ValidationTier } from './cell-causes.ts'

/** Higher is worse. */
export const REF_SEVERITY: Readonly<Record<ValidationTier, number>> = { notice: 0, warning: 1, error: 2 }

const REFERENCE_TIERS: Readonly<Record<ReadBy, ValidationTier>> = {
  none: 'notice',
  unchecked: 'warning',
  deploySendsAsAuthored: 'warning',
  generation: 'error',
  deploy: 'error',
}

/** They tell how packages make up a row that is sent nevertheless. */
const COMPOSITION_CAUSES: ReadonlySet<InstanceCellCauseKind> = new Set([
  'electedKeyStoredIdShadowed',
  'packageMovesDeployView',
])

export function instanceValidationTierOf(cause: InstanceCellCause): ValidationTier {
  if (COMPOSITION_CAUSES.has(cause.kind)) return 'notice'
  switch (cause.kind) {
    case 'duplicateId':
    case 'singleEntryFixedId':
    case 'electedSingleEntryFixedId':
    case 'compositeKeyIdDrift':
      return cause.readBy === 'none' ? 'notice' : 'error'
    case 'compositeKeyValueInvalid':
      // The type must be reachable whether anybody reads the row or not.
      return cause.readBy === 'none' && cause.reason !== 'refTargetTypeOutsideDependencies' ? 'notice' : 'error'
    case 'missingRef':
    case 'refTargetNotSent':
      return REFERENCE_TIERS[cause.readBy]
    default:
      return 'error'
  }
}
