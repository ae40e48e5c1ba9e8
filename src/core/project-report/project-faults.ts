import type { PackageGenerationFailure } from '#codegen/components/planning/generation-scope.ts'
import type { GenerationOutcome } from '#codegen/emit/run/generation-outcome.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { type ProjectGap, projectGapsOf } from '#core/deploy/template/preparation/project-gaps.ts'
import { DeployStackName, type StackNameRefusal } from '#core/model/package-sources/stack-name.ts'
import type { Project } from '#core/model/project/project.ts'
import type { DeployFault } from '#core/validation/deployment/deploy-fault.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'

/** A project, with all that is known of it besides what it holds. */
export type ReportedProject = {
  readonly project: Project
  readonly catalog: Catalog
  /** What its loading reported. */
  readonly load: readonly Diagnostic[]
  /** How the last run of the generator over this very revision ended. */
  readonly run?: GenerationOutcome | undefined
}

/** What keeps an operation on a project from running, or is told before it runs. */
export type ProjectFault =
  /** Its place, its rows, and what the pages tell of it. */
  | { readonly kind: 'fault'; readonly fault: DeployFault }
  | { readonly kind: 'gap'; readonly gap: ProjectGap }
  | { readonly kind: 'noPackages' }
  | { readonly kind: 'stackName'; readonly refusal: StackNameRefusal }
  /** Of a run of the generator that names no place. */
  | { readonly kind: 'run'; readonly error: ApplicationError }
  /** What such a run refuses. */
  | { readonly kind: 'failure'; readonly failure: PackageGenerationFailure }

/** What is wrong with a project as a whole, and is told by none of its packages. */
export type OwnFault = Extract<ProjectFault, { readonly kind: 'gap' | 'stackName' | 'run' }>

/** Without the packages that others lack: these tell it. */
export function gapsBesideDependencies(project: Project, load: readonly Diagnostic[]): readonly ProjectGap[] {
  const missing = new Set<string>(
    project.structure.dependencies.missingDependencies.map(({ dependency }) => dependency.packageId),
  )
  return projectGapsOf(load).filter(({ packageId }) => packageId === undefined || !missing.has(packageId))
}

export function ownFaultsOf({ project, load, run }: Omit<ReportedProject, 'catalog'>): readonly OwnFault[] {
  const gaps = gapsBesideDependencies(project, load)
  // Nothing has to be built for that: the name stays wrong while other errors keep the package from being sent.
  const stacks = Array.from(project, ({ id, name, masterDataResources }) => ({
    packageId: id,
    packageName: name,
    stackName: name,
    isSent: !masterDataResources.isEmpty,
  }))
  const refusals = DeployStackName.conflictsOf(
    stacks.filter(({ isSent }) => isSent),
    stacks.filter(({ isSent }) => !isSent),
  )
  return [
    ...gaps.map((gap): OwnFault => ({ kind: 'gap', gap })),
    ...refusals.map((refusal): OwnFault => ({ kind: 'stackName', refusal })),
    ...runFaultsOf(run),
  ]
}

/** Why a run was refused as a whole. */
export const runFaultsOf = (run: GenerationOutcome | undefined): readonly OwnFault[] =>
  run?.kind === 'failure' && run.failures.length === 0 ? [{ kind: 'run', error: run.error }] : []
