import ELK, { type ElkNode } from 'elkjs/lib/elk-api.js'
// A file of its own: the window's security policy refuses workers made from texts.
import workerUrl from 'elkjs/lib/elk-worker.min.js?url&no-inline'

type Engine = InstanceType<typeof ELK.default>

const startEngine = (): Engine => new ELK.default({ workerFactory: () => new Worker(workerUrl) })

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
engine?.layout(SMALL_GRAPH).catch(() => {})

let running = 0

/** Places one graph at a time. A layout cannot be stopped: one that is still running goes with its worker. */
export async function placeGraph(graph: ElkNode): Promise<ElkNode> {
  if (running > 0) {
    engine?.terminateWorker()
    engine = undefined
    running = 0
  }
  engine ??= startEngine()
  const used = engine
  running += 1
  try {
    return await used.layout(graph)
  } finally {
    if (used === engine) running -= 1
  }
}
