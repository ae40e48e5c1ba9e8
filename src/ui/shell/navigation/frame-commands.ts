import { flushSync } from 'react-dom'
import { create } from 'zustand'

/** What keys, the File menu and the frame's buttons do alike. */
export const FRAME_COMMANDS = [
  'createProject',
  'openProject',
  'saveProject',
  'closeProject',
  'nextProject',
  'previousProject',
] as const

export type FrameCommand = (typeof FRAME_COMMANDS)[number]

type FrameCommands = { readonly [Command in FrameCommand]?: () => void }

/** What can be done now; a command that is missing is shown as disabled. */
export const useFrameCommands = create<FrameCommands>()(() => ({}))

const offers = new Set<FrameCommands>()

const publishOffers = () => useFrameCommands.setState(Object.assign({}, ...offers), true)

/** Whoever can carry out commands offers them while it can; a later offer goes before. Gives back what ends it. */
export function offerFrameCommands(offered: FrameCommands): () => void {
  offers.add(offered)
  publishOffers()
  return () => {
    offers.delete(offered)
    publishOffers()
  }
}

export function runFrameCommand(command: FrameCommand): void {
  const run = useFrameCommands.getState()[command]
  if (run === undefined) return
  commitOpenEditor()
  run()
}

/**
 * Fields hand over what was typed when they lose the focus. Whoever saves, closes or leaves a project calls this first,
 * so that the entry is in the project that it was made in.
 */
export function commitOpenEditor(): void {
  const editor = document.activeElement
  if (isCommitting || editor === null || editor === document.body || !(editor instanceof HTMLElement)) return
  isCommitting = true
  try {
    flushSync(() => editor.blur())
    editor.focus({ preventScroll: true })
  } finally {
    isCommitting = false
  }
}

/** A box that closes as the focus comes back to a place outside of it asks for the same again. */
let isCommitting = false
