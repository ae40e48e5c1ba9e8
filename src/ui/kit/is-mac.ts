/** Keys are labelled and combined in another way there. */
export const isMac = (): boolean => navigator.platform.startsWith('Mac')
