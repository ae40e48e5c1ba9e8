import { createContext } from 'react'

type Edit<Thing> = { readonly base: Thing; readonly edited: Thing }

type EditedThing<Thing> = {
  /** As the page shows it now. */
  readonly present: () => Thing | undefined
  readonly put: (next: Thing) => void
  /** The present thing with what the edit changes. */
  readonly rebase: (edit: Edit<Thing>, present: Thing) => Thing
}

/** What was changed in a thing since a field of its page got the focus. What others change meanwhile is no part of it. */
export class FieldEdits<Thing> {
  readonly #thing: EditedThing<Thing>
  #edit: Edit<Thing> | undefined

  constructor(thing: EditedThing<Thing>) {
    this.#thing = thing
  }

  /** A field has got the focus. */
  readonly begin = (): void => {
    this.#edit = undefined
  }

  add(present: Thing, next: Thing): void {
    this.#edit = { base: this.#withoutEdit(present), edited: next }
  }

  /** Brings back what the field held when it got the focus. It gives false when the field still holds that. */
  readonly takeBack = (): boolean => {
    const present = this.#thing.present()
    const before = present && this.#withoutEdit(present)
    if (before === undefined || before === present) return false
    this.#thing.put(before)
    this.begin()
    return true
  }

  #withoutEdit(present: Thing): Thing {
    if (this.#edit === undefined) return present
    const { base, edited } = this.#edit
    return this.#thing.rebase({ base: edited, edited: base }, present)
  }
}

/** For the fields of a page, which take back on Escape. */
export const FieldEditsContext = createContext<Pick<FieldEdits<unknown>, 'begin' | 'takeBack'>>({
  begin() {},
  takeBack: () => false,
})
