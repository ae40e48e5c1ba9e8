import type { UiComponentItemKind } from '#core/model/ui-components/component-item.ts'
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
