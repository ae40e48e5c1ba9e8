/** For the `ref` of what gets the focus with each step of a dialog. */
export const focusOnMount = (element: HTMLElement | null): void => element?.focus()
