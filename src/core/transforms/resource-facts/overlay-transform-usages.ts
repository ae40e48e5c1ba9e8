import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import { TransformCall } from '#core/model/bindings/transform-invocation.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { OverlayTransform } from '#core/transforms/transform-checks/overlays/overlay-transform-selection.ts'
import {
  materializeContextsOf,
  materializeResolutions,
} from '#core/transforms/transform-checks/overlays/resource-transforms.ts'
import type { PropertyBindingScan } from './binding-scan.ts'
import { isHeldByRows, type PropertyUsageTarget } from './usage-targets.ts'

/** Transforms that packages lay over the actions of a resource read its rows too, though the resource names them not. */
export function collectOverlayTransformUsages(
  scan: PropertyBindingScan,
  resources: Iterable<MasterDataResource>,
): void {
  for (const resource of resources) {
    for (const resolution of materializeResolutions(resource, scan.bound)) {
      const { scope, actionPropertyIndex } = resolution.target
      for (const overlay of materializeContextsOf(resolution)) {
        if (!readsTarget(overlay, scan.target)) continue
        scan.add(resource, {
          kind: 'bindingRead',
          determination: 'determined',
          kvxPropertyName: ACTION_PROGRAM_PATH,
          source: { kind: 'overlayTransform', declaration: overlay.hostResolution.declaration },
          ...(scope.kind === 'rootProgram' ? {} : { actionProperty: scope.propertyName }),
          ...(actionPropertyIndex === undefined ? {} : { actionPropertyIndex }),
        })
      }
    }
  }
}

function readsTarget({ transform, hostResolution }: OverlayTransform, target: PropertyUsageTarget): boolean {
  const { declaration, canonicalType: type } = hostResolution
  const coordinate = type && ({ kind: 'ordinary', type } as const)
  return (
    TransformCall.argumentsDepthFirst(transform.invocation).some(
      ({ source }) => source.kind === 'domainProperty' && source.propertyId === target.propertyId,
    ) && isHeldByRows(target, { kind: 'ordinary', declaration, coordinate })
  )
}
