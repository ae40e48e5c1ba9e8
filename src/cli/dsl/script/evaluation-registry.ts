/** The modules that scripts can import by name, as objects of named exports. */
export type RuntimeModules = ReadonlyMap<string, object>

type Evaluation = {
  readonly modules: RuntimeModules
  /** The files that import each specifier. */
  readonly importers: Map<string, Set<string>>
  /** The texts of the scripts that were loaded. */
  readonly files: Map<string, string>
}

/** Generated module texts find what belongs to their evaluation here. There is one registry for the process. */
type EvaluationRegistry = {
  /** One more for each evaluation, so that none sees a module of an earlier one. */
  generation: number
  readonly running: Map<string, Evaluation>
}

export const REGISTRY_KEY = 'kvx-varn-dsl evaluations'

type RegistryHolder = typeof globalThis & { [REGISTRY_KEY]?: EvaluationRegistry }

export function evaluationRegistry(): EvaluationRegistry {
  const holder: RegistryHolder = globalThis
  holder[REGISTRY_KEY] ??= { generation: 0, running: new Map() }
  return holder[REGISTRY_KEY]
}
