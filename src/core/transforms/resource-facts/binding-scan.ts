import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { unattributedBindingSourcePropertyMounts } from '#core/model/bindings/source-touches.ts'
import { resolveUserDataMountContext } from '#core/model/bound-resources/user-data-mounts.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type {
  BindingWriter,
  ResourceBindingRead,
  ResourceBindingWrite,
} from '#core/rows/binding-access/access-records.ts'
import { createMountResolver, type MountResolver } from '#core/rows/binding-access/mounted-row-source.ts'
import {
  hasAllBindingSourcePropertyTouches,
  hostMountTouches,
  judgePropertyBindingTouches,
  type MountUsage,
  type PropertyTouch,
  usagesByKind,
} from '#core/rows/binding-access/property-touches.ts'
import { iterateResourceBindingAccess } from '#core/rows/binding-access/resource-access.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { type PropertyUsage, type PropertyUsageSite, type UsageParameterName, usageOriginOf } from './usage-sites.ts'
import { judgeMountUsage, mayMeanTarget, type PropertyUsageTarget } from './usage-targets.ts'

type Resource = MasterDataResource | UserDataResource

/** Collects the uses of one property in the resources of a package. */
export class PropertyBindingScan {
  readonly bound: ProjectPackage
  readonly target: PropertyUsageTarget
  readonly sites: PropertyUsageSite[] = []
  readonly resolveMount: MountResolver

  constructor(bound: ProjectPackage, target: PropertyUsageTarget) {
    this.bound = bound
    this.target = target
    this.resolveMount = createMountResolver(bound)
  }

  add(resource: Resource, usage: PropertyUsage): void {
    this.sites.push({ ...usageOriginOf(this.bound.pkg.id, resource), ...usage })
  }

  addUndetermined(
    resource: Resource,
    kind: 'bindingRead' | 'bindingWrite',
    parameterName: UsageParameterName | undefined,
    unresolvedMountPath: MountPath | undefined,
  ): void {
    this.add(resource, {
      kind,
      determination: 'undetermined',
      ...(parameterName === undefined ? {} : { parameterName }),
      ...(unresolvedMountPath === undefined ? {} : { unresolvedMountPath }),
    })
  }

  judgeMount(mountPath: MountPath): MountUsage {
    return judgeMountUsage(this.target, mountPath, this.resolveMount(mountPath), this.bound)
  }
}

export function collectMasterDataPropertyBindings(
  scan: PropertyBindingScan,
  resources: Iterable<MasterDataResource>,
): void {
  for (const resource of resources) {
    collectResourceBindings(scan, resource, scan.bound.resolveEffectiveMountPath(resource))
  }
}

export function collectUserDataPropertyBindings(
  scan: PropertyBindingScan,
  resources: Iterable<UserDataResource>,
): void {
  for (const resource of resources) {
    const { effectiveTypeMount } = resolveUserDataMountContext(scan.bound.pkg.structure, resource)
    if (effectiveTypeMount !== undefined && scan.judgeMount(effectiveTypeMount) === 'undetermined') {
      scan.addUndetermined(resource, 'bindingRead', undefined, effectiveTypeMount)
    }
    collectResourceBindings(scan, resource, effectiveTypeMount)
  }
}

function collectResourceBindings(scan: PropertyBindingScan, resource: Resource, ownMount: MountPath | undefined): void {
  const { bound, sites } = scan
  const foundBefore = sites.length
  const { reads, writes } = usagesByKind(iterateResourceBindingAccess({ bound, resource, checks: 'withoutCatalog' }))
  for (const read of reads) collectReadMatches(scan, resource, read)
  const readsOwnMount = ownMount !== undefined && scan.resolveMount(ownMount).kind === 'ordinary'
  const decoded = new Set<object>()
  for (const write of writes) {
    if (write.writer.kind !== 'existence' || readsOwnMount) collectWriteMatch(scan, resource, write, decoded)
  }
  // Without the list that holds its rows a resource has none, whatever it binds.
  if (ownMount !== undefined && sites.length === foundBefore) {
    const { kind } = judgePropertyBindingTouches(hostMountTouches(ownMount), scan.target.propertyId, ({ mountPath }) =>
      scan.judgeMount(mountPath),
    )
    if (kind !== 'none') scan.addUndetermined(resource, 'bindingRead', undefined, ownMount)
  }
}

function collectReadMatches(scan: PropertyBindingScan, resource: Resource, read: ResourceBindingRead): void {
  const { bound, target } = scan
  const { propertyId, rowSource } = target
  const { source, parameterName, sourcePackage } = read
  const pkg = sourcePackage ?? namedSourcePackage(source, bound)
  const touches = pkg === undefined && rowSource !== undefined ? [] : read.touches
  if (rowSource !== undefined && !hasAllBindingSourcePropertyTouches(source, touches, propertyId)) {
    collectUnattributedRead(scan, resource, read, { pkg, rowSource })
  }
  const sourceBound = pkg === undefined ? bound : bound.withPackage(pkg)
  const resolveMount = sourceBound === bound ? scan.resolveMount : createMountResolver(sourceBound)
  const expanded = touches.flatMap((touch): readonly PropertyTouch[] => [...hostMountTouches(touch.mountPath), touch])
  const judged = judgePropertyBindingTouches(expanded, propertyId, ({ mountPath }) =>
    judgeMountUsage(
      target,
      mountPath,
      sourcePackage === undefined ? { kind: 'unresolved' } : resolveMount(mountPath),
      sourceBound,
    ),
  )
  if (judged.kind === 'undetermined') scan.addUndetermined(resource, 'bindingRead', parameterName, judged.mountPath)
  if (judged.kind !== 'matched') return
  const { actionProperty } = read
  scan.add(resource, {
    kind: 'bindingRead',
    determination: 'determined',
    kvxPropertyName: parameterName,
    source: { kind: 'structural' },
    ...(actionProperty && { actionProperty: actionProperty.name, actionPropertyIndex: actionProperty.index }),
  })
}

