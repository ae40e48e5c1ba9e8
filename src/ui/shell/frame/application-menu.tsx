import { Menubar as Primitive } from 'radix-ui'
import { type FocusEvent, useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import type { MenuItem } from '#core/contract/host-events.ts'
import { moveInList } from '#ui/kit/popups/list-keys.ts'
import {
  MENU_BOX_CLASSES,
  MENU_ITEM_CLASSES,
  MENU_KEYS_CLASSES,
  MENU_SEPARATOR_CLASSES,
} from '#ui/kit/popups/menu-frame.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { runFrameCommand, useFrameCommands } from '#ui/shell/navigation/frame-commands.ts'
import { shortcutText } from '#ui/shell/navigation/shortcuts.ts'
import { type EditCommand, takesEditCommand } from './edit-commands.ts'
import { closeOnQuit, type MenuEntry, readMenus } from './menu-actions.ts'

/** The menu that the host has made for this platform; nothing until it has come. */
export function ApplicationMenu() {
  const t = useTranslate()
  const [items, setItems] = useState<readonly MenuItem[]>([])
  useEffect(() => requireHostBridge().onApplicationMenu((menu) => setItems(menu.items)), [])
  useEffect(closeOnQuit, [])
  const editing = useEditedElement()
  const menus = readMenus(items)
  if (menus.length === 0) return null
  return (
    <Primitive.Root
      aria-label={t('common:menu.label')}
      data-testid="application-menu"
      value={editing.openMenu}
      onValueChange={editing.change}
      onFocus={editing.remember}
      className="group flex h-7 shrink-0 items-center border-border border-b px-1 text-sm"
    >
      {menus.map(({ key, textKey, label, entries }) => (
        <Primitive.Menu key={key} value={key}>
          <Primitive.Trigger className="h-6 select-none rounded-sm px-2 text-muted -outline-offset-2 group-not-has-data-[state=open]:hover:bg-hover group-not-has-data-[state=open]:hover:text-foreground data-[state=open]:bg-hover data-[state=open]:text-foreground">
            {textKey === undefined ? label : t(textKey)}
          </Primitive.Trigger>
          <Primitive.Portal>
            <Primitive.Content
              align="start"
              sideOffset={2}
              onKeyDownCapture={moveInList}
              onCloseAutoFocus={editing.resume}
              className={MENU_BOX_CLASSES}
            >
              {entries.map((entry) => (
                <Entry key={entry.key} entry={entry} takes={editing.takes} onSelect={editing.act} />
              ))}
            </Primitive.Content>
          </Primitive.Portal>
        </Primitive.Menu>
      ))}
    </Primitive.Root>
  )
}

type EntryProps = {
  readonly entry: MenuEntry
  /** Whether something is there that the command acts on. */
  readonly takes: (command: EditCommand) => boolean
  readonly onSelect: (event: Event, run: () => void) => void
}

function Entry({ entry, takes, onSelect }: EntryProps) {
  const t = useTranslate()
  const possible = useFrameCommands()
  if (entry.kind === 'separator') return <Primitive.Separator className={MENU_SEPARATOR_CLASSES} />
  const { action } = entry
  if ('run' in action) {
    const { run, edits, keys } = action
    return (
      <Primitive.Item
        disabled={edits !== undefined && !takes(edits)}
        onSelect={(event) => onSelect(event, run)}
        className={MENU_ITEM_CLASSES}
      >
        {t(action.textKey)}
        {keys !== undefined && <kbd className={MENU_KEYS_CLASSES}>{keys}</kbd>}
      </Primitive.Item>
    )
  }
  const { textKey, command } = action
  return (
    <Primitive.Item
      disabled={possible[command] === undefined}
      onSelect={(event) => onSelect(event, () => runFrameCommand(command))}
      className={MENU_ITEM_CLASSES}
    >
      {t(textKey)}
      <kbd className={MENU_KEYS_CLASSES}>{shortcutText(command)}</kbd>
    </Primitive.Item>
  )
}

/** Entries such as "Cut" act on the element that had the focus before the menu took it. */
function useEditedElement() {
  const [edited, setEdited] = useState<HTMLElement | null>(null)
  const [openMenu, change] = useState('')
  return {
    openMenu,
    change,
    takes: (command: EditCommand) => takesEditCommand(edited, command),
    remember({ relatedTarget }: FocusEvent) {
      if (relatedTarget instanceof Element && relatedTarget.closest('[role=menubar],[role=menu]') !== null) return
      setEdited(relatedTarget instanceof HTMLElement ? relatedTarget : null)
    },
    /** Before the next key comes: the library would close the menu in a later task. */
    act(event: Event, run: () => void) {
      event.preventDefault()
      flushSync(() => change(''))
      edited?.focus()
      run()
    },
    resume(event: Event) {
      const isFree = document.activeElement === document.body
      // The button of the menu is next.
      if (isFree && edited === null) return
      event.preventDefault()
      if (isFree) edited?.focus()
    },
  }
}
