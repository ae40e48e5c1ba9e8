/** What the asset of a row holds. */
import type { TypeToPlan } from '#codegen/binders/context/type-to-plan.ts'
import type { FieldStorage } from '#codegen/templates/records/overlay.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'

/** Nothing for what assets cannot hold yet: lists, values in values, and actions. */
export function fieldStorageOf({ type }: DomainTypeProperty): FieldStorage | undefined {
  switch (type.kind) {
    case 'localizedString':
      return { kind: 'localizedText' }
    case 'primitive':
      return { kind: 'scalar', scalar: type.primitiveType }
    case 'ref':
    case 'enum':
      return { kind: 'scalar', scalar: 'string' }
    default:
      return undefined
  }
}

export const hasAssets = ({ properties }: TypeToPlan) =>
  properties.ordered.some((one) => one.bindingHint === 'assetDelivery' && fieldStorageOf(one) !== undefined)
