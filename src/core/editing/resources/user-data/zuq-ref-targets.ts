import type { ZuqKeyMapping } from '#core/model/bindings/user-data/zuq-ref-binding.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { resolvePropertyReferenceTarget } from '#core/rows/binding-analysis/choices/reference-nodes.ts'
import { evaluateZuqRefKeyMappingTarget } from '#core/rows/binding-analysis/targets/zuq-ref-targets.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'
import type { PlayerRows } from './player-rows.ts'

/** Where a key of a resource name can go, with the property of the row that takes it. */
export type ZuqKeyTargetOption = {
  readonly target: Omit<ZuqKeyMapping, 'extractedKeyName'>
  readonly property: DomainTypeProperty
}

/** Texts of the rows themselves, and references, which take the id of the row that the name means. */
export function zuqKeyTargets({ mountPath, site }: PlayerRows, bound: ProjectPackage): readonly ZuqKeyTargetOption[] {
  if (mountPath.kind === 'inlineElement') return []
  return mountedSiteEffectiveProperties(site).ordered.flatMap(({ id }) => {
    const referenced = resolvePropertyReferenceTarget(id, mountPath, site, bound)
    const target =
      referenced === undefined
        ? { targetMountPath: mountPath, targetKeyPropertyId: id }
        : { targetMountPath: referenced, targetKeyPropertyId: RESERVED_ID }
    const taken = evaluateZuqRefKeyMappingTarget(target, site, bound)
    return taken.kind === 'success' ? [{ target, property: taken.value }] : []
  })
}
