import { piecesOf } from './text-pieces.ts'

/** The browser's raw channel to the host; the script takes it out of the page's reach. */
export const RAW_BINDING = '__varnPost'
const DELIVER = '__varnDeliver'

/** Runs in every new document before its own scripts. Only the window's own page gets `varnHost`. */
export const pageScript = (origin: string): string => `(() => {
  const post = globalThis.${RAW_BINDING}
  delete globalThis.${RAW_BINDING}
  if (window.top !== window || location.origin !== ${JSON.stringify(origin)}) return
  const piecesOf = ${piecesOf}
  const early = []
  let pieces = ''
  let listener = null
  const varnHost = Object.freeze({
    post: (text) => {
      for (const piece of piecesOf(String(text))) post(piece)
    },
    listen: (handler) => {
      listener = handler
      for (const text of early.splice(0)) handler(text)
    },
  })
  Object.defineProperty(globalThis, 'varnHost', { value: varnHost, enumerable: true })
  Object.defineProperty(globalThis, '${DELIVER}', {
    value: (piece) => {
      pieces += piece.slice(1)
      if (piece[0] === '+') return
      const text = pieces
      pieces = ''
      if (listener === null) early.push(text)
      else listener(text)
    },
  })
  // Left to the browser, Ctrl with N, T or W opens plain browser windows or closes this one. Key codes, because
  // the browser's own shortcuts go by them on every keyboard layout.
  const browserKeys = [78, 84, 87]
  window.addEventListener('keydown', (event) => {
    if ((event.ctrlKey || event.metaKey) && browserKeys.includes(event.keyCode)) event.preventDefault()
  }, true)
})()`

/** Called in the page with one piece of a message text. */
export const DELIVER_FUNCTION = `function (piece) { globalThis.${DELIVER}(piece) }`
