/*
 * Works out for which action properties the stored cells matter less, because overlays supply the
 * actions. It first records each property that an overlay declares a transform for, then walks the
 * resources of all packages and marks the properties that are still sent without a transform or
 * without a replacing one. Reads only update outcomes that exist already, so the declarations must
 * be recorded first. Flags only go from false to true, so the order of packages and resources does
 * not change the result.
 */
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { iterateMasterDataReads, readOf } from '#core/rows/binding-access/binding-reads.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { materializeResolutions, type TransformResolution } from './resource-transforms.ts'

/** Properties of a type whose cells matter less, because transforms of overlays give the actions. */
type TransformRowTargets = {
  /** No resource sends them without a transform. */
  readonly filled: ReadonlySet<PropertyId>
  /** No resource sends what the rows store. */
  readonly replaced: ReadonlySet<PropertyId>
}

/** What is known of a property that transforms fill. */
type ReadOutcome = { replaceTransformed: boolean; sentUnfilled: boolean; sentUnreplaced: boolean }

/**
 * The outer key is the text of the canonical type, so overlays that several packages lay over one
 * type share an entry.
 */
type Outcomes = Map<string, Map<PropertyId, ReadOutcome>>

const targetsOfStructure = new WeakMap<ProjectStructure, ReadonlyMap<string, TransformRowTargets>>()

/** By the text of the type. A type whose properties no transform fills is left out. */
export const projectTargets = (project: Project): ReadonlyMap<string, TransformRowTargets> =>
  cachedCompute(targetsOfStructure, project.structure, () => {
    const outcomes = recordDeclaredTransforms(project)
    // With no declared transform there is no outcome that a read could change, so the walk is
    // skipped.
    if (outcomes.size > 0) {
      for (const { id } of project) {
        const bound = requirePackage(project, id)
        for (const resource of bound.pkg.masterDataResources) recordResourceReads(outcomes, resource, bound)
      }
    }
    return new Map(Array.from(outcomes, ([type, properties]) => [type, targetsOf(properties)]))
  })

/**
 * With replaceTransformed and sentUnreplaced true and sentUnfilled false, a property is filled but
 * not replaced. One that only has appends and that nobody reads is filled too, yet never replaced,
 * since replaceTransformed stays false.
 */
function targetsOf(properties: ReadonlyMap<PropertyId, ReadOutcome>): TransformRowTargets {
  const idsWhere = (holds: (outcome: ReadOutcome) => boolean) =>
    new Set([...properties].flatMap(([id, outcome]) => (holds(outcome) ? [id] : [])))
  return {
    filled: idsWhere(({ sentUnfilled }) => !sentUnfilled),
    replaced: idsWhere(({ replaceTransformed, sentUnreplaced }) => replaceTransformed && !sentUnreplaced),
  }
}

function recordDeclaredTransforms(project: Project): Outcomes {
  const outcomes: Outcomes = new Map()
  for (const pkg of project) {
    for (const { canonicalType, domainType } of project.typeIndex.resolvedTypesInPackage(pkg).values()) {
      if (canonicalType === undefined || domainType.kind === 'local') continue
      for (const { targetPropertyId, mode } of domainType.actionPropertyTransforms) {
        // Entries are made only inside this loop, so an overlay without transforms adds no type to
        // the map.
        const properties = entryOf(outcomes, PackageTypeKey.toKeyString(canonicalType), () => new Map())
        const outcome = entryOf(properties, targetPropertyId, () => ({
          replaceTransformed: false,
          sentUnfilled: false,
          sentUnreplaced: false,
        }))
        outcome.replaceTransformed ||= mode === 'replace'
      }
    }
  }
  return outcomes
}

/**
 * Expects the outcomes of recordDeclaredTransforms and changes them in place.
 */
function recordResourceReads(outcomes: Outcomes, resource: MasterDataResource, bound: ProjectPackage): void {
  const resolutions = materializeResolutions(resource, bound)
  for (const { owner, sourcePackage, touches } of iterateMasterDataReads(resource, readOf(bound, resource))) {
    if (sourcePackage === undefined) continue
    // The mount path has to be resolved from the package that the read comes from, which need not
    // be the resource's own.
    const source = bound.withPackage(sourcePackage)
    // Programs are matched by identity, not by content: a copy of the program would find no
    // resolution and count as sent without a transform.
    const applied = appliedTransform(resolutions.find(({ target }) => target.program === owner))
    for (const { role, mountPath, propertyId } of touches) {
      if (role !== 'terminal') continue
      const type = source.resolveMountPathToTypeResolution(mountPath)?.resolution.canonicalType
      const outcome = type && outcomes.get(PackageTypeKey.toKeyString(type))?.get(propertyId)
      if (outcome === undefined) continue
      // A read without a transform sets both flags, one with appends alone sets only
      // sentUnreplaced, and a replaced one sets neither.
      outcome.sentUnfilled ||= applied === 'none'
      outcome.sentUnreplaced ||= applied !== 'replace'
    }
  }
}

function appliedTransform(resolution: TransformResolution | undefined): 'none' | 'append' | 'replace' {
  // No transform runs in a conflict, as in materializeContextsOf, so the stored action is what
  // gets sent.
  if (resolution === undefined || resolution.selection.kind === 'conflicted') return 'none'
  return resolution.selection.replace === undefined ? 'append' : 'replace'
}
