import ELK, { type ElkNode } from 'elkjs/lib/elk-api.js'
// A file of its own: the window's security policy refuses workers made from texts.
import workerUrl from 'elkjs/lib/elk-worker.min.js?url&no-inline'

type Engine = {
  layout(graph: ElkNode): Promise<ElkNode>
  stop(): void
}

/** Many times what the largest picture takes: the system may end a worker without a word. */
const MAX_LAYOUT_MS = 120_000

/** Rejects what it is asked once its worker has failed, of which the library tells nobody. */
function startEngine(): Engine {
  const failure = Promise.withResolvers<never>()
  failure.promise.catch(() => {})
  const fail = (reason: string) => failure.reject(new Error(`The layout engine ${reason}`))
  const elk = new ELK.default({
    workerFactory() {
      const worker = new Worker(workerUrl)
      worker.addEventListener('error', ({ message = '' }) => fail(`has ended. ${message}`))
      return worker
    },
  })
  return {
    async layout(graph) {
      const timer = setTimeout(() => fail('does not answer'), MAX_LAYOUT_MS)
      try {
        return await Promise.race([elk.layout(graph), failure.promise])
      } finally {
        clearTimeout(timer)
      }
    },
    stop: () => elk.terminateWorker(),
  }
}

/** A card inside another one, with a line to a third: it takes the engine through most of what pictures need. */
const SMALL_GRAPH: ElkNode = {
  id: '',
  layoutOptions: { 'elk.algorithm': 'layered' },
  children: [
    { id: 'outer', children: [{ id: 'inner', width: 1, height: 1 }] },
    { id: 'other', width: 1, height: 1 },
  ],
  edges: [{ id: 'line', sources: ['outer'], targets: ['other'] }],
}

// The window loads this file while it is idle. To start the engine and place anything at all takes longer than most
// pictures, so that both are done before somebody waits for one. Tests outside a browser have no workers.
let engine = 'Worker' in globalThis ? startEngine() : undefined
const firstEngine = engine
firstEngine?.layout(SMALL_GRAPH).catch(() => firstEngine === engine && stopEngine())

let running = 0

/** Places one graph at a time. A layout cannot be stopped: one that is still running goes with its worker. */
export async function placeGraph(graph: ElkNode): Promise<ElkNode> {
  if (running > 0) stopEngine()
  engine ??= startEngine()
  const used = engine
  running += 1
  try {
    const placed = await used.layout(graph)
    if (used === engine) running -= 1
    return placed
  } catch (error) {
    // The next picture gets a worker of its own.
    if (used === engine) stopEngine()
    throw error
  }
}

function stopEngine(): void {
  engine?.stop()
  engine = undefined
  running = 0
}
