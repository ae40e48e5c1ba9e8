/*
 * Lists the rows that a resource can be mounted on and turns the key of a chosen option back into
 * a decision. The options fall into the package's own types, the lists inside those, and types of
 * other packages. They are computed per bound package and kept, and a decision looks its key up in
 * the options it is handed. Choosing a type of another package only reports that an extension is
 * needed; nothing is created here.
 */
import { extendableTypes } from '#core/editing/domain-type/views/extendable-types.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { inNaturalOrder } from '#core/values/collections/ordinal-order.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { type DependencyMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import type { LocalizedDisplayDto } from '#core/values/types/localized-display.ts'
import { type InlineList, inlineListsOf } from './inline-mount-options.ts'

/** Stands for a resource without rows of its own. */
export const MOUNT_PATH_NONE_KEY = 'none'

/**
 * Having no rows gets a key as well, so that it can be chosen like an option; `decideMountOption`
 * turns it back into an undefined path.
 */
export const keyOfMountPath = (mountPath: MountPath | undefined): string =>
  mountPath === undefined ? MOUNT_PATH_NONE_KEY : MountPath.toResolutionKey(mountPath)

type NamedType = {
  readonly typeName: DomainTypeName
  readonly localizedDisplay: LocalizedDisplayDto
}

export type LocalMountOption = NamedType & {
  readonly key: string
  readonly mountPath: MountPath
}

/**
 * The type name and texts are those of the type that holds the list, so the property names tell
 * two lists of one type apart.
 */
type InlineMountOption = LocalMountOption & { readonly propertyNames: InlineList['propertyNames'] }

/** A type of another package, whose rows are sent through an extension that choosing it makes. */
type DependencyMountOption = NamedType & {
  readonly key: string
  readonly packageId: PackageId
} & (
    | { readonly kind: 'extend'; readonly mountPath: DependencyMountPath }
    /** A type of the package has the name that the extension would get. */
    | { readonly kind: 'nameTaken' }
    /** Several packages have a type of that id, or its source is broken. */
    | { readonly kind: 'unclear' }
  )

export type MountPathOptions = {
  readonly localTypes: readonly LocalMountOption[]
  readonly inlineElements: readonly InlineMountOption[]
  /** Those that cannot be chosen stand last. */
  readonly dependencyTypes: readonly DependencyMountOption[]
}

/**
 * The keys are held weakly, so an entry does not keep its package alive.
 */
const optionsOfPackages = new WeakMap<ProjectPackage, MountPathOptions>()

/** The types, and lists inside them, whose rows a resource of the package can read. */
export function resolveMountPathOptions(project: Project, pkg: Package): MountPathOptions {
  // The callback also reads `project` and `pkg` from the call that fills the entry, so the bound
  // package must stand for exactly that pair.
  return cachedCompute(optionsOfPackages, requirePackageRevision(project, pkg), (bound) => {
    const localTypes = inNaturalOrder(bound.pkg.domainTypes.toArray(), ({ name }) => name).map((type) => {
      const mountPath = MountPath.local(type.id)
      const root = project.typeIndex.canonicalType(pkg, type.id)
      const extended = root && project.typeIndex.resolveCanonicalType(pkg, root)?.domainType
      // The texts of the canonical type are handed over as the base for the type's own; when none
      // is found, the base is empty.
      const localizedDisplay = type.localizedDisplay.textsOver(extended?.localizedDisplay.texts ?? {})
      return { key: keyOfMountPath(mountPath), typeName: type.name, localizedDisplay, mountPath }
    })
    return {
      localTypes,
      inlineElements: localTypes.flatMap(({ mountPath: host, typeName, localizedDisplay }) =>
        inlineListsOf(host, bound).map((list) => ({
          ...list,
          key: keyOfMountPath(list.mountPath),
          typeName,
          localizedDisplay,
        })),
      ),
      dependencyTypes: dependencyTypesOf(bound),
    }
  })
}

