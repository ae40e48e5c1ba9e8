/*
 * Builds the source text through which a page and its host exchange texts. On the way out, `post`
 * cuts a text with `piecesOf`, sends the first piece at once when nothing is waiting, and the rest
 * one a task. On the way in, a message goes through the chain in `taken` to the page's listener,
 * or into `early` until there is one. `piecesOf` is written into the script as its own source, so
 * it must not refer to anything outside its body: an import or a constant of its module would be
 * undefined in the page.
 */
import { piecesOf } from './text-pieces.ts'

/** The browser's raw channel to the host; the script takes it out of the page's reach. */
export const RAW_BINDING = '__varnPost'
/**
 * The property through which the host hands in messages. It is defined after the origin check, so
 * frames and foreign pages don't have it, and a call there throws. A message that begins with `/`
 * is taken for a path, so a text sent as it is must not begin with one. Fetches start at once, but
 * order is kept: if `/a` arrives and then `b`, `b` is held until `/a` is unpacked and taken. A
 * fetch that fails, or a listener that throws, goes to `reportError`, and the chain carries on
 * with the next message.
 */
const DELIVER = '__varnDeliver'

/** Texts of projects are some fifteen times as long. */
const PACKED_BYTES_A_TASK = 64_000

/** Runs in every new document before its own scripts. Only the window's own page gets `varnHost`. */
export const pageScript = (origin: string): string => `(() => {
  const post = globalThis.${RAW_BINDING}
  // Where the browser changes the page's process on the way, it adds the channel a second time; this keeps it out.
  Object.defineProperty(globalThis, '${RAW_BINDING}', { value: undefined, writable: false, configurable: false })
  // The browser would begin to load the address before the host could close the new window.
  window.open = () => null
  if (window.top !== window || location.origin !== ${JSON.stringify(origin)}) return
  const piecesOf = ${piecesOf}
  // One piece a task, so that the window goes on drawing; a further message waits for the last piece of the one before.
  const waiting = []
  const tasks = new MessageChannel()
  const postNext = () => {
    post(waiting.shift())
    if (waiting.length > 0) tasks.port2.postMessage(null)
  }
  tasks.port1.onmessage = postNext
  const early = []
  let listener = null
  const varnHost = Object.freeze({
    post: (text) => {
      const isIdle = waiting.length === 0
      waiting.push(...piecesOf(String(text)))
      if (isIdle) postNext()
    },
    listen: (handler) => {
      listener = handler
      for (const text of early.splice(0)) handler(text)
    },
  })
  Object.defineProperty(globalThis, 'varnHost', { value: varnHost, enumerable: true })
  const take = (text) => {
    if (listener === null) early.push(text)
    else listener(text)
  }
  const nextTask = () =>
    new Promise((resolve) => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = () => {
        port1.close()
        resolve()
      }
      port2.postMessage(null)
    })
  // Unpacked at once, a whole project would hold up what the window draws.
  const unpackInTurns = async (packed, { writable }) => {
    const writer = writable.getWriter()
    for (let start = 0; start < packed.length; start += ${PACKED_BYTES_A_TASK}) {
      await writer.write(packed.subarray(start, start + ${PACKED_BYTES_A_TASK}))
      await nextTask()
    }
    await writer.close()
  }
  const fetchPacked = async (path) => {
    const packed = new Uint8Array(await (await fetch(path)).arrayBuffer())
    const unpacking = new DecompressionStream('gzip')
    const unpacked = unpackInTurns(packed, unpacking)
    const pieces = unpacking.readable.pipeThrough(new TextDecoderStream()).getReader()
    let text = ''
    for (let piece = await pieces.read(); !piece.done; piece = await pieces.read()) text += piece.value
    await unpacked
    return text
  }
  // What follows a text that is still on its way waits for it.
  let taken = Promise.resolve()
  Object.defineProperty(globalThis, '${DELIVER}', {
    value: (message) => {
      const text = message[0] === '/' ? fetchPacked(message) : message
      taken = taken.then(async () => take(await text)).catch(reportError)
    },
  })
  // Left to the browser, these open its own windows and dialogs (history, downloads, print, save, ...) or close this
  // window. Key codes, because the browser's shortcuts go by them on every keyboard layout. On a Mac, Ctrl moves the
  // cursor and Cmd+H hides the program.
  const [command, letters] = navigator.platform.startsWith('Mac') ? ['metaKey', 'JNOPSTUWY'] : ['ctrlKey', 'HJNOPSTUW']
  window.addEventListener('keydown', (event) => {
    const isKept = event[command] && letters.includes(String.fromCharCode(event.keyCode))
    if (isKept || event.key === 'F1') event.preventDefault()
  }, true)
  // With such a key, or the middle button, a link opens a tab.
  const keepTabs = (event) => {
    const isForTab = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    if (isForTab && event.target instanceof Element && event.target.closest('a') !== null) event.preventDefault()
  }
  window.addEventListener('click', keepTabs, true)
  window.addEventListener('auxclick', keepTabs, true)
})()`

/** Called in the page with the text of a message, or with the path from which the page fetches it, packed. */
export const DELIVER_FUNCTION = `function (message) { globalThis.${DELIVER}(message) }`
