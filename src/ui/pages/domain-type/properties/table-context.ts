import { createContext } from 'react'
import type { NewProperty, PropertyUpdate } from '#core/editing/domain-type/commands/properties.ts'
import type { PropertyView } from '#core/editing/domain-type/views/read-view.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { Result } from '#core/values/result.ts'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'

/** Cells of a row that open something. All rows share what they open. */
export type OpeningCell = 'type' | 'target' | 'values' | 'binding' | 'requirement' | 'actions'

export type OpenedCell = {
  readonly cell: OpeningCell
  readonly propertyId: PropertyId | undefined
  readonly button: HTMLElement | null
  readonly isOpen: boolean
}

/** What all rows of a table share. It stays the same while properties change, so that only changed rows are drawn. */
export type PropertyTableContext = {
  readonly t: Translate
  readonly language: string
  readonly isEditable: boolean
  /** For people who know tables: nothing tells them what carries a value. */
  readonly isSimple: boolean
  /** A dialog keeps the focus to itself, so that what opens must stand inside it. */
  readonly isInDialog: boolean
  /** Gives the reason when the name is refused; `drop` takes back what was typed. */
  readonly rename: (property: PropertyView, name: string, drop: () => void) => LateText | undefined
  /** Gives an inherited property another name in this type alone; a blank one takes that away. */
  readonly renameInherited: (property: PropertyView, name: string) => LateText | undefined
  readonly update: (property: PropertyView, update: PropertyUpdate) => LateText | undefined
  readonly open: (opened: OpenedCell) => void
  readonly openRecords: (propertyId: PropertyId) => void
  readonly select: (propertyId: PropertyId) => void
  /** Only for properties of records. */
  readonly toggleKey: ((propertyId: PropertyId, isMember: boolean) => void) | undefined
}

export type SimpleProperties = {
  /** Also for a type that is not edited itself; nothing where the project has no package that could keep it. */
  readonly addProperty: ((property: NewProperty) => Result<unknown, DisplayError>) | undefined
}

/** Given around the properties of a table in simple mode. */
export const SimplePropertiesContext = createContext<SimpleProperties | undefined>(undefined)
