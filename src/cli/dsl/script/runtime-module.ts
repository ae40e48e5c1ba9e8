import { invariantViolation } from '#core/values/invariant.ts'
import { DslImportProblem } from './dsl-import-problem.ts'
import { evaluationRegistry, REGISTRY_KEY } from './evaluation-registry.ts'

const SCHEME = 'kvx-varn-dsl-runtime'
const ADDRESS = new RegExp(`^${SCHEME}:(\\d+)/(.+)$`)

export const isRuntimeAddress = (address: string): boolean => address.startsWith(`${SCHEME}:`)

export const runtimeAddress = (generation: string, moduleName: string): string =>
  `${SCHEME}:${generation}/${encodeURIComponent(moduleName)}`

/** A module text that hands the objects of a published module to the scripts of one evaluation. */
export function runtimeModuleSource(address: string): string {
  const [, generation, encodedName] = ADDRESS.exec(address) ?? []
  if (generation === undefined || encodedName === undefined) {
    return invariantViolation(`Programming invariant violated: malformed DSL runtime URL ${address}`)
  }
  const moduleName = decodeURIComponent(encodedName)
  const exported = evaluationRegistry().running.get(generation)?.modules.get(moduleName)
  if (exported === undefined) {
    throw new DslImportProblem(
      `${moduleName} was imported after KVX Varn finished evaluating the DSL. The published modules can be imported ` +
        'only with a static import (import ... from) while the DSL evaluates; replace import() with a static import',
    )
  }
  const [registry, number, name] = [REGISTRY_KEY, generation, moduleName].map((text) => JSON.stringify(text))
  return [
    `const runtime = globalThis[${registry}].running.get(${number}).modules.get(${name})`,
    ...Object.keys(exported).map((member) =>
      member === 'default' ? 'export default runtime.default' : `export const ${member} = runtime.${member}`,
    ),
  ].join('\n')
}
