/** Changes of one file, one at a time in the order in which they were asked for. A failed one stops no other. */
type SerialMutations = {
  mutate<T>(change: () => Promise<T>): Promise<T>
  /** Runs the read when the changes asked for before it have ended. */
  afterMutations<T>(read: () => Promise<T>): Promise<T>
}

export function createSerialMutations(): SerialMutations {
  let lastChange: Promise<unknown> = Promise.resolve()
  return {
    mutate(change) {
      const result = lastChange.then(change)
      lastChange = result.catch(() => {})
      return result
    },
    afterMutations: (read) => lastChange.then(read),
  }
}
