import type { UiComponentItem, UiComponentItemKind } from '#core/model/ui-components/component-item.ts'
import type { ItemPlace } from '#core/rows/checks/finding-place.ts'
import type { UiComponentItemId } from '#core/values/names/identifiers.ts'
import type { UiItemIssue } from './item-issue.ts'
import type { UiOwnerFailure } from './item-owner.ts'

/** What is wrong with a component, or with one item of it. */
export type UiComponentFault =
  | {
      readonly kind: 'target'
      readonly failure: Exclude<UiOwnerFailure['kind'], 'sourceNotOperable'> | 'elementsWithoutKey'
    }
  | {
      readonly kind: 'item'
      readonly itemId: UiComponentItemId
      readonly itemName: string
      readonly itemKind: UiComponentItemKind
      readonly issue: UiItemIssue
    }

/** What has no name yet is known by its class. */
export const itemPlaceOf = ({ id, name, componentClassName, kind }: UiComponentItem) =>
  ({ kind: 'item', itemId: id, itemName: name || componentClassName, itemKind: kind }) as const satisfies ItemPlace
