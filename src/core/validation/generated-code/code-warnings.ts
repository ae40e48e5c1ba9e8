import type { InlineElementIdentityIssue } from '#core/model/instances/inline-element-ids.ts'
import type { EmbeddedElementIssue } from '#core/validation/ui-components/embedded-parent-issue.ts'
import type { DomainTypeInstanceId, MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { BinderWarning } from './binder-warnings.ts'

/** Why the game cannot know at which place of its list an element stands. */
export type ElementLayoutIssue =
  | EmbeddedElementIssue
  | {
      readonly kind: 'directSibling' | 'fanOutSibling' | 'siblingWithoutParentRef' | 'mountTypeMissing'
      readonly resourceId: MasterDataResourceId
    }
  | {
      readonly kind: 'sharedArrayPosition'
      readonly resourceIds: readonly [MasterDataResourceId, MasterDataResourceId]
    }
  | { readonly kind: 'rowsUnresolved'; readonly rowTypeName: string }

/** What is missing among the assets of a type. */
export type AssetWarning =
  | {
      readonly kind: 'elementSkipped'
      readonly hostRowId: DomainTypeInstanceId
      readonly listName: string
      readonly issue: InlineElementIdentityIssue
    }
  | { readonly kind: 'elementIndexUnsupported'; readonly issue: ElementLayoutIssue }
  | {
      readonly kind: 'elementEntriesSkipped'
      readonly cause: 'parentRefEmpty' | 'notDeployed' | 'repeated'
      readonly rowIds: readonly string[]
    }

/** What the game gets otherwise than its team may expect, or not at all. What a check tells is not among it. */
export type CodeWarning =
  | BinderWarning
  | AssetWarning
  /** The generated classes lack something, of which their types are told. Without a class name the whole component. */
  | { readonly kind: 'componentLeftOut'; readonly className?: string }
  /** Its name is not that of a C# file. */
  | { readonly kind: 'codeTemplateSkipped'; readonly fileName: string }
