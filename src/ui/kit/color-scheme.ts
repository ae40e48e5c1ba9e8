export const COLOR_SCHEMES = ['light', 'dark', 'system'] as const

/** What the user chose: a fixed scheme, or the one of the system. */
export type ColorScheme = (typeof COLOR_SCHEMES)[number]

/** Sets the scheme of the whole document. The start-up splash reads the same attribute before any style sheet is there. */
export function applyColorScheme(scheme: ColorScheme, root: HTMLElement = document.documentElement): void {
  if (scheme === 'system') delete root.dataset.themeBoot
  else root.dataset.themeBoot = scheme
}
