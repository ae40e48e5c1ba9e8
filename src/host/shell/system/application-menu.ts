import type { MenuItem, MenuItemId } from '#core/contract/host-events.ts'
import { APP_NAME } from '#core/values/app-identity.ts'
import type { ShellEnvironment } from '#host/shell/desktop-shell.ts'

const SEPARATOR: MenuItem = { separator: true }
/** The window knows what they do, and what they are called. */
const PROJECT_ITEMS: readonly MenuItem[] = [
  { id: 'createProject' },
  { id: 'openProject' },
  { id: 'saveProject' },
  { id: 'closeProject' },
]
const STANDARD_MENUS: readonly MenuItem[] = [{ role: 'editMenu' }, { role: 'viewMenu' }, { role: 'windowMenu' }]

/** The menu with one item of ours, where the platform has a place for commands. */
export function buildApplicationMenu(
  platform: ShellEnvironment['platform'],
  extraItem: { readonly label: string; readonly id: MenuItemId },
): readonly MenuItem[] {
  switch (platform) {
    case 'darwin':
      return [
        {
          label: APP_NAME,
          submenu: [
            { role: 'about' },
            SEPARATOR,
            extraItem,
            SEPARATOR,
            { role: 'services' },
            SEPARATOR,
            { role: 'hide' },
            { role: 'hideOthers' },
            { role: 'unhide' },
            SEPARATOR,
            { role: 'quit' },
          ],
        },
        { role: 'fileMenu', submenu: [...PROJECT_ITEMS, SEPARATOR, { role: 'close' }] },
        ...STANDARD_MENUS,
      ]
    case 'linux':
      return [
        { role: 'fileMenu', submenu: [...PROJECT_ITEMS, SEPARATOR, extraItem, SEPARATOR, { role: 'quit' }] },
        ...STANDARD_MENUS,
      ]
    case 'win32':
      return [{ role: 'fileMenu', submenu: [...PROJECT_ITEMS, SEPARATOR, { role: 'quit' }] }, ...STANDARD_MENUS]
  }
}
