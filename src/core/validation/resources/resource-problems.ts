import type { PackageResourceDiagnostic } from '#core/model/packages/resource-diagnostics.ts'
import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { OwnedStructureOccurrence } from '#core/model/resources/master-data/resource-structure.ts'
import {
  masterDataResourceBindingPhases,
  type ResourceAnalysis,
} from '#core/transforms/binding-checks/analysis/resource-analysis.ts'
import type { BindingValidationError } from '#core/transforms/binding-checks/binding-issues.ts'
import type { BindingValidationWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import type {
  ProgramPlacementRefusal,
  ResourceMountOccurrence,
} from '#core/transforms/binding-checks/resources/resource-facts.ts'
import type { InoperableBindingMounts } from '#core/transforms/binding-checks/resources/stored-binding-mounts.ts'
import type { MountFault } from '#core/transforms/saving/mount-errors.ts'
import type { DeployProblem } from './deploy-problems.ts'

/** A fault of the resource tree; those of a resource by itself are among the problems of its analysis. */
export type HierarchyDiagnostic = Exclude<PackageResourceDiagnostic, { readonly code: 'resourceStructure' }>

/** What is wrong with a master data resource. */
export type MasterDataProblemSource =
  /** Without a scope it belongs to no program. */
  | { readonly kind: 'bindingError'; readonly issue: BindingValidationError; readonly scope?: ProgramScope }
  | { readonly kind: 'bindingWarning'; readonly issue: BindingValidationWarning; readonly scope?: ProgramScope }
  | ProgramPlacementRefusal
  | OwnedStructureOccurrence
  | Omit<InoperableBindingMounts, 'directSources'>
  | MountFault
  | ResourceMountOccurrence
  | DeployProblem

/** What the analysis of a resource found, be it stored or a draft. */
export function masterDataResourceBindingProblems(analysis: ResourceAnalysis): readonly MasterDataProblemSource[] {
  const { unplaced, programSites } = masterDataResourceBindingPhases(analysis)
  const { structural, core, modelTypes, document, programTypes, expressions, references = [] } = unplaced
  const phases = [core, modelTypes, document, programTypes, expressions]
  const errors = [...phases.flatMap((phase) => phase.errors), ...references]
  return [
    ...errors.map((issue) => ({ kind: 'bindingError' as const, issue })),
    ...phases.flatMap(({ warnings }) => warnings.map((issue) => ({ kind: 'bindingWarning' as const, issue }))),
    ...structural,
    ...programSites,
  ]
}
