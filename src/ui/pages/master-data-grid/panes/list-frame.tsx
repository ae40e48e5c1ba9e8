/*
 * Draws a list value as numbered places and leaves the look of each element to the caller. The
 * caller's draw function receives the value, findings, callbacks and controls of one element,
 * while the edits go through a hook that also supplies a key for each. The steps of ElementFocus
 * are used up level by level: a frame compares the first with its elements and passes the rest on
 * to the one that matches. A new element, or the one where the steps end, takes the focus.
 */
import { ArrowDown, ArrowUp, type LucideIcon, Plus, Trash2 } from 'lucide-react'
import { createContext, type ReactNode, useContext, useEffect, useRef } from 'react'
import { isStaticList, type StaticList, type StaticValue } from '#core/values/json/static-value.ts'
import { Button } from '#ui/kit/button.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { StoredJson } from '#ui/pages/value-editors/value-marks.tsx'
import type { PaneEditorProps } from './pane-editor.ts'
import { PaneFindings } from './pane-field.tsx'
import { findingsBelow, findingsHere, type PaneFinding } from './pane-findings.ts'
import { useListEdits } from './use-list-edits.ts'

/** Steps to an element that somebody was led to, "list:index" each, as far as they lie below. */
export const ElementFocus = createContext<readonly string[]>([])

export type DrawnElement = {
  readonly index: number
  readonly value: StaticValue
  /**
   * A null takes the element out of the list; any other value replaces it in its place.
   */
  readonly onChange: (value: StaticValue) => void
  readonly findings: readonly PaneFinding[]
  /** To move and remove the element; nothing while nobody can. */
  readonly controls: ReactNode
  /** Somebody has just added it, or was led to something in it. */
  readonly isOpen: boolean
}

type ListFrameProps = Pick<PaneEditorProps<unknown>, 'propertyId' | 'value' | 'onChange' | 'disabled' | 'findings'> & {
  readonly drawElement: (element: DrawnElement) => ReactNode
  /** A new element takes the keyboard, to be filled. */
  readonly entersNew: boolean
  /** Ends the list: what adds an element. */
  readonly drawAddition: (add: (element: StaticValue) => void) => ReactNode
}

/**
 * One shared array, so that a value that is no list gives the same reference at each render.
 */
const NO_ELEMENTS: StaticList = []

export function ListFrame(props: ListFrameProps) {
  const { propertyId, value, onChange, disabled, findings, drawElement, entersNew, drawAddition } = props
  const values = isStaticList(value) ? value : NO_ELEMENTS
  // Keys run parallel to the values: keys[index] belongs to values[index] and tells which element
  // it is, not where it stands.
  const { keys, added, add, replace, remove, move } = useListEdits(values, onChange)
  const [sought, ...below] = useContext(ElementFocus)
  return (
    <div className="flex min-w-0 flex-col gap-1">
      <PaneFindings findings={findingsHere(findings, (step) => typeof step === 'number' && step < values.length)} />
      {/* What is no list stays in sight until it is replaced by one. */}
      {value !== undefined && value !== null && !isStaticList(value) && <StoredJson value={value} />}
      {values.length > 0 && (
        <ol className="flex min-w-0 flex-col gap-1">
          {values.map((element, index) => {
            // For the property items and the steps items:1, parts:0, the element at index 1 is
            // sought and opens. It does not take the focus itself, because parts:0 is left for a
            // list inside it.
            const isSought = sought === `${propertyId}:${index}`
            // When nothing was added, added is undefined and equals no key.
            const isNew = entersNew && keys[index] === added
            // The key stands on the outermost node, so that React moves the fields and open state
            // along with their element. Elements that are not sought get an empty path; otherwise
            // a list inside them would still read the steps meant for this level.
            return (
              <ElementFocus key={keys[index]} value={isSought ? below : []}>
                <ListElement takesFocus={isNew || (isSought && below.length === 0)}>
                  {drawElement({
                    index,
                    value: element,
                    onChange: (next) => (next === null ? remove(index) : replace(index, next)),
                    findings: findingsBelow(findings, index),
                    isOpen: isNew || isSought,
                    controls: !disabled && (
                      <ListElementControls
                        canMoveUp={index > 0}
                        canMoveDown={index < values.length - 1}
                        onMove={(step) => move(index, step)}
                        onRemove={() => remove(index)}
                      />
                    ),
                  })}
                </ListElement>
              </ElementFocus>
            )
          })}
        </ol>
      )}
      {!disabled && drawAddition(add)}
    </div>
  )
}

function ListElement({ takesFocus, children }: { readonly takesFocus: boolean; readonly children: ReactNode }) {
  const item = useRef<HTMLLIElement>(null)
  useEffect(() => {
    // Two separate searches, because one combined selector would return whatever comes first in
    // the document. This way a text field wins over a button that stands before it, and a button
    // serves only when there is no such field, as in a closed element.
    const fields = ['input, textarea', 'button'].map((each) => item.current?.querySelector<HTMLElement>(each))
    // Runs on mounting and when takesFocus changes, so a later render with the same value does not
    // pull the focus back from where somebody is typing.
    if (takesFocus) fields.find(Boolean)?.focus()
  }, [takesFocus])
  return (
    <li ref={item} className="group/element min-w-0">
      {children}
    </li>
  )
}

type ListElementControlsProps = {
  readonly canMoveUp: boolean
  readonly canMoveDown: boolean
  readonly onMove: (step: 1 | -1) => void
  readonly onRemove: () => void
}

/** Appear under the pointer and with the focus. */
function ListElementControls({ canMoveUp, canMoveDown, onMove, onRemove }: ListElementControlsProps) {
  const t = useTranslate()
  // The icon is hidden from assistive technology, so the label has to name the button; it is the
  // tooltip too.
  const control = (Icon: LucideIcon, label: string, onClick: () => void, isPossible = true) => (
    <Button variant="quiet" size="icon" aria-label={label} title={label} held={!isPossible} onClick={onClick}>
      <Icon aria-hidden="true" />
    </Button>
  )
  // Only the opacity hides the buttons. They stay in the tab order, and reaching one by keyboard
  // makes the group visible.
  return (
    <span className="flex shrink-0 items-center opacity-0 group-focus-within/element:opacity-100 group-hover/element:opacity-100">
      {control(ArrowUp, t('common:button.moveUp'), () => onMove(-1), canMoveUp)}
      {control(ArrowDown, t('common:button.moveDown'), () => onMove(1), canMoveDown)}
      {control(Trash2, t('common:button.remove'), onRemove)}
    </span>
  )
}

export function AddElementButton({ onAdd }: { readonly onAdd: () => void }) {
  const t = useTranslate()
  return (
    <Button variant="quiet" size="small" onClick={onAdd} className="self-start" testId="add-element">
      <Plus aria-hidden="true" />
      {t('common:button.add')}
    </Button>
  )
}
