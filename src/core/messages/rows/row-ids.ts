import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { placedText, placeText, type ShownAround } from '#core/messages/findings/finding-places.ts'
import { type Remedy, textLine, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { InstanceIdentityFinding } from '#core/rows/identity/findings/identity-findings.ts'
import type { InstanceIdentityRepair, InstanceIdentityRepairStep } from '#core/rows/identity/findings/repair-steps.ts'

const REPAIRS: Readonly<Record<InstanceIdentityRepairStep['kind'], Remedy>> = {
  duplicateInstanceId: 'giveOwnIds',
  duplicateInstanceIdCompositeKey: 'changeKeyValues',
  duplicateInstanceIdSingleEntry: 'keepOneRow',
  duplicateInstanceIdTypeOwnerMissing: 'checkDependencies',
  duplicateInstanceIdTypeDefinitionMissing: 'restoreType',
  duplicateInstanceIdTypeAmbiguous: 'checkDependencies',
  compositeKeyValueInvalid: 'changeKeyValues',
  singleEntryIdDrift: 'useIdOrDeleteRow',
  singleEntryIdDriftFixedIdTaken: 'deleteRow',
  compositeKeyIdDriftDefining: 'recomputeIds',
  compositeKeyIdDriftDependency: 'useId',
  compositeKeyIdDriftDefiningRefused: 'changeKeyValues',
  compositeKeyIdDriftSharedAcrossPackages: 'changeKeyValues',
}

/** How the ID of a row can be mended; some take it as a parameter. */
export const identityRemedy = ({ repair: { step } }: { readonly repair: InstanceIdentityRepair }): Remedy =>
  step.kind === 'compositeKeyIdDriftDefiningRefused' && step.keyUnresolvable ? 'correctKey' : REPAIRS[step.kind]

/** A finding about row IDs, or the warning into which a save turns it. */
type FoundRowId = Pick<InstanceIdentityFinding, 'anchor' | 'code' | 'instance' | 'metadata' | 'repair'>

const ROW_IDS: WordingTable<'findings:rowId', FoundRowId, 'code'> = {
  'instanceIdentity.duplicateId': [
    'findings:cell.duplicateId',
    identityRemedy,
    ({ instance }) => ({ count: instance.rowKeys.length }),
  ],
  'instanceIdentity.compositeKeyValueInvalid': [identityRemedy],
  'instanceIdentity.compositeKeyIdDrift': [
    'findings:cell.compositeKeyIdDrift',
    identityRemedy,
    ({ metadata }) => ({ id: metadata?.expectedId }),
  ],
  'instanceIdentity.singleEntryIdDrift': [
    'findings:cell.singleEntryFixedId',
    identityRemedy,
    ({ metadata }) => ({ id: metadata?.expectedId }),
  ],
}

/** What is wrong with the ID of a row. */
export const wordRowId = wordedBy('findings:rowId', ROW_IDS, ({ code }: FoundRowId) => code)

/** With the row, and with the type and package around it as far as they are not shown. */
export function rowIdLine(found: FoundRowId, names: FindingNames, shown: ShownAround): string {
  const { anchor, instance } = found
  const place = placeText(
    {
      subject: { kind: 'domainType', packageId: anchor.packageId, domainTypeId: instance.type.domainTypeId },
      inside: { kind: 'cell', instanceId: instance.displayId, path: [] },
    },
    names,
    shown,
  )
  return placedText(place, textLine(wordRowId(found, names), names.t), names.t)
}
