import { Result } from '#core/values/result.ts'

/** How many containers may stand inside each other in a nested value. */
export const MAX_NESTING_DEPTH = 64

export type NestingRefusal = { readonly kind: 'depthLimitExceeded' } | { readonly kind: 'circularReference' }

/**
 * Place in a walk over nested containers. Only the containers on the current path count: one object reached
 * through two branches is no circle.
 */
export class NestedTreeTraversal {
  /** The first container of a walk is entered at depth 1. */
  readonly depth: number
  readonly #path: WeakSet<object>

  constructor(parent?: NestedTreeTraversal) {
    this.depth = parent === undefined ? 1 : parent.depth + 1
    this.#path = parent === undefined ? new WeakSet() : parent.#path
  }

  /** `span` is the known height of the subtree under the object, so that a measured subtree needs no second walk. */
  enter(object: object, span = 1): Result<NestedTreeTraversal, NestingRefusal> {
    if (this.depth > MAX_NESTING_DEPTH) return Result.failure({ kind: 'depthLimitExceeded' })
    if (this.#path.has(object)) return Result.failure({ kind: 'circularReference' })
    if (this.depth + span - 1 > MAX_NESTING_DEPTH) return Result.failure({ kind: 'depthLimitExceeded' })
    this.#path.add(object)
    return Result.success(new NestedTreeTraversal(this))
  }

  leave(object: object): void {
    this.#path.delete(object)
  }

  /** Enters the object, runs the body and leaves, also when the body fails or throws. */
  visit<T, E, F>(
    object: object,
    mapRefusal: (refusal: NestingRefusal) => F,
    body: (inner: NestedTreeTraversal) => Result<T, E>,
  ): Result<T, E | F> {
    const entered = this.enter(object)
    if (entered.kind === 'failure') return Result.mapError(entered, mapRefusal)
    try {
      return body(entered.value)
    } finally {
      this.leave(object)
    }
  }
}
