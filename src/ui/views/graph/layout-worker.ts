import ELK, { type ElkNode } from 'elkjs/lib/elk-api.js'
// A file of its own: the window's security policy refuses workers made from texts.
import workerUrl from 'elkjs/lib/elk-worker.min.js?url&no-inline'

type Engine = InstanceType<typeof ELK.default>

let engine: Engine | undefined
let running = 0

/** Places one graph at a time. A layout cannot be stopped: one that is still running goes with its worker. */
export async function placeGraph(graph: ElkNode): Promise<ElkNode> {
  if (running > 0) {
    engine?.terminateWorker()
    engine = undefined
    running = 0
  }
  engine ??= new ELK.default({ workerFactory: () => new Worker(workerUrl) })
  const used = engine
  running += 1
  try {
    return await used.layout(graph)
  } finally {
    if (used === engine) running -= 1
  }
}
