/** For the host's log: where it happened, but none of the fields that an error may carry. */
export const describeThrown = (thrown: unknown): string =>
  thrown instanceof Error ? (thrown.stack ?? thrown.message) : String(thrown)
