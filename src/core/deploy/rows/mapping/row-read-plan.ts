/*
 * Works out which host entries the master data of a package reads, from mounts, bindings and
 * programs and without looking at a single row. For each resource the mounts are gathered, turned
 * into entries and freed of repeats by their key; the union over all resources and the set of type
 * keys then follow from those lists. The finished plan is kept by the identity of the project
 * structure and by package id, so project revisions that share a structure object share the plan.
 */
import type { HostMappingEntry, OrdinaryHostEntry } from '#core/deploy/rows/deploy-row-types.ts'
import { ActionProgram } from '#core/model/bindings/action-program.ts'
import { getStructuralBindingSources } from '#core/model/bindings/binding-kinds.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { bindMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { typeResolutionsOf } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { materializedRequestBindings } from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'

/** Whose rows the master data of a package reads. */
type RowReadPlan = {
  /** Of all resources, each once. */
  readonly roots: readonly HostMappingEntry[]
  /**
   * A resource whose mounts all lead nowhere still has its place here, with an empty list.
   */
  readonly ofResource: ReadonlyMap<MasterDataResourceId, readonly HostMappingEntry[]>
  /** By the text of the type. Rows that hold the elements of a list count too. */
  readonly typeKeys: ReadonlySet<string>
}

/** Two entries share a key when they read the same declaration under the same name. */
export function hostMappingEntryKey(entry: HostMappingEntry): string {
  // An inline element has no type name or declaring site of its own in the entry, so its mount
  // path is the whole key.
  if (entry.kind === 'inlineElement') return MountPath.toResolutionKey(entry.mount)
  const { typeName, mountedTypeId, readOnlySite } = entry
  // JSON keeps the three parts apart whatever characters a name holds. A local `Item` gives
  // `["Item",null,"dt_Item"]`, the same type read from the package `game` gives
  // `["Item","game","dt_Item"]`, so the two stay separate entries.
  return JSON.stringify([typeName, readOnlySite?.packageId ?? null, readOnlySite?.domainTypeId ?? mountedTypeId])
}

/**
 * Structure and package id are the whole key, so a plan may depend on nothing else; reading a row
 * while computing it would leave a stale plan behind after an edit of that row. The weak key lets
 * plans go together with their structure.
 */
const plansOfStructure = new WeakMap<ProjectStructure, Map<PackageId, RowReadPlan>>()

/** Follows from no row. Mounts that lead nowhere are left out: their resources tell of them. */
export const rowReadPlanOf = (bound: ProjectPackage): RowReadPlan =>
  cachedComputeTwoLevel(plansOfStructure, bound.project.structure, bound.pkg.id, () => {
    const ofResource = new Map(
      bound.pkg.masterDataResources.toArray().map((resource) => {
        const entries = mountsReadBy(bound, resource).flatMap((mount) => hostMappingEntryOf(bound, mount) ?? [])
        return [resource.id, distinctEntries(entries)]
      }),
    )
    // Resources often share a mount, so the lists are freed of repeats once more after they are
    // joined.
    const roots = distinctEntries([...ofResource.values()].flat())
    return { roots, ofResource, typeKeys: new Set(roots.flatMap((entry) => typeKeyOf(bound, entry) ?? [])) }
  })

function typeKeyOf(bound: ProjectPackage, entry: HostMappingEntry): string | undefined {
  // For an inline element this is the type of the row that holds the list, since those are the
  // rows that have to be read.
  const type =
    entry.kind === 'inlineElement'
      ? bound.resolveMountPathToTypeResolution(entry.mount.host)?.resolution.canonicalType
      : typeResolutionsOf(bound.project.structure).at(siteOfEntry(bound.pkg.id, entry))?.canonicalType
  return type && PackageTypeKey.toKeyString(type)
}

/**
 * An entry without a read-only site was mounted locally, so the reading package is also the
 * declaring one.
 */
const siteOfEntry = (packageId: PackageId, { readOnlySite, mountedTypeId }: OrdinaryHostEntry): PackageTypeKey =>
  readOnlySite ?? { packageId, domainTypeId: mountedTypeId }

/** Nothing for a mount of a type that does not exist. */
export function hostMappingEntryOf(bound: ProjectPackage, mount: MountPath): HostMappingEntry | undefined {
  if (mount.kind === 'inlineElement') {
    return bound.resolveMountPathToSite(mount) && { kind: 'inlineElement', mount }
  }
  const mounted = bound.resolveMountPathToTypeResolution(mount)
  if (mounted === undefined) return undefined
  const { declaration, resolved } = mounted.resolution
  const entry = { kind: 'ordinary', typeName: resolved.name, mountedTypeId: declaration.domainTypeId } as const
  // Only a mount that is not local carries its declaration along; this is what sets its key apart
  // from that of a local type.
  return mount.kind === 'local' ? entry : { ...entry, readOnlySite: declaration }
}

function mountsReadBy({ pkg }: ProjectPackage, resource: MasterDataResource): readonly MountPath[] {
  const { mount, ancestors } = bindMasterDataResource(pkg.structure, resource).rowScopeAncestry
  const fanout = MasterDataRowSelection.fanoutOf(resource.rowSelection)
  const mounts: MountPath[] = [
    ...(mount === undefined ? [] : [mount]),
    ...(fanout === undefined ? [] : [MountPath.local(fanout.childDomainTypeId)]),
    ...ancestors.map((ancestor) => ancestor.mount),
  ]
  // The same mount may come in several times, from the resource itself, its ancestors and its
  // bindings. That does no harm, because the entries are made distinct by key afterwards.
  collectBindingMountTypes(resource, (read) => mounts.push(read))
  return mounts
}

/** Visits a mount as often as bindings and programs read it; behind resources of other packages there are none. */
function collectBindingMountTypes(resource: MasterDataResource, visit: (mount: MountPath) => void): void {
  // Scopes without a program drop out here.
  const programs = MasterDataResource.programScopes(resource).flatMap(({ program }) => program ?? [])
  // The request bindings of a program count like those declared on the resource. A concrete
  // program is covered by them alone, while the other kinds add their own sources below.
  const scopes = [resource.declaredBindings, ...programs.map(materializedRequestBindings)]
  const sources = [
    ...scopes.flatMap(({ preferredBindings }) => preferredBindings.toArray().flatMap(getStructuralBindingSources)),
    ...programs.flatMap((program) => (program.kind === 'concrete' ? [] : ActionProgram.collectSources(program))),
  ]
  for (const mount of sources.flatMap(BindingSource.iterateLocalScopeMountEntries)) visit(mount)
}

/**
 * A map keeps the place of the first entry with a key and the value of the last, so the order of
 * first reads is preserved.
 */
const distinctEntries = (entries: readonly HostMappingEntry[]): readonly HostMappingEntry[] => [
  ...new Map(entries.map((entry) => [hostMappingEntryKey(entry), entry])).values(),
]