/** The package that the source means, whether its scopes reach it or not; nothing when it is not in the project. */
function namedSourcePackage(source: BindingSource, { pkg, project }: ProjectPackage) {
  const scope = BindingSource.lastDependencyResourceScope(source)
  return scope === undefined ? pkg : project.getPackage(scope.sourcePackageId)
}

type UnattributedRead = {
  readonly pkg: ProjectPackage['pkg'] | undefined
  readonly rowSource: RowSourceCoordinate
}

/** A read of the property at a mount that nobody knows, or whose package is gone. */
function collectUnattributedRead(
  scan: PropertyBindingScan,
  resource: Resource,
  { source, parameterName }: ResourceBindingRead,
  { pkg, rowSource }: UnattributedRead,
): void {
  const { bound, target } = scan
  const host = RowSourceCoordinate.hostType(rowSource)
  const mounts = unattributedBindingSourcePropertyMounts(source, pkg !== undefined, target.propertyId)
  const mayBeRead = (mountPath: MountPath | undefined): boolean => {
    if (mountPath === undefined) {
      return pkg === undefined || bound.project.dependencyGraph.closureIncludes(pkg, host.packageId)
    }
    return pkg === undefined
      ? target.typeIds.has(MountPath.typeId(mountPath))
      : mayMeanTarget(target, mountPath, bound.withPackage(pkg))
  }
  const position = mounts.findIndex(mayBeRead)
  if (position !== -1) scan.addUndetermined(resource, 'bindingRead', parameterName, mounts[position])
}

/** A place that a write names: a mount, or the type of the elements that a decoder fills. */
type NamedWrite =
  | { readonly kind: 'mount'; readonly mountPath: MountPath }
  | { readonly kind: 'listElement'; readonly element: PackageTypeKey; readonly binding: object }

/** `decoded` are the decoders of the resource whose elements were found to have the property. */
function collectWriteMatch(
  scan: PropertyBindingScan,
  resource: Resource,
  write: ResourceBindingWrite,
  decoded: Set<object>,
): void {
  const usage = determinedWrite(write.writer)
  // What a field assignment writes, its binding has read before.
  if (usage === undefined) return
  const { target } = scan
  for (const named of namedWritesOf(write, target.propertyId)) {
    if (named.kind === 'listElement') {
      if (decoded.has(named.binding)) return
      if (target.rowSource?.kind === 'inlineElement' || !target.includesResolvedType(named.element)) continue
      decoded.add(named.binding)
      scan.add(resource, usage)
      return
    }
    const judged = scan.judgeMount(named.mountPath)
    if (judged === 'undetermined') {
      scan.addUndetermined(resource, 'bindingWrite', parameterNameOf(write.writer), named.mountPath)
    }
    if (judged === 'matched') {
      scan.add(resource, usage)
      return
    }
  }
}

/** Where the write names the property: as its binding stores it, then where it really goes. */
function namedWritesOf(write: ResourceBindingWrite, propertyId: PropertyId): readonly NamedWrite[] {
  const { writer, location, storedTarget } = write
  const stored = storedMountOf(write, propertyId)
  const named: readonly NamedWrite[] = stored === undefined ? [] : [{ kind: 'mount', mountPath: stored }]
  if (write.propertyId !== propertyId || (storedTarget !== undefined && write.verdict === 'refused')) return named
  switch (location.kind) {
    case 'noMount':
      return named
    case 'mount': {
      const isNamed = stored !== undefined && MountPath.equals(stored, location.mountPath)
      return isNamed ? named : [...named, { kind: 'mount', mountPath: location.mountPath }]
    }
    case 'listElement':
      return writer.kind === 'decoder' ? [...named, { ...location, binding: writer.binding }] : named
    default:
      return assertNever(location)
  }
}

function storedMountOf({ writer, storedTarget }: ResourceBindingWrite, propertyId: PropertyId): MountPath | undefined {
  if (writer.kind === 'projection' && writer.binding.kind === 'arrayMembership') {
    const { targetMountPath, targetKeyPropertyId, targetPropertyId } = writer.binding
    return [targetKeyPropertyId, targetPropertyId].includes(propertyId) ? targetMountPath : undefined
  }
  return storedTarget?.propertyId === propertyId ? storedTarget.mountPath : undefined
}

const parameterNameOf = (writer: BindingWriter): UsageParameterName | undefined =>
  writer.kind === 'existence' ? undefined : writer.binding.parameterName

function determinedWrite(writer: BindingWriter): PropertyUsage | undefined {
  const determined = { kind: 'bindingWrite', determination: 'determined' } as const
  switch (writer.kind) {
    case 'fieldAssignment':
      return undefined
    case 'existence':
      return { ...determined, source: { kind: 'existence' } }
    case 'zuqRef': {
      const { binding, mapping } = writer
      const { extractedKeyName } = mapping
      return { ...determined, source: { kind: 'zuqRef', parameterName: binding.parameterName, extractedKeyName } }
    }
    case 'projection': {
      const { kind, parameterName: kvxPropertyName } = writer.binding
      return {
        ...determined,
        kvxPropertyName,
        source: { kind: kind === 'arrayMembership' ? kind : 'decodeTarget' },
      }
    }
    case 'decoder':
      return { ...determined, kvxPropertyName: writer.binding.parameterName, source: { kind: 'decodeTarget' } }
    default:
      return assertNever(writer)
  }
}
