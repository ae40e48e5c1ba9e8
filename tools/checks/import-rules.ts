/*
 * Judges the imports and clock reads of all source files by the folder order, the separated areas
 * and the package lists. `readSourceUses` takes each text apart, then `faultOf` gives each import
 * at most one fault, the first that applies. Imports without a fault become edges of a graph,
 * which is searched for circles once all files are read. Paths are compared as text from `src`,
 * without looking at the disk.
 */
import manifest from '../../package.json' with { type: 'json' }
import type { Finding } from './finding.ts'
import { FOLDER_ORDER, PURE_PACKAGES, SEPARATE_AREAS } from './folder-order.ts'
import { readSourceUses, type SourceImport } from './source-uses.ts'

/** Texts of the source files by their path from `src`, such as `core/values/result.ts`. */
export type SourceFiles = ReadonlyMap<string, string>

/**
 * Aliases of program code only. `#catalog/`, `#fixtures/` and `#test-backend/` don't match, so
 * `faultOf` has to deal with them before it resolves a path.
 */
const ALIAS = /^#(core|codegen|host|ui|cli)\/(.+)$/
export const isTest = (file: string): boolean => /\.test\.tsx?$/.test(file)
/**
 * The added slash makes whole folder names count: `core/rows` holds `core/rows/a.ts` but not
 * `core/rowset/a.ts`.
 */
const isWithin = (file: string, folder: string): boolean => file === folder || file.startsWith(`${folder}/`)

/**
 * Longest path first, so that `find` meets the most specific folder: `core/messages/text-key.ts`
 * gets number 0, although `core/messages` stands far later. Folders of one entry share a number
 * and may import each other.
 */
const ORDERED_FOLDERS = FOLDER_ORDER.flatMap((folders, number) => folders.map((folder) => ({ folder, number }))).sort(
  (a, b) => b.folder.length - a.folder.length,
)

function placeOf(file: string): { folder: string; number: number } | undefined {
  return ORDERED_FOLDERS.find(({ folder }) => isWithin(file, folder))
}

/** Every import that breaks the architecture, in the order of files and lines. */
export function findImportFaults(files: SourceFiles): readonly Finding[] {
  const findings: Finding[] = []
  const graph = new Map<string, string[]>()
  for (const [file, text] of files) {
    const targets: string[] = []
    if (placeOf(file) === undefined) {
      findings.push({
        file: `src/${file}`,
        rule: 'stands outside the folders of the import order',
        wayOut: 'Move it into one of the folders of tools/checks/folder-order.ts, or add its folder there on purpose.',
      })
    }
    if (/(^|\/)index\.tsx?$/.test(file)) {
      findings.push({ file: `src/${file}`, rule: 'is an index file', wayOut: 'Name it after what it holds.' })
    }
    const { imports, clockReads } = readSourceUses(file, text)
    for (const found of imports) {
      const fault = faultOf(file, found)
      const target = resolveSource(file, found.specifier)
      if (fault !== undefined) findings.push({ file: `src/${file}`, line: found.line, ...fault })
      // Circles through a refused import end with it.
      else if (target !== undefined && files.has(target)) targets.push(target)
    }
    // Tests are no nodes of the graph, so a circle that runs through a test is not reported.
    if (!isTest(file)) graph.set(file, targets)
    if (isPure(file)) findings.push(...clockReads.map((line) => clockFault(file, line)))
  }
  return [...findings, ...findCycles(graph)]
}

/**
 * Gives the path from `src`, or undefined for whatever is neither an alias of the program nor
 * begins with `./`. From `core/catalog/b.ts`, `./c.ts` becomes `core/catalog/c.ts`.
 */
function resolveSource(file: string, specifier: string): string | undefined {
  const alias = ALIAS.exec(specifier)
  if (alias !== null) return `${alias[1]}/${alias[2]}`
  if (!specifier.startsWith('./')) return undefined
  const folder = file.includes('/') ? file.slice(0, file.lastIndexOf('/') + 1) : ''
  return folder + specifier.slice(2)
}

/**
 * The order of the tests decides which fault is told. Upward paths must be caught before the end,
 * where an unresolved specifier is taken for a package.
 */
function faultOf(file: string, { specifier, reExport }: SourceImport): Omit<Finding, 'file' | 'line'> | undefined {
  if (reExport) {
    return { rule: `exports "${specifier}" again`, wayOut: 'Import it where it is needed from where it lives.' }
  }
  if (specifier.startsWith('../')) {
    return {
      rule: `imports "${specifier}" upwards`,
      wayOut: 'Import other folders by alias, such as "#core/values/result.ts".',
    }
  }
  if (specifier.startsWith('#catalog/')) {
    return isWithin(file, 'ui/shell/catalog')
      ? undefined
      : {
          rule: 'imports the catalog files',
          wayOut: 'Take a `Catalog` as an argument; only ui/shell/catalog loads it.',
        }
  }
  if (specifier.startsWith('#fixtures/') || specifier.startsWith('#test-backend/')) {
    return isTest(file)
      ? undefined
      : { rule: 'imports a fixture', wayOut: 'Fixtures are for tests; move what the program needs into src.' }
  }
  const target = resolveSource(file, specifier)
  return target === undefined ? packageFault(file, specifier) : sourceFault(file, target, specifier)
}

