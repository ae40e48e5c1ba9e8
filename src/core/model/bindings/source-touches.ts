import type { MasterDataResourceId, PropertyId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { BindingSource, isDependencyResource, lastHopOf } from './binding-source.ts'

/** A property that a source reads: the value itself, or a reference on the way to it. */
export type BindingSourcePropertyTouch = {
  readonly mountPath: MountPath
  readonly propertyId: PropertyId
  readonly role: 'terminal' | 'refChainHop'
}

/** The resources of the package that holds a binding, as far as their mounts are asked for. */
type MountedResources<Resource> = {
  readonly masterDataResources: {
    readonly get: (id: MasterDataResourceId) => Resource | undefined
    readonly resolveEffectiveMountPath: (resource: Resource) => MountPath | undefined
  }
}

type BindingSourceTouchContext<Resource> = {
  /** Scopes before it are walked already. */
  readonly scopeStart?: number
  readonly resourcePackage: MountedResources<Resource>
  /** The mount of the resource that holds the binding. */
  readonly originMountPath?: MountPath | undefined
}

export function iterateBindingSourcePropertyTouches<Resource>(
  source: BindingSource,
  context: BindingSourceTouchContext<Resource>,
): readonly BindingSourcePropertyTouch[] {
  const { terminal } = source
  if (terminal.kind === 'direct') {
    return [{ mountPath: terminal.mountPath, propertyId: terminal.propertyId, role: 'terminal' }]
  }
  const touches: BindingSourcePropertyTouch[] = []
  if (!source.scopes.slice(context.scopeStart).some(isDependencyResource)) {
    let mountPath = chainOrigin(source, context)
    for (const { refPropertyId, targetMountPath } of terminal.refChain) {
      if (mountPath !== undefined) touches.push({ mountPath, propertyId: refPropertyId, role: 'refChainHop' })
      mountPath = targetMountPath
    }
  }
  const { targetMountPath } = lastHopOf(terminal.refChain)
  return [...touches, { mountPath: targetMountPath, propertyId: terminal.propertyId, role: 'terminal' }]
}

/**
 * The mounts where a source may read the property when its touches don't tell. An absent entry is a read at a mount
 * that nobody knows.
 */
export function unattributedBindingSourcePropertyMounts(
  { terminal }: BindingSource,
  isSourcePackageKnown: boolean,
  propertyId: PropertyId,
): readonly (MountPath | undefined)[] {
  if (terminal.kind === 'direct') return [terminal.mountPath]
  if (isSourcePackageKnown) return [undefined]
  const departures = terminal.refChain.flatMap(({ refPropertyId }, index) =>
    refPropertyId === propertyId ? [terminal.refChain[index - 1]?.targetMountPath] : [],
  )
  if (terminal.propertyId !== propertyId) return departures
  return [...departures, lastHopOf(terminal.refChain).targetMountPath]
}

/** The mount that holds the first reference: that of the last parent on the way, else that of the resource itself. */
function chainOrigin<Resource>(
  source: BindingSource,
  { scopeStart, resourcePackage: { masterDataResources }, originMountPath }: BindingSourceTouchContext<Resource>,
): MountPath | undefined {
  const parentId = BindingSource.localParentResourceIds(source, scopeStart).at(-1)
  if (parentId === undefined) return originMountPath
  const parent = masterDataResources.get(parentId)
  return parent && masterDataResources.resolveEffectiveMountPath(parent)
}
