/** How long a test waits for anything. On a busy machine all takes long, and only a failing test waits to the end. */
export const PATIENCE_MS = 120_000
