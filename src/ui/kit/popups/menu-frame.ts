/** Look that drop-down menus and the application's menu share. */
export const MENU_BOX_CLASSES =
  'z-50 min-w-44 max-w-80 animate-appear overflow-y-auto rounded-md border border-border bg-raised p-1 text-base shadow-raised'
export const MENU_ITEM_CLASSES =
  'flex min-h-7 select-none items-center gap-6 rounded-sm px-2 py-1 outline-none ' +
  'data-highlighted:bg-hover data-disabled:opacity-50'
/** The keys that do the same as an entry, at its end. */
export const MENU_KEYS_CLASSES = 'ml-auto font-sans text-muted text-sm'
export const MENU_SEPARATOR_CLASSES = 'mx-1 my-1 h-px bg-border'
