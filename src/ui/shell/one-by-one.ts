/**
 * Runs a task for one subject after the other. Whoever asks again for a subject that waits or is at work gets the end of
 * that run.
 */
export function oneByOne<T>(keyOf: (subject: T) => string, task: (subject: T) => Promise<void>) {
  const underWay = new Map<string, Promise<void>>()
  let last: Promise<unknown> = Promise.resolve()
  return (subject: T): Promise<void> => {
    const key = keyOf(subject)
    const present = underWay.get(key)
    if (present !== undefined) return present
    const run = last.then(() => task(subject)).finally(() => underWay.delete(key))
    underWay.set(key, run)
    last = run.catch(() => {})
    return run
  }
}
