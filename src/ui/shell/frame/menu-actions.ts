import type { MenuItem, MenuItemId } from '#core/contract/host-events.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import type { FrameCommand } from '#ui/shell/navigation/frame-commands.ts'
import { focusNextRegion } from '#ui/shell/navigation/regions.ts'
import { installPathCommand } from '#ui/shell/notices/path-command-offer.tsx'
import { type EditCommand, offerEditCommand } from './edit-commands.ts'

type MenuAction = { readonly textKey: TextKey } & (
  | {
      readonly run: () => void
      /** Disabled unless something takes it: what had the focus before the menu, or the page. */
      readonly edits?: EditCommand
      /** That do the same, as every keyboard has them. */
      readonly keys?: string
    }
  /** Shown with its keys, and disabled while it cannot be done. */
  | { readonly command: FrameCommand }
)

export type MenuEntry =
  | { readonly kind: 'separator'; readonly key: string }
  | { readonly kind: 'action'; readonly key: string; readonly action: MenuAction }

type Menu = {
  readonly key: string
  /** Absent for a menu that bears a name. */
  readonly textKey?: TextKey
  readonly label?: string
  readonly entries: readonly MenuEntry[]
}

/** What has the focus comes first: the browser would act on the text of its field alone. */
const edit =
  (command: EditCommand, byBrowser: () => unknown = () => document.execCommand(command)) =>
  () => {
    if (!offerEditCommand(command)) byBrowser()
  }

const OWN_ACTIONS: Readonly<Record<MenuItemId, MenuAction>> = {
  createProject: { textKey: 'common:menu.createProject', command: 'createProject' },
  openProject: { textKey: 'common:menu.openProject', command: 'openProject' },
  saveProject: { textKey: 'common:menu.saveProject', command: 'saveProject' },
  closeProject: { textKey: 'common:menu.closeProject', command: 'closeProject' },
  nextProject: { textKey: 'common:menu.nextProject', command: 'nextProject' },
  previousProject: { textKey: 'common:menu.previousProject', command: 'previousProject' },
  installPathCommand: {
    textKey: 'dialogs:pathCommand.menuItem',
    run: () => installPathCommand(requireHostBridge()),
  },
}

/** Of the standard roles, those that a window can fill. */
const STANDARD_ACTIONS: ReadonlyMap<string, MenuAction> = new Map<string, MenuAction>([
  ['undo', { textKey: 'common:menu.undo', run: edit('undo'), edits: 'undo' }],
  ['redo', { textKey: 'common:menu.redo', run: edit('redo'), edits: 'redo' }],
  ['cut', { textKey: 'common:menu.cut', run: edit('cut'), edits: 'cut' }],
  ['copy', { textKey: 'common:menu.copy', run: edit('copy') }],
  ['paste', { textKey: 'common:menu.paste', run: edit('paste', paste), edits: 'paste' }],
  ['selectAll', { textKey: 'common:menu.selectAll', run: edit('selectAll'), edits: 'selectAll' }],
  ['nextRegion', { textKey: 'common:menu.nextRegion', run: () => focusNextRegion(1), keys: 'F6' }],
  ['previousRegion', { textKey: 'common:menu.previousRegion', run: () => focusNextRegion(-1), keys: 'Shift+F6' }],
  ['reload', { textKey: 'common:menu.reload', run: () => location.reload() }],
  ['togglefullscreen', { textKey: 'common:menu.togglefullscreen', run: toggleFullScreen }],
  ['close', { textKey: 'common:menu.close', run: () => window.close() }],
  ['quit', { textKey: 'common:menu.quit', run: quit }],
])

const SEPARATOR: MenuItem = { separator: true }

type StandardMenu = { readonly textKey: TextKey; readonly items: readonly MenuItem[] }

const EDIT_ITEMS: readonly MenuItem[] = [
  { role: 'undo' },
  { role: 'redo' },
  SEPARATOR,
  { role: 'cut' },
  { role: 'copy' },
  { role: 'paste' },
  { role: 'selectAll' },
]

const VIEW_ITEMS: readonly MenuItem[] = [
  { role: 'nextRegion' },
  { role: 'previousRegion' },
  SEPARATOR,
  { role: 'reload' },
  { role: 'togglefullscreen' },
]

const WINDOW_ITEMS: readonly MenuItem[] = [
  { id: 'nextProject' },
  { id: 'previousProject' },
  SEPARATOR,
  { role: 'close' },
]

/** Menus that come by their role alone. */
const STANDARD_MENUS: ReadonlyMap<string, StandardMenu> = new Map([
  ['fileMenu', { textKey: 'common:menu.fileMenu', items: [{ role: 'close' }] }],
  ['editMenu', { textKey: 'common:menu.editMenu', items: EDIT_ITEMS }],
  ['viewMenu', { textKey: 'common:menu.viewMenu', items: VIEW_ITEMS }],
  ['windowMenu', { textKey: 'common:menu.windowMenu', items: WINDOW_ITEMS }],
])

/** The host's template as this window can show it: without the entries that only a system's own menu has. */
export function readMenus(template: readonly MenuItem[]): readonly Menu[] {
  return template.flatMap(({ role = '', label, submenu }, position) => {
    const standard = STANDARD_MENUS.get(role)
    const entries = readEntries(submenu ?? standard?.items ?? [])
    if (entries.length === 0) return []
    return [{ key: `${position}`, label, textKey: label === undefined ? standard?.textKey : undefined, entries }]
  })
}

/** A separator stands only between two actions. */
function readEntries(items: readonly MenuItem[]): readonly MenuEntry[] {
  const entries: MenuEntry[] = []
  let separated = false
  for (const { separator, role = '', id } of items) {
    const key = id ?? role
    const action = id === undefined ? STANDARD_ACTIONS.get(role) : OWN_ACTIONS[id]
    if (separator) separated = entries.length > 0
    if (action === undefined) continue
    if (separated) entries.push({ kind: 'separator', key: `before ${key}` })
    entries.push({ kind: 'action', key, action })
    separated = false
  }
  return entries
}

/** The browser leaves its own paste command to the keyboard. */
async function paste(): Promise<void> {
  document.execCommand('insertText', false, await navigator.clipboard.readText())
}

const QUIT_CHANNEL = 'varn-quit'

/** The program ends with its last window; one with unsaved work asks its user first. */
function quit(): void {
  new BroadcastChannel(QUIT_CHANNEL).postMessage(null)
  window.close()
}

/** Closes this window when the user quits in another one. Gives back what ends that. */
export function closeOnQuit(): () => void {
  const channel = new BroadcastChannel(QUIT_CHANNEL)
  channel.onmessage = () => window.close()
  return () => channel.close()
}

function toggleFullScreen(): void {
  if (document.fullscreenElement === null) document.documentElement.requestFullscreen()
  else document.exitFullscreen()
}