function sourceFault(file: string, target: string, specifier: string): Omit<Finding, 'file' | 'line'> | undefined {
  const separated = SEPARATE_AREAS.find(([from, to]) => isWithin(file, from) && isWithin(target, to))
  const from = placeOf(file)
  const to = placeOf(target)
  // The last entry of the order holds the files that start the program; they may join areas that
  // are otherwise kept apart.
  const isRoot = from !== undefined && from.number === FOLDER_ORDER.length - 1
  // Asked before the order, which would let some of these pairs through: `host/shell` stands
  // before `cli/frame`, so only this rule refuses that import.
  if (separated !== undefined && !isRoot) {
    return {
      rule: `imports "${specifier}": ${separated[0]} never imports ${separated[1]}`,
      wayOut: 'Let src/main.ts hand it over, or move what both need into core.',
    }
  }
  // Equal numbers pass, which allows imports within a folder. A file or target without a place is
  // not compared.
  if (from !== undefined && to !== undefined && to.number > from.number) {
    return {
      rule: `imports "${specifier}" from a later folder (${to.folder} comes after ${from.folder})`,
      wayOut: 'Declare what both need in the earlier folder, or pass it in. Types count too.',
    }
  }
  return undefined
}

function packageFault(file: string, specifier: string): Omit<Finding, 'file' | 'line'> | undefined {
  if (specifier.startsWith('./') || isTest(file)) return undefined
  if (specifier.includes('tools/')) {
    return { rule: `imports "${specifier}"`, wayOut: 'Nothing in src imports tools; move the shared part into src.' }
  }
  const inWindow = isWithin(file, 'ui')
  // Modules of Node are left to `host`, `cli`, the start file outside `ui`, and tests.
  if (specifier.startsWith('node:')) {
    return isPure(file) || inWindow
      ? {
          rule: `imports "${specifier}"`,
          wayOut: 'This code also runs in the window: take what it gives as an argument.',
        }
      : undefined
  }
  const name = /^(@[^/]+\/)?[^/]+/.exec(specifier)?.[0] ?? ''
  if (Object.hasOwn(manifest.devDependencies ?? {}, name)) {
    return {
      rule: `imports the package "${name}", which only developers install`,
      wayOut: 'Move it to "dependencies" in package.json if the program needs it.',
    }
  }
  if (!isPure(file)) return undefined
  // A package that the list doesn't have gives undefined here and is refused, so a new one must be
  // entered with its folders first.
  const folders = PURE_PACKAGES[name]
  if (folders?.some((folder) => isWithin(file, folder))) return undefined
  return {
    rule: `imports the package "${name}"`,
    wayOut: `core and codegen use only the packages of tools/checks/folder-order.ts, each in its folders.`,
  }
}

const isPure = (file: string): boolean => !isTest(file) && (isWithin(file, 'core') || isWithin(file, 'codegen'))

const clockFault = (file: string, line: number): Finding => ({
  file: `src/${file}`,
  line,
  rule: 'reads the clock',
  wayOut: 'Take the time, or a function that gives it, as an argument.',
})

/** One finding for each circle of files, naming the way around it. */
function findCycles(graph: ReadonlyMap<string, readonly string[]>): readonly Finding[] {
  const findings: Finding[] = []
  const done = new Set<string>()
  const path: string[] = []
  const onPath = new Set<string>()
  // Walks depth first. `path` keeps the order of the files being visited, `onPath` answers quickly
  // whether one is among them, and both must change together.
  const visit = (file: string): void => {
    if (done.has(file)) return
    path.push(file)
    onPath.add(file)
    for (const target of graph.get(file) ?? []) {
      if (onPath.has(target)) {
        // Drops what led to the circle: with the path x, a, b and an import of a, the circle reads
        // a -> b -> a.
        const circle = [...path.slice(path.indexOf(target)), target]
        findings.push({
          file: `src/${target}`,
          rule: `imports itself in a circle: ${circle.join(' -> ')}`,
          wayOut: 'Move what both need into a file of its own.',
        })
      } else {
        visit(target)
      }
    }
    path.pop()
    // Without this, a second file importing a finished one would look like a circle.
    onPath.delete(file)
    done.add(file)
  }
  // Starts from every file, since parts of the graph may not be connected; `done` keeps files from
  // being walked twice.
  for (const file of graph.keys()) visit(file)
  return findings
}
