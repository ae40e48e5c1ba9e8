import { Menubar as Primitive } from 'radix-ui'
import { type FocusEvent, useEffect, useRef, useState } from 'react'
import type { MenuItem } from '#core/contract/host-events.ts'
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

/** The menu that the host has made for this platform; nothing where the system shows one itself. */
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
      onFocus={editing.remember}
      className="group flex h-7 shrink-0 items-center border-border border-b px-1 text-sm"
    >
      {menus.map(({ key, textKey, label, entries }) => (
        <Primitive.Menu key={key}>
          <Primitive.Trigger className="h-6 select-none rounded-sm px-2 text-muted -outline-offset-2 group-not-has-data-[state=open]:hover:bg-hover group-not-has-data-[state=open]:hover:text-foreground data-[state=open]:bg-hover data-[state=open]:text-foreground">
            {textKey === undefined ? label : t(textKey)}
          </Primitive.Trigger>
          <Primitive.Portal>
            <Primitive.Content
              align="start"
              sideOffset={2}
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
  readonly onSelect: (run: () => void) => void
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
        onSelect={() => onSelect(run)}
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
      onSelect={() => onSelect(() => runFrameCommand(command))}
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
  const chosen = useRef<(() => void) | null>(null)
  return {
    takes: (command: EditCommand) => takesEditCommand(edited, command),
    remember({ relatedTarget }: FocusEvent) {
      if (relatedTarget instanceof Element && relatedTarget.closest('[role=menubar],[role=menu]') !== null) return
      setEdited(relatedTarget instanceof HTMLElement ? relatedTarget : null)
    },
    act(run: () => void) {
      chosen.current = run
    },
    resume(event: Event) {
      const act = chosen.current
      chosen.current = null
      // Nothing was chosen, and another menu or what was pressed outside has the focus.
      if (act === null && (edited === null || document.activeElement !== document.body)) return
      event.preventDefault()
      edited?.focus()
      act?.()
    },
  }
}
