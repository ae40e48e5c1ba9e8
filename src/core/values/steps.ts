/**
 * Long work in `core` is a generator of `Steps` that pauses every `ROWS_A_STEP` rows: `atOnce` runs it for commands,
 * and in the window a task of the compute queue runs it with `runTurn` until it has ended.
 */

/** Long work that pauses now and then, so that a window can draw and answer. */
export type Steps<Value> = Generator<undefined, Value, undefined>

/** Without the pauses, for whoever draws nothing meanwhile. */
export function atOnce<Value>(steps: Generator<unknown, Value, undefined>): Value {
  for (;;) {
    const step = steps.next()
    if (step.done) return step.value
  }
}

/** Of rows so many are looked at between two pauses. */
export const ROWS_A_STEP = 50
