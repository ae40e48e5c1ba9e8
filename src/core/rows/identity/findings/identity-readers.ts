/*
 * Decides whether a deployment, the asset generator or nobody needs the ids of a type's rows in a
 * package. Two questions share one ranking and differ in the set of types that counts as read by a
 * deployment: one also follows key references from the types of master data, the other stops at
 * those types. The sets and the answers about assets are cached per project structure in weak
 * maps, so they hold as long as a structure does not change once it has been asked about.
 */
import { ActionProgram } from '#core/model/bindings/action-program.ts'
import { collectReferencedMounts } from '#core/model/bindings/binding-references.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { structureTypeIndexOf } from '#core/model/project/types/type-index.ts'
import { typeResolutionsOf } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { electedResolution, keyReferencesOf, keyTargetsOf } from '#core/rows/identity/references/key-targets.ts'
import { cachedCompute, cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'

/** Who needs the ids of a type's rows, the most urgent first. */
const DEPLOY_IDENTITY_READER_ORDER = ['deploy', 'generation', 'none'] as const

export type IdentityReader = (typeof DEPLOY_IDENTITY_READER_ORDER)[number]

/** A deployment reads what master data is made from, the generator what it writes into assets. */
export const rowIdentityReaderOf = (project: Project, packageId: PackageId, type: PackageTypeKey): IdentityReader =>
  readerAmong(typesReadByDeploy(project.structure), project, packageId, type)

/** The same for the ids that rows store. Keys that refer to a row take the one that it should have. */
export const storedIdReaderOf = (project: Project, packageId: PackageId, type: PackageTypeKey): IdentityReader =>
  readerAmong(typesOfMasterData(project.structure), project, packageId, type)

/**
 * `readByDeploy` holds types by their text and is all that differs between the two questions
 * above.
 */
function readerAmong(
  readByDeploy: ReadonlySet<string>,
  project: Project,
  packageId: PackageId,
  type: PackageTypeKey,
): IdentityReader {
  // Rows of a package that does not reach the type are not part of it.
  if (!project.structure.dependencies.closureIncludes(packageId, type.packageId)) return 'none'
  // Asked before the assets, so a type that both read counts as `deploy`, the more urgent.
  if (readByDeploy.has(PackageTypeKey.toKeyString(type))) return 'deploy'
  // One declaration of the type with one `assetDelivery` property is enough for `generation`.
  return generationWritesAssetsOf(project, type) ? 'generation' : 'none'
}

/**
 * By structure, then by the text of the type. The weak outer map lets the answers go together with
 * their structure.
 */
const assetTypesOfStructure = new WeakMap<ProjectStructure, Map<string, boolean>>()

/** Whether the rows of a type reach the game as assets too. */
const generationWritesAssetsOf = ({ structure, typeIndex }: Project, type: PackageTypeKey): boolean =>
  cachedComputeTwoLevel(assetTypesOfStructure, structure, PackageTypeKey.toKeyString(type), () =>
    typeIndex
      .declarationsOfCanonicalType(type)
      .some(({ resolution }) =>
        resolution.resolved.effectiveProperties.ordered.some(({ bindingHint }) => bindingHint === 'assetDelivery'),
      ),
  )

const readTypesOfStructure = new WeakMap<ProjectStructure, ReadonlySet<string>>()

/** By the text of the type. The ids of rows also stand in those of rows whose key refers to them. */
const typesReadByDeploy = (structure: ProjectStructure): ReadonlySet<string> =>
  cachedCompute(readTypesOfStructure, structure, () => {
    const read = new Set<string>()
    // Starts with the types that master data of any package refers to, and grows while the loop
    // runs.
    const waiting = structure.toArray().flatMap((pkg) => typesReadByMasterData(structure, pkg))
    // `for...of` over an array also visits what is pushed meanwhile, so references are followed to
    // any depth. If `Shop` is read and its key refers to `Item`, then `Item` is pushed, visited
    // and read as well.
    for (const type of waiting) {
      const text = PackageTypeKey.toKeyString(type)
      // Ends the walk where keys refer to each other in a circle, and skips types that several
      // resources name.
      if (read.has(text)) continue
      read.add(text)
      // A type without an elected resolution stays in the set, but its key leads no further.
      const resolved = electedResolution(structure, type)?.resolved
      for (const reference of resolved === undefined ? [] : keyReferencesOf(resolved)) {
        // References are resolved from the package that owns the type, not from the one whose
        // master data led here.
        const target = keyTargetsOf(structure, type.packageId, 'deploy').targetOf(reference)
        if (target.kind === 'resolved') waiting.push(target.type)
      }
    }
    return read
  })

/**
 * Kept apart from the map above because the same structure has two answers: a type reached just
 * through a key is in the other set and not in this one.
 */
const masterDataTypesOfStructure = new WeakMap<ProjectStructure, ReadonlySet<string>>()

const typesOfMasterData = (structure: ProjectStructure): ReadonlySet<string> =>
  cachedCompute(
    masterDataTypesOfStructure,
    structure,
    () =>
      new Set(
        structure
          .toArray()
          .flatMap((pkg) => typesReadByMasterData(structure, pkg))
          .map(PackageTypeKey.toKeyString),
      ),
  )

/**
 * Collects types in two ways, by the type ids that a resource names and by its mounts into
 * dependencies. Repeats are left in, as both callers remove them.
 */
function typesReadByMasterData(structure: ProjectStructure, pkg: PackageStructure): readonly PackageTypeKey[] {
  // A list of one type or none, so that `flatMap` drops what does not resolve. The canonical type
  // is taken so that its text equals the one that rows are asked about with.
  const canonicalTypeOf = (packageId: PackageId, domainTypeId: DomainTypeId): readonly PackageTypeKey[] => {
    const type = typeResolutionsOf(structure).at({ packageId, domainTypeId })?.canonicalType
    return type === undefined ? [] : [type]
  }
  return pkg.masterDataResources.toArray().flatMap((resource) => [
    ...MasterDataResource.referencedTypeIds(resource).flatMap((typeId) => canonicalTypeOf(pkg.id, typeId)),
    ...mountsOf(resource).flatMap((mount) => {
      const route = MountPath.typeRoute(mount)
      // A mount with another kind of route adds nothing here.
      if (route.kind !== 'dependency') return []
      const found = structureTypeIndexOf(structure).resolveDependencyMount(pkg, route)
      // The mount may lead to a type of another package, so the type is looked up under the
      // package that matched and not under `pkg`.
      return found.kind === 'resolved' ? canonicalTypeOf(found.match.pkg.id, found.match.domainType.id) : []
    }),
  ])
}

/**
 * Mounts stand in three places: on the resource itself, in its declared bindings, and in the
 * sources of its action programs. A type mounted in a place left out here would count as not read.
 */
const mountsOf = (resource: MasterDataResource): readonly MountPath[] => [
  ...(resource.ownMountPath === undefined ? [] : [resource.ownMountPath]),
  ...resource.declaredBindings
    .toArray()
    .flatMap((binding) => collectReferencedMounts(binding).map((found) => found.mountPath)),
  ...MasterDataResource.programScopes(resource).flatMap(({ program }) =>
    program === undefined ? [] : ActionProgram.collectSources(program).flatMap(BindingSource.mountPaths),
  ),
]
