/*
 * Compiles source files, given as a map from path to text, into the files of the catalog and a
 * list of problems. Reading, structure checks, a trial load by the application's own loader and
 * text checks run in this order and add to one list, which is sorted at the end. The files are
 * returned even when there are problems, so a caller must look at `problems` before using them.
 */
import { KvxServiceName } from '#core/values/names/catalog-names.ts'
import { CatalogLoadError, loadCatalogFromDirectory } from '#host/catalog-files/load-catalog.ts'
import { type FolderFiles, readCatalogSource, serviceFile } from './catalog-source.ts'
import { findClientSdkProblems } from './client-sdk-problems.ts'
import { type Problem, sortProblems } from './problem.ts'
import { storedFiles } from './stored-files.ts'
import { findStructureProblems } from './structure-problems.ts'
import { findTextProblems } from './text-problems.ts'

type CompiledCatalog = {
  /** All files but the manifest, by their path in the catalog. */
  readonly files: FolderFiles
  readonly problems: readonly Problem[]
}

const FIXED = 'fixed/'

export function compileCatalog(sourceFiles: FolderFiles): CompiledCatalog {
  const problems: Problem[] = []
  const source = readCatalogSource(sourceFiles, (at, message) => problems.push({ at, message }))
  const fixedFiles = [...sourceFiles]
    .filter(([path]) => path.startsWith(FIXED))
    .map(([path, text]) => [path.slice(FIXED.length), text] as const)
  // Compiled files come last and so win over a fixed file of the same path.
  const files = new Map([...fixedFiles, ...storedFiles(source)])
  problems.push(...findStructureProblems(source))
  // A broken line would be reported again, without its place.
  if (problems.length === 0) problems.push(...findLoadProblems(files))
  problems.push(...findTextProblems(source))
  return { files, problems: sortProblems(problems) }
}

/** What the application would refuse or warn of. */
function findLoadProblems(files: FolderFiles): Problem[] {
  const problem = (path: string, message: string): Problem => ({ at: sourceOf(path), message })
  try {
    // The loader reads from the map instead of the disk; undefined tells it that a file does not
    // exist.
    const { catalog, diagnostics } = loadCatalogFromDirectory('', { read: (path) => files.get(path) })
    // A path without a slash, such as `services.json`, belongs to no service and is passed over.
    const isUnlisted = (path: string): boolean => {
      const [service = '', file] = path.split('/')
      return file !== undefined && catalog.getService(KvxServiceName.trusted(service)) === undefined
    }
    // The part from `#` on points into the compiled file. It has to go, since `sourceOf` expects
    // the path to end in `.json`.
    return [
      ...diagnostics.map(({ message, metadata }) => problem(metadata.location.replace(/#.*/, ''), message)),
      ...findClientSdkProblems(catalog, files),
      ...[...files.keys()].filter(isUnlisted).map((path) => problem(path, 'services.json has no such service')),
    ]
  } catch (error) {
    // Any other error is a fault of the program and not of the source, so it is passed on.
    if (!(error instanceof CatalogLoadError)) throw error
    if (error.diagnostics === undefined) return [problem(error.filePath.replaceAll('\\', '/'), error.message)]
    return error.diagnostics.map(({ message, metadata }) => problem(metadata.location, message))
  }
}

/** The file of the source that a compiled file comes from. */
function sourceOf(path: string): string {
  // `doors/models.json` leads to the source file of `doors`, whereas `doors/bind.json` was copied
  // and leads to `fixed/doors/bind.json`.
  const service = /^(\w+)\/(models|actions|transactions)\.json$/.exec(path)?.[1]
  return service === undefined ? FIXED + path : serviceFile(service)
}
