import { useState } from 'react'

/** Takes the place of the label while the task runs. */
type ShowProgress = (label: string) => void

type RunExclusively = (label: string, task: (progress: ShowProgress) => Promise<unknown>) => Promise<void>

/** Runs one task at a time for a component; `busy` is its label. A task that comes meanwhile is not run. */
export function useExclusiveAsync(): { readonly busy: string | null; readonly run: RunExclusively } {
  const [busy, setBusy] = useState<string | null>(null)
  const [run] = useState(() => exclusiveRunner(setBusy))
  return { busy, run }
}

export function exclusiveRunner(show: (label: string | null) => void): RunExclusively {
  let running: symbol | null = null
  return async (label, task) => {
    if (running !== null) return
    const token = Symbol(label)
    running = token
    show(label)
    try {
      await task((next) => {
        // A task may report when it has ended and another one runs.
        if (running === token) show(next)
      })
    } finally {
      running = null
      show(null)
    }
  }
}
