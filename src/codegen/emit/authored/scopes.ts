import { invariantViolation } from '#core/values/invariant.ts'

/** What a template can hold in a variable. */
export type TemplateValue =
  string | number | boolean | null | undefined | readonly TemplateValue[] | { readonly [member: string]: TemplateValue }

/** Stands for what no scope and no record has. */
export const MISSING = Symbol('missing')

/** Variables, the innermost last. */
export class ScopeStack {
  readonly #scopes: Map<string, TemplateValue>[] = []

  withScope<T>(entries: Iterable<readonly [string, TemplateValue]>, body: () => T): T {
    this.#scopes.push(new Map(entries))
    try {
      return body()
    } finally {
      this.#scopes.pop()
    }
  }

  /** Changes the variable where it stands, or makes it in the innermost scope. */
  assign(name: string, value: TemplateValue): void {
    const scope =
      this.#scopes.findLast((one) => one.has(name)) ??
      this.#scopes.at(-1) ??
      invariantViolation('Invariant violation: a template is rendered without a scope')
    scope.set(name, value)
  }

  lookup(name: string): TemplateValue | typeof MISSING {
    const scope = this.#scopes.findLast((one) => one.has(name))
    return scope === undefined ? MISSING : scope.get(name)
  }
}
