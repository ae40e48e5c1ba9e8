import type { Remedy } from '#core/messages/findings/wording-table.ts'
import type { InstanceIdentityRepair, InstanceIdentityRepairStep } from '#core/rows/identity/findings/repair-steps.ts'

const REPAIRS: Readonly<Record<InstanceIdentityRepairStep['kind'], Remedy>> = {
  duplicateInstanceId: 'giveOwnIds',
  duplicateInstanceIdCompositeKey: 'changeKeyValues',
  duplicateInstanceIdSingleEntry: 'keepOneRow',
  duplicateInstanceIdTypeOwnerMissing: 'checkDependencies',
  duplicateInstanceIdTypeDefinitionMissing: 'restoreType',
  duplicateInstanceIdTypeAmbiguous: 'checkDependencies',
  compositeKeyValueInvalid: 'changeKeyValues',
  singleEntryIdDrift: 'useId',
  singleEntryIdDriftFixedIdTaken: 'deleteRow',
  compositeKeyIdDriftDefining: 'recomputeIds',
  compositeKeyIdDriftDependency: 'useId',
  compositeKeyIdDriftDefiningRefused: 'changeKeyValues',
  compositeKeyIdDriftSharedAcrossPackages: 'changeKeyValues',
}

/** How the ID of a row can be mended; "useId" takes it as a parameter. */
export const identityRemedy = ({ repair: { step } }: { readonly repair: InstanceIdentityRepair }): Remedy =>
  step.kind === 'compositeKeyIdDriftDefiningRefused' && step.keyUnresolvable ? 'correctKey' : REPAIRS[step.kind]
