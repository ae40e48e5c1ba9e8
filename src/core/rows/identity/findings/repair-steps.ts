/*
 * Chooses the step that mends a faulty row id, from the kind of fault and the facts about the
 * row's type and package. Nothing is looked up here: the facts and a possible shared deploy id are
 * handed in, so equal input gives an equal choice. A composite-key drift first gets the step for
 * its own package, which is then wrapped if other packages would send the same id.
 */
import type { PackageRef } from '#core/model/packages/package.ts'
import type { UnresolvedRowTypeKind } from '#core/rows/identity/instance-type-resolution.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import type { InstanceIdentityRepairFacts, RecomputeRefusal } from './repair-facts.ts'
import type { SharedDeployId } from './shared-deploy-ids.ts'

/** How to mend a row whose stored id differs from what its key gives. */
type CompositeKeyIdDriftStep =
  | { readonly kind: 'compositeKeyIdDriftDefining' | 'compositeKeyIdDriftDependency' }
  | ({ readonly kind: 'compositeKeyIdDriftDefiningRefused' } & RecomputeRefusal)

/** How to mend the id of a row. */
export type InstanceIdentityRepairStep =
  | {
      readonly kind:
        | 'duplicateInstanceId'
        | 'duplicateInstanceIdCompositeKey'
        | 'duplicateInstanceIdSingleEntry'
        | 'duplicateInstanceIdTypeOwnerMissing'
        | 'duplicateInstanceIdTypeDefinitionMissing'
        | 'duplicateInstanceIdTypeAmbiguous'
        | 'compositeKeyValueInvalid'
    }
  | {
      readonly kind: 'singleEntryIdDrift' | 'singleEntryIdDriftFixedIdTaken'
      /**
       * The fixed id of the single entry, which the row should have.
       */
      readonly expectedId: DomainTypeInstanceId
    }
  | CompositeKeyIdDriftStep
  /** Rows of other packages would be sent under the id of the drifted row too. */
  | (SharedDeployId & {
      readonly kind: 'compositeKeyIdDriftSharedAcrossPackages'
      /**
       * What would be done if no other package shared the id, including a refusal.
       */
      readonly then: CompositeKeyIdDriftStep
    })

export type InstanceIdentityRepair = {
  readonly step: InstanceIdentityRepairStep
  /** Whether the row's package can be edited. */
  readonly inRowPackage: boolean
  /**
   * Needs an editable package and a type that resolves. An editable package that lacks the
   * dependency on the type's owner has `inRowPackage` true and this false.
   */
  readonly inMasterDataEditor: boolean
  readonly rowPackage: PackageRef
}

/** What is to be mended. */
export type RepairStepInput =
  | { readonly kind: 'duplicateId' | 'compositeKeyValueInvalid' | 'singleEntryIdDrift' }
  | { readonly kind: 'compositeKeyIdDrift'; readonly sharedDeployId?: SharedDeployId | undefined }

/**
 * The `Record` type demands a step for each reason why a type does not resolve.
 */
const DUPLICATE_STEPS: Readonly<Record<UnresolvedRowTypeKind, InstanceIdentityRepairStep>> = {
  ownerOutsideDependencies: { kind: 'duplicateInstanceIdTypeOwnerMissing' },
  ownerDeclaresNoType: { kind: 'duplicateInstanceIdTypeDefinitionMissing' },
  ambiguous: { kind: 'duplicateInstanceIdTypeAmbiguous' },
}

/**
 * The step is chosen without regard to whether the package can be edited; the flags beside it tell
 * that.
 */
export const chooseInstanceIdentityRepair = (
  input: RepairStepInput,
  facts: InstanceIdentityRepairFacts,
): InstanceIdentityRepair => ({
  step: repairStep(input, facts),
  inRowPackage: facts.rowPackageEditable,
  inMasterDataEditor: facts.rowPackageEditable && facts.typeUnresolved === undefined,
  rowPackage: facts.rowPackage,
})

function repairStep(input: RepairStepInput, facts: InstanceIdentityRepairFacts): InstanceIdentityRepairStep {
  const { singleEntry, typeUnresolved, idFromCompositeKey } = facts
  switch (input.kind) {
    case 'compositeKeyIdDrift': {
      const step = compositeKeyIdDriftStep(facts)
      const { sharedDeployId } = input
      if (sharedDeployId === undefined) return step
      // biome-ignore lint/suspicious/noThenProperty: it is data, which nobody takes for a promise
      return { kind: 'compositeKeyIdDriftSharedAcrossPackages', ...sharedDeployId, then: step }
    }
    case 'duplicateId':
      // Comes first because the facts of an unresolved type have `idFromCompositeKey` false, so
      // its rows would otherwise pass for rows with freely chosen ids.
      if (typeUnresolved !== undefined) return DUPLICATE_STEPS[typeUnresolved]
      // Goes before the key: with a fixed id, different key values would not tell the rows apart.
      if (singleEntry !== undefined) return { kind: 'duplicateInstanceIdSingleEntry' }
      return { kind: idFromCompositeKey ? 'duplicateInstanceIdCompositeKey' : 'duplicateInstanceId' }
    case 'compositeKeyValueInvalid':
      return { kind: 'compositeKeyValueInvalid' }
    case 'singleEntryIdDrift': {
      const { fixedId: expectedId, fixedIdRowExists } =
        singleEntry ?? invariantViolation("a single-entry drift is judged without the type's single entry")
      // If another row already has the fixed id, giving it to this one as well would make a
      // duplicate, so that case has a step of its own.
      return { kind: fixedIdRowExists ? 'singleEntryIdDriftFixedIdTaken' : 'singleEntryIdDrift', expectedId }
    }
    default:
      return assertNever(input)
  }
}

function compositeKeyIdDriftStep({
  recomputeRefusal,
  rowPackageDefinesType,
}: InstanceIdentityRepairFacts): CompositeKeyIdDriftStep {
  // The facts hold a refusal just for a package that defines the type, so a dependent package
  // falls through to `compositeKeyIdDriftDependency`.
  if (recomputeRefusal !== undefined) return { kind: 'compositeKeyIdDriftDefiningRefused', ...recomputeRefusal }
  return { kind: rowPackageDefinesType ? 'compositeKeyIdDriftDefining' : 'compositeKeyIdDriftDependency' }
}
