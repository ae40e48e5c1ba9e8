import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { resolveListInlineElement } from '#core/rows/binding-analysis/sources/lineage-properties.ts'
import { resolveDecodeTargetInlineProperty } from '#core/rows/binding-analysis/targets/decode-targets.ts'
import type { PlayerRows } from './player-rows.ts'

/** A list of records that a list of a player can fill. */
export type DecodedList = {
  readonly property: DomainTypeProperty
  /** Properties of its records that hold a single value. */
  readonly elementProperties: readonly DomainTypeProperty[]
}

const SINGLE_VALUES: ReadonlySet<DomainTypeProperty['type']['kind']> = new Set(['primitive', 'enum', 'ref'])

/** Only types of the package itself take decoded records. */
export function decodedLists({ mountPath, site }: PlayerRows, bound: ProjectPackage): readonly DecodedList[] {
  if (mountPath.kind !== 'local') return []
  return mountedSiteEffectiveProperties(site).ordered.flatMap((property) => {
    const list = property.bindingHint === 'userData' ? resolveDecodeTargetInlineProperty(property) : undefined
    if (list?.kind !== 'success') return []
    const element = resolveListInlineElement(
      { site, propertyId: property.id, targetTypeId: list.value.elementTypeId },
      bound,
    )
    if (element === undefined) return []
    const elementProperties = element.properties.ordered.filter(({ type }) => SINGLE_VALUES.has(type.kind))
    return [{ property, elementProperties }]
  })
}
