import { nextTask } from '#ui/shell/next-task.ts'

type Compute = () => unknown

type ScheduledCompute = {
  /** Takes the task out of the queue; one that has begun runs to its end. */
  readonly cancel: () => void
}

/** With so much work behind it the queue lets a frame be painted. */
const WORK_PER_FRAME_MS = 8

const urgent = new Set<{ readonly compute: Compute }>()
const others = new Set<{ readonly compute: Compute }>()

/**
 * Runs what is too expensive for drawing, one task after the other, and never at once. What has priority goes before and
 * waits for no frame: the findings of the shown package, the rows of the shown type.
 */
export function scheduleSequentialCompute(
  compute: Compute,
  { priority = false }: { readonly priority?: boolean } = {},
): ScheduledCompute {
  const queue = priority ? urgent : others
  const task = { compute }
  queue.add(task)
  if (priority) endWait?.()
  if (!isRunning) void runQueue()
  return { cancel: () => void queue.delete(task) }
}

let worksBefore = 0

/**
 * Begins nothing without priority while this runs: for work that replaces the project. What others compute of the
 * present one would soon count for nothing, and one such task can take longer than a frame.
 */
export async function beforeOtherComputes<Value>(work: () => Promise<Value>): Promise<Value> {
  worksBefore += 1
  try {
    return await work()
  } finally {
    worksBefore -= 1
    if (!isRunning) void runQueue()
  }
}

let isRunning = false
let workedMs = 0
/** Ends the wait for a frame, while there is one. */
let endWait: (() => void) | undefined

async function runQueue(): Promise<void> {
  isRunning = true
  for (;;) {
    await nextTask()
    if (urgent.size === 0 && others.size > 0 && workedMs >= WORK_PER_FRAME_MS) {
      await framePainted()
      continue
    }
    const queue = urgent.size > 0 ? urgent : others
    const [task] = queue
    if (task === undefined || (queue === others && worksBefore > 0)) break
    queue.delete(task)
    await run(task.compute)
  }
  isRunning = false
}

async function run(compute: Compute): Promise<void> {
  const start = performance.now()
  try {
    const result = compute()
    workedMs += performance.now() - start
    await result
  } catch (error) {
    // Whoever wants to know has caught it; the other tasks run on.
    reportError(error)
  }
}

/** A window that is hidden paints none, also when it is hidden during the wait. */
function framePainted(): Promise<void> {
  return new Promise((resolve) => {
    const listening = new AbortController()
    function end() {
      listening.abort()
      cancelAnimationFrame(frame)
      endWait = undefined
      resolve()
    }
    function endWithFrame() {
      workedMs = 0
      end()
    }
    const frame = requestAnimationFrame(endWithFrame)
    endWait = end
    if (document.hidden) endWithFrame()
    else document.addEventListener('visibilitychange', endWithFrame, { signal: listening.signal })
  })
}
