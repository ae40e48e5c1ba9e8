import { Ellipsis } from 'lucide-react'
import { Fragment, type KeyboardEvent, type MouseEvent, useState } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { MenuItem, type MenuPoint, MenuSeparator, SharedMenu } from './menu.tsx'
import { type RowAction, rowKeyLabel } from './row-actions.ts'

type OpenedMenu = {
  /** Of the row whose menu was opened last. */
  readonly rowKey?: string
  readonly button: HTMLElement | null
  readonly isOpen: boolean
  /** Under the pointer, after a right click on the row. */
  readonly at?: MenuPoint | undefined
}

export type RowMenuState = OpenedMenu & { readonly change: (menu: OpenedMenu) => void }

/** The one menu of a list, for its `RowMenu` and the `RowMenuButton` of each row. */
export function useRowMenu(): RowMenuState {
  const [opened, change] = useState<OpenedMenu>({ button: null, isOpen: false })
  return { ...opened, change }
}

export const isRowMenuOpen = ({ isOpen, rowKey }: Pick<RowMenuState, 'isOpen' | 'rowKey'>, key: string): boolean =>
  isOpen && rowKey === key

const RIGHT_BUTTON = 2

/** For the `onContextMenu` of a row, which comes from the pointer and from the menu key, and for a key of its own. */
export function openRowMenu(
  menu: RowMenuState,
  rowKey: string,
  event: MouseEvent<HTMLElement> | KeyboardEvent<HTMLElement>,
): void {
  openRowMenuAt(menu, rowKey, event.currentTarget.querySelector<HTMLElement>('button[aria-haspopup=menu]'), event)
}

/** For rows without a button of their own: the element has the focus before the menu and after it. */
export function openRowMenuAt(
  menu: RowMenuState,
  rowKey: string,
  button: HTMLElement | null,
  event: MouseEvent<HTMLElement> | KeyboardEvent<HTMLElement>,
): void {
  event.preventDefault()
  const corner = button?.getBoundingClientRect()
  const isPointer = 'button' in event && event.button === RIGHT_BUTTON && corner !== undefined
  const at = isPointer ? { right: event.clientX - corner.left, down: event.clientY - corner.bottom } : undefined
  menu.change({ rowKey, button, isOpen: true, at })
}

type RowMenuButtonProps = {
  menu: Pick<RowMenuState, 'rowKey' | 'isOpen' | 'change'>
  rowKey: string
  label: string
  /** 0 in a row whose cells take the focus one by one. */
  tabIndex?: number
  testId?: string
}

export function RowMenuButton({ menu, rowKey, label, tabIndex = -1, testId }: RowMenuButtonProps) {
  const isOpen = isRowMenuOpen(menu, rowKey)
  return (
    <Button
      variant="quiet"
      size="icon"
      tabIndex={tabIndex}
      aria-label={label}
      aria-haspopup="menu"
      aria-expanded={isOpen}
      onPointerDown={(event) => {
        if (event.button !== 0 || event.ctrlKey) return
        menu.change({ rowKey, button: event.currentTarget, isOpen: !isOpen })
        // Else the press would take the focus from the menu that it opens.
        if (!isOpen) event.preventDefault()
      }}
      onClick={({ detail, currentTarget }) => {
        // By key or by a screen reader: no press came before it.
        if (detail === 0) menu.change({ rowKey, button: currentTarget, isOpen: !isOpen })
      }}
      // The keys are those of the row, so that it has the focus also when the menu or a dialog gives it back.
      onFocus={({ currentTarget }) => currentTarget.closest<HTMLElement>('[data-row]')?.focus()}
      testId={testId}
    >
      <Ellipsis aria-hidden="true" />
    </Button>
  )
}

type RowMenuProps = {
  menu: RowMenuState
  /** Those of the row whose menu was opened last. */
  actions: readonly RowAction[]
  label: string
  testId?: string
}

export function RowMenu({ menu, actions, label, testId }: RowMenuProps) {
  const { button, isOpen, at, change } = menu
  return (
    <SharedMenu
      button={button}
      label={label}
      open={isOpen}
      onOpenChange={(open) => change({ ...menu, isOpen: open })}
      align="end"
      at={at}
      testId={testId}
    >
      {actions
        .filter(({ isAllowed }) => isAllowed)
        .map(({ key, text, note, run, isDestructive = false, testId: itemTestId }, index) => (
          <Fragment key={text}>
            {isDestructive && index > 0 && <MenuSeparator />}
            <MenuItem destructive={isDestructive} onSelect={run} shortcut={key && rowKeyLabel(key)} testId={itemTestId}>
              {note === undefined ? (
                text
              ) : (
                <span className="flex flex-col">
                  {text} <span className="text-muted text-sm">{note}</span>
                </span>
              )}
            </MenuItem>
          </Fragment>
        ))}
    </SharedMenu>
  )
}
