import { realpathSync, statSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { projectLabel } from '#cli/frame/project/project-dir.ts'
import { DslImportProblem, IMPORTABLE_KINDS } from './dsl-import-problem.ts'

const TEXT_QUERY = 'raw'
const GENERATION_PARAMETER = 'varn-dsl'

/** A file as one evaluation loads it. */
type DslFile = { readonly path: string; readonly generation: string; readonly isText: boolean }

/** One address for each file: definitions are compared by identity, so that no file may be loaded twice. */
export function dslFileAddress({ path, generation, isText }: DslFile): string {
  const address = pathToFileURL(realpathSync.native(path))
  if (isText) address.searchParams.set(TEXT_QUERY, '')
  address.searchParams.set(GENERATION_PARAMETER, generation)
  return address.href
}

/** Nothing for an address that no evaluation has given. */
export function parseDslFileAddress(address: string | undefined): DslFile | undefined {
  if (!address?.startsWith('file:')) return undefined
  const url = new URL(address)
  const generation = url.searchParams.get(GENERATION_PARAMETER)
  if (generation === null) return undefined
  return { path: fileURLToPath(url), generation, isText: url.searchParams.has(TEXT_QUERY) }
}

/** The address of the file that a specifier names. */
export function resolveDslImport(specifier: string, importer: string, generation: string): string {
  const importing = `${projectLabel(importer)} imports ${JSON.stringify(specifier)}`
  const [written = '', query, ...furtherQueries] = specifier.split('?')
  const isText = query === TEXT_QUERY
  if ((query !== undefined && !isText) || furtherQueries.length > 0) {
    const message = `the only query a DSL import may carry is ?${TEXT_QUERY}, which reads the file as text`
    throw new DslImportProblem(`${importing}; ${message}`)
  }
  const named = resolve(dirname(importer), written)
  const candidates = [named, `${named}.ts`, resolve(named, 'index.ts')]
  const path = candidates.find(isFile)
  if (path === undefined) {
    const tried = candidates.map(projectLabel).join(', ')
    const message = `${importing}, but no file is there: looked for ${tried}. A DSL may import ${IMPORTABLE_KINDS}`
    throw new DslImportProblem(message)
  }
  if (!isText && !/\.(ts|json)$/.test(path)) {
    const message = `${importing}, a file a DSL cannot import as a module. A DSL may import ${IMPORTABLE_KINDS}`
    throw new DslImportProblem(message)
  }
  return dslFileAddress({ path, generation, isText })
}

/** A path that no file can have, such as one with a name of 300 letters, is none. */
export function isFile(path: string): boolean {
  try {
    return statSync(path).isFile()
  } catch {
    return false
  }
}
