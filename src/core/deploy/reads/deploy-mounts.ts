/*
 * Resolves a mount path to what a deployment needs of it: the declaration whose properties are
 * sent, a view of the rows, and the rows themselves. List mounts and type mounts take separate
 * ways to the same result, which is cached per resolver and mount. An empty object means that the
 * path resolves to nothing, whereas a site without rows means that only the reading failed.
 */
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import { type EffectiveProperties, InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountedSite, MountResolution } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InstanceView } from '#core/rows/identity/instance-view.ts'
import type { RowSelection } from '#core/rows/identity/row-selection.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { type DomainTypeMountPath, type InlineElementMountPath, MountPath } from '#core/values/paths/mount-path.ts'

/** What a mount gives to a deployment; nothing of it for a mount that leads nowhere. */
export type DeployMount = {
  /** The declaration whose properties are sent. */
  readonly site?: MountedSite
  /**
   * Set together with `site`, so both are there or neither is.
   */
  readonly view?: InstanceView
  /** Absent when the rows cannot be read. */
  readonly rows?: RowSelection
}

/**
 * Scope and resolver must fit together, since cached mounts are found by the resolver and the
 * mount alone.
 */
export type DeployReader = {
  readonly scope: Pick<PackageReadScope, 'bound' | 'snapshotReader'>
  readonly instanceResolver: DeployInstanceResolver
}

/**
 * Two levels: the resolver first, held weakly, then the resolution key of the mount. Changing what
 * the result depends on beyond these two would hand out stale mounts.
 */
const mountsOfResolver = new WeakMap<DeployInstanceResolver, Map<string, DeployMount>>()

/** The same object for the same mount of one resolver. */
export const deployMountAt = (reader: DeployReader, mount: MountPath): DeployMount =>
  cachedComputeTwoLevel(mountsOfResolver, reader.instanceResolver, MountPath.toResolutionKey(mount), () =>
    mount.kind === 'inlineElement' ? listMount(reader, mount) : typeMount(reader, mount),
  )

/**
 * The site must be an inline element; a path that resolves to another kind gives the empty mount.
 * If the owned rows cannot be read, site and view are still given.
 */
function listMount({ scope, instanceResolver }: DeployReader, mount: InlineElementMountPath): DeployMount {
  const site = scope.bound.resolveMountPathToSite(mount)
  if (site?.kind !== 'inlineElement') return {}
  const { schema } = site
  const owned = instanceResolver.resolveOwnedSource(mount)
  return {
    site,
    view: { kind: 'inlineElement', schema, schemaName: schema.name },
    ...(owned.kind === 'success' ? { rows: owned.value.selection } : {}),
  }
}

/**
 * Two declarations are in play: the rows come from the one that the path leads to, while the site,
 * `viewSite` and the snapshot follow the one whose properties are sent.
 */
function typeMount({ scope, instanceResolver }: DeployReader, mount: DomainTypeMountPath): DeployMount {
  const { bound, snapshotReader } = scope
  const mounted = bound.resolveMountPathToTypeResolution(mount)
  if (mounted === undefined) return {}
  const { declaration, canonicalType, resolved } = mounted.resolution
  const sent = sentDeclarationOf(mounted, bound, instanceResolver)
  const { source, selection } = instanceResolver.scopedRowSourceAt(declaration)
  return {
    site: { kind: 'domainType', ...sent },
    view: {
      kind: 'ordinary',
      criteria:
        mount.kind === 'dependency' && canonicalType !== undefined
          ? { canonicalType }
          : { definitionTypeId: mount.typeId },
      typeName: resolved.name,
      viewSite: sent.resolution.declaration,
      snapshot: snapshotReader.getCompiledSnapshotById(sent.mountedPackage, sent.resolution.declaration.domainTypeId),
    },
    ...(source.kind === 'resolved' ? { rows: selection } : {}),
  }
}

/** Another package can decide with which properties the rows are sent. */
function sentDeclarationOf(
  mounted: MountResolution,
  { project }: ProjectPackage,
  { resolutionSiteFor }: DeployInstanceResolver,
): MountResolution {
  // The resolver is asked by name which declaration applies. Without a canonical type, a site or
  // its package there is nothing to compare, so the mounted declaration stays.
  const { canonicalType, resolved } = mounted.resolution
  const site = resolutionSiteFor(resolved.name)
  const mountedPackage = site && project.getPackage(site.packageId)
  if (canonicalType === undefined || site === undefined || mountedPackage === undefined) return mounted
  const resolution = project.typeIndex.resolvedTypeInPackage(mountedPackage, site.domainTypeId)
  // The name alone is not enough: the other declaration counts only if it stands for the same
  // canonical type. Otherwise a type that merely shares the name would decide which properties are
  // sent.
  const isSameType = resolution?.canonicalType && PackageTypeKey.equals(resolution.canonicalType, canonicalType)
  return isSameType ? { resolution, mountedPackage } : mounted
}

/** Nothing when the type behind the view is not known. */
export const propertiesOfView = (
  view: InstanceView,
  { compiledSnapshotFor }: Pick<DeployInstanceResolver, 'compiledSnapshotFor'>,
): EffectiveProperties | undefined =>
  view.kind === 'inlineElement'
    ? InlineElementSchema.effectiveProperties(view.schema)
    : (view.snapshot ?? compiledSnapshotFor(view.typeName))?.resolved.effectiveProperties