function dependencyTypesOf(bound: ProjectPackage): readonly DependencyMountOption[] {
  const { project, pkg } = bound
  const options = extendableTypes(project, pkg).map(({ pkg: source, domainType }): DependencyMountOption => {
    const mountPath = mountPathTo(bound, source.id, domainType.id)
    // The name is read through the mount path where that resolves, since this is the name compared
    // with the package's own types below.
    const typeName = (mountPath && bound.resolveMountPath(mountPath)?.domainType.name) ?? domainType.name
    const localizedDisplay = domainType.localizedDisplay.texts
    // The key is built from the ids of the source and not from a mount path, because an `unclear`
    // option has none.
    const named = { key: `${source.id}/${domainType.id}`, typeName, localizedDisplay, packageId: source.id }
    if (mountPath === undefined) return { ...named, kind: 'unclear' }
    // If the package already has a type `Item`, a dependency type `Item` becomes `nameTaken` and
    // gets no mount path.
    return pkg.domainTypes.findByDeclarationName(typeName) === undefined
      ? { ...named, kind: 'extend', mountPath }
      : { ...named, kind: 'nameTaken' }
  })
  const ordered = inNaturalOrder(options, ({ typeName }) => typeName)
  // Filtering twice keeps the natural order within both groups: A (taken), B and C (both
  // extendable) come out as B, C, A.
  return [...ordered.filter(({ kind }) => kind === 'extend'), ...ordered.filter(({ kind }) => kind !== 'extend')]
}

/** Through the first dependency that means this very type by the id. */
function mountPathTo(
  bound: ProjectPackage,
  packageId: PackageId,
  typeId: DependencyMountPath['typeId'],
): DependencyMountPath | undefined {
  // Several dependencies can lead to the same type; the order of the graph decides which path is
  // used.
  for (const { id } of bound.project.dependencyGraph.getDependencyPackages(bound.pkg).values()) {
    const target = bound.resolveMountedRefTarget({ kind: 'dependency', firstHopPackageId: id }, typeId)
    const root = target?.resolution.canonicalType
    // The type id alone is not enough: the canonical type found through this dependency may belong
    // to another package.
    const isMeant = root?.packageId === packageId && root.domainTypeId === typeId
    // A match whose path is not a dependency path is passed over, and the search goes on with the
    // next dependency.
    if (isMeant && target?.mountPath.kind === 'dependency') return target.mountPath
  }
  return undefined
}

/** What choosing an option does. */
type MountDecision =
  | { readonly kind: 'mount'; readonly mountPath: MountPath | undefined }
  /** The type gets an extension first, which is then mounted. */
  | { readonly kind: 'mountThroughNewOverlay'; readonly mountPath: DependencyMountPath }
  | { readonly kind: 'unavailableOption' | 'unknownOption'; readonly key: string }

/** Rows that can be read, if need be after their type has got an extension. */
export type ReadableRows = Extract<MountDecision, { readonly kind: 'mount' | 'mountThroughNewOverlay' }>

/**
 * Even a readable decision can have an undefined mount path, namely a `mount` without rows.
 */
export const isReadable = (decision: MountDecision): decision is ReadableRows =>
  decision.kind === 'mount' || decision.kind === 'mountThroughNewOverlay'

export function decideMountOption(key: string, options: MountPathOptions): MountDecision {
  // Checked before the options, as none of the lists has an entry for it.
  if (key === MOUNT_PATH_NONE_KEY) return { kind: 'mount', mountPath: undefined }
  const own = [...options.localTypes, ...options.inlineElements].find((option) => option.key === key)
  if (own !== undefined) return { kind: 'mount', mountPath: own.mountPath }
  const dependency = options.dependencyTypes.find((option) => option.key === key)
  // A key that matches no option, such as one kept from before its type was removed, is handed
  // back as unknown.
  if (dependency === undefined) return { kind: 'unknownOption', key }
  // Options of kind `nameTaken` and `unclear` are known but cannot be mounted, so they are told
  // apart from unknown keys.
  return dependency.kind === 'extend'
    ? { kind: 'mountThroughNewOverlay', mountPath: dependency.mountPath }
    : { kind: 'unavailableOption', key }
}
