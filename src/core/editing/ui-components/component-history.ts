import type { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import { type ComponentEdit, isSameComponent, withoutEdit } from './rebase-component.ts'

export type HistoryDirection = 'undo' | 'redo'

/** The edits of a component that can be taken back, and those that were. What others change stays either way. */
export class ComponentHistory {
  readonly #edits: Record<HistoryDirection, readonly ComponentEdit[]> = { undo: [], redo: [] }

  add(edit: ComponentEdit): void {
    this.#edits.undo = [...this.#edits.undo, edit]
    this.#edits.redo = []
  }

  /** What comes of the next step; nothing when none is left that would change the component. */
  step(direction: HistoryDirection, present: UiComponentDefinition): UiComponentDefinition | undefined {
    const edit = this.#edits[direction].at(-1)
    if (edit === undefined) return undefined
    this.#edits[direction] = this.#edits[direction].slice(0, -1)
    const next = withoutEdit(edit, present)
    // Others have changed what the edit did.
    if (isSameComponent(next, present)) return this.step(direction, present)
    const opposite = direction === 'undo' ? 'redo' : 'undo'
    this.#edits[opposite] = [...this.#edits[opposite], { base: present, edited: next }]
    return next
  }
}
