import { create } from 'zustand'

/** The thing that is pointed at on a page, by its id: its line stands out in the tree. */
export const treeHighlightStore = create<{ readonly thingId: string | null }>()(() => ({ thingId: null }))

export const highlightInTree = (thingId: string): void => treeHighlightStore.setState({ thingId })

export const clearTreeHighlight = (): void => treeHighlightStore.setState({ thingId: null })

/** The thing that is to be brought into sight. */
export const pendingRevealStore = create<{ readonly thingId: string | null }>()(() => ({ thingId: null }))

/** Opens the tree at the thing, as soon as it has a line there: what was just made may come with the next drawing. */
export const revealInTree = (thingId: string): void => pendingRevealStore.setState({ thingId })

export const settleReveal = (): void => pendingRevealStore.setState({ thingId: null })
