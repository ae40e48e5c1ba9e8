import { existsSync, readFileSync } from 'node:fs'
import { createRequire, registerHooks } from 'node:module'
import { resolve } from 'node:path'
import { DSL_MODULE_NAME } from '#cli/dsl/package-scaffold.ts'
import { projectLabel } from '#cli/frame/project/project-dir.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { Result } from '#core/values/result.ts'
import { ReplacedBuiltIn } from './built-ins.ts'
import { DslImportProblem } from './dsl-import-problem.ts'
import { describeEvaluationFailure, scriptLocation } from './evaluation-failure.ts'
import { evaluationRegistry, type RuntimeModules } from './evaluation-registry.ts'
import { dslFileAddress, isFile, parseDslFileAddress, resolveDslImport } from './resolve-dsl-import.ts'
import { isRuntimeAddress, runtimeAddress, runtimeModuleSource } from './runtime-module.ts'
import { describeStripFailure, stripDslTypes } from './strip-dsl-types.ts'

export type EvaluatedEntry = {
  readonly exports: Readonly<Record<string, unknown>>
  /** For what functions of the script throw later on; nothing for a failure that does not come from there. */
  readonly describeFailure: (failure: unknown) => string | undefined
  /** For what a promise of the script was rejected with. */
  readonly describeRejection: (failure: unknown) => string
}

/** Runs a script with all that it imports, each file anew. Only texts tell what went wrong. */
export function loadDslEntry(entryPath: string, modules: RuntimeModules): Result<EvaluatedEntry, string> {
  const path = resolve(entryPath)
  if (!isFile(path)) {
    const fact = existsSync(path) ? 'is not a file' : 'does not exist'
    const remedy = 'pass --entry with the DSL file that builds the package, or make a first one with dsl init'
    return Result.failure(`${path} ${fact}: ${remedy}`)
  }
  hookOnce()
  const registry = evaluationRegistry()
  registry.generation += 1
  const generation = String(registry.generation)
  registry.running.set(generation, { modules, importers: new Map(), files: new Map() })
  const describe = (failure: unknown) => describeEvaluationFailure(projectLabel(path), failure, generation)
  try {
    const address = dslFileAddress({ path, generation, isText: false })
    const loaded: { readonly entry: EvaluatedEntry['exports'] } = requireModule(`${ENTRY_SCHEME}${address}`)
    return Result.success({
      exports: loaded.entry,
      describeFailure: (failure) =>
        failure instanceof ReplacedBuiltIn || (failure instanceof Error && scriptLocation(failure) !== undefined)
          ? describe(failure)
          : undefined,
      describeRejection: describe,
    })
  } catch (failure) {
    return Result.failure(describe(failure))
  } finally {
    registry.running.delete(generation)
  }
}

const requireModule = createRequire(import.meta.url)

/** Stands before the address of the script that a generated module hands out whole. */
const ENTRY_SCHEME = 'kvx-varn-dsl-entry:'

let isHooked = false

/** The hooks stay: a script may import something after its evaluation, and is told then why it cannot. */
function hookOnce(): void {
  if (isHooked) return
  isHooked = true
  registerHooks({
    resolve(specifier, context, next) {
      const importer = parseDslFileAddress(context.parentURL)
      const url = importer === undefined ? generatedAddress(specifier) : resolveFrom(importer, specifier)
      return url === undefined ? next(specifier, context) : { url, format: 'module', shortCircuit: true }
    },
    load(address, context, next) {
      const loaded = loadDslModuleSource(address, context.importAttributes?.type === 'json')
      return loaded === undefined ? next(address, context) : { ...loaded, shortCircuit: true }
    },
  })
}

/** The entry, and what the generated module around it imports. */
const generatedAddress = (specifier: string): string | undefined =>
  specifier.startsWith(ENTRY_SCHEME) || parseDslFileAddress(specifier) !== undefined ? specifier : undefined

function resolveFrom({ path, generation }: { path: string; generation: string }, specifier: string): string {
  const evaluation = evaluationRegistry().running.get(generation)
  const importers = evaluation?.importers.get(specifier) ?? new Set()
  evaluation?.importers.set(specifier, importers.add(path))
  return specifier === DSL_MODULE_NAME
    ? runtimeAddress(generation, specifier)
    : resolveDslImport(specifier, path, generation)
}

type ModuleSource = { readonly format: 'module' | 'json'; readonly source: string }

/** Nothing for an address that belongs to no evaluation. `asJson` is set where an import says so itself. */
function loadDslModuleSource(address: string, asJson: boolean): ModuleSource | undefined {
  if (address.startsWith(ENTRY_SCHEME)) {
    return asModule(`export * as entry from ${JSON.stringify(address.slice(ENTRY_SCHEME.length))}`)
  }
  if (isRuntimeAddress(address)) return asModule(runtimeModuleSource(address))
  const file = parseDslFileAddress(address)
  if (file === undefined) return undefined
  // The decoder takes the byte order mark away, which editors and shells of Windows write.
  const text = new TextDecoder().decode(readFileSync(file.path))
  if (file.isText) return asModule(`export default ${JSON.stringify(text)}`)
  if (file.path.endsWith('.json')) {
    checkJson(file.path, text)
    return asJson ? { format: 'json', source: text } : asModule(`export default JSON.parse(${JSON.stringify(text)})`)
  }
  evaluationRegistry().running.get(file.generation)?.files.set(file.path, text)
  try {
    return asModule(stripDslTypes(text))
  } catch (failure) {
    throw new DslImportProblem(describeStripFailure(file.path, failure))
  }
}

const asModule = (source: string): ModuleSource => ({ format: 'module', source })

function checkJson(path: string, text: string): void {
  try {
    JSON.parse(text)
  } catch (error) {
    throw new DslImportProblem(`${projectLabel(path)} is not valid JSON: ${errorText(error)}`)
  }
}
