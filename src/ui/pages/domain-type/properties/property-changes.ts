import type { NewProperty, PropertyUpdate } from '#core/editing/domain-type/commands/properties.ts'
import type { PropertyView } from '#core/editing/domain-type/views/read-view.ts'
import { languageOf } from '#core/messages/language.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { displayTextIn } from '#ui/pages/domain-type/display-text.ts'

/** In simple mode nobody is asked for a binding, and a name is a title in the language of the window. */
type Mode = { readonly isSimple: boolean; readonly language: string }

/** Brings a value into the game with the assets. */
const FOR_UNITY = { preferredHint: 'assetDelivery' } as const

/** What a property starts with that was added by its name. */
export const newProperty = (id: PropertyId, name: string, { isSimple, language }: Mode): NewProperty =>
  isSimple ? { id, name, titleLanguage: languageOf(language), ...FOR_UNITY } : { id, name }

export const changeOfProperty = (changes: PropertyUpdate, { isSimple }: Pick<Mode, 'isSimple'>): PropertyUpdate =>
  isSimple ? { ...changes, ...FOR_UNITY } : changes

/** What a new name changes. In simple mode the game's code goes on using the old one. */
export function changeOfName(
  { localizedDisplay }: Pick<PropertyView, 'localizedDisplay'>,
  name: string,
  { isSimple, language }: Mode,
): PropertyUpdate {
  if (!isSimple) return { name }
  const { locale } = displayTextIn(localizedDisplay, 'label', language)
  return { localizedDisplay: { [locale]: { label: name } } }
}

/** The order in which one property stands at another place; nothing where there is no such place. */
export const orderWith = (
  ids: readonly PropertyId[],
  id: PropertyId,
  place: number,
): readonly PropertyId[] | undefined =>
  ids[place] === undefined ? undefined : ids.filter((other) => other !== id).toSpliced(place, 0, id)
