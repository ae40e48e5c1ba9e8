/*
 * Compiles the catalog source in memory and, depending on the options, writes the result or
 * reports what is wrong with it. The options, the source files, the compiled files and the
 * problems are worked out once at the top, in that order, and the functions below share them. With
 * problems left, the default run writes no file. The two listing modes never write to catalog/.
 */
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { readFolder, writeCatalog } from './catalog-folders.ts'
import { serviceFile } from './catalog-source.ts'
import { compileCatalog } from './compile-catalog.ts'
import { formatProblem, type Problem, TEXT_KINDS } from './problem.ts'

// Compiles catalog-source/ into catalog/. `--service NAME` lists the problems of one service instead, `--todo` counts
// the texts that are still to write.

const root = join(import.meta.dirname, '../..')
/**
 * Has to stand above the dispatch below: the functions are hoisted, but a constant read before its
 * declaration throws.
 */
const LONGEST_LIST = 60

const options = readOptions()
const sourceFiles = readFolder(join(root, 'catalog-source'))
const { files, problems } = compileCatalog(sourceFiles)

if (options.todo) printWorkPerService()
else if (options.service !== undefined) printProblemsOf(options.service)
else writeWithoutProblems()

function readOptions() {
  try {
    // In its strict default, parseArgs throws on unknown options, on stray arguments and on
    // `--service` without a value.
    return parseArgs({ options: { service: { type: 'string' }, todo: { type: 'boolean' } } }).values
  } catch {
    console.error(`Cannot read "${process.argv.slice(2).join(' ')}". Give --service NAME, --todo or nothing.`)
    process.exit(1)
  }
}

function writeWithoutProblems(): void {
  if (problems.length > 0) {
    for (const problem of problems.slice(0, LONGEST_LIST)) console.error(formatProblem(problem))
    if (problems.length > LONGEST_LIST) console.error(`... and ${problems.length - LONGEST_LIST} more`)
    console.error('Nothing written. "npm run catalog -- --service NAME" lists the problems of one service.')
    // Setting the exit code instead of exiting lets pending output finish, so the return is what
    // keeps writeCatalog from running.
    process.exitCode = 1
    return
  }
  const changed = writeCatalog(files, join(root, 'catalog'))
  console.log(`${files.size} files in catalog/, ${changed.length} of them changed`)
}

function printProblemsOf(service: string): void {
  const file = serviceFile(service)
  if (!sourceFiles.has(file)) {
    console.error(`There is no catalog-source/${file}`)
    process.exitCode = 1
    return
  }
  // Common texts and settings concern every service.
  const found = problems.filter(({ at }) => at.startsWith(file) || !at.startsWith('services/'))
  for (const problem of found) console.log(formatProblem(problem))
  console.log(describeWork(found))
  if (found.length > 0) process.exitCode = 1
}

function printWorkPerService(): void {
  const services = [...sourceFiles.keys()].filter((file) => file.startsWith('services/'))
  const rows = services.flatMap((file) => {
    const counts = countWork(problems.filter(({ at }) => at.startsWith(`${file}:`)))
    const all = counts.reduce((sum, { count }) => sum + count, 0)
    // A zero becomes an empty cell. "services/stamina.txt" is cut to "stamina".
    return all === 0
      ? []
      : [[file.slice('services/'.length, -'.txt'.length), ...counts.map(({ count }) => count || ''), all]]
  })
  const table = [['service', ...TEXT_KINDS, 'all'], ['---', ...TEXT_KINDS.map(() => '---:'), '---:'], ...rows]
  console.log(rows.length > 0 ? table.map((row) => `| ${row.join(' | ')} |`).join('\n') : describeWork([]))
}

function describeWork(found: readonly Problem[]): string {
  const counts = countWork(found).filter(({ count }) => count > 0)
  if (counts.length === 0) return 'Every text is written'
  return `Still to write: ${counts.map(({ kind, count }) => `${count} ${kind}`).join(', ')}`
}

/**
 * Keeps the order of TEXT_KINDS and its zeros, so the counts line up with the table's header.
 * Problems without `missing`, such as faults of style, are not counted.
 */
function countWork(found: readonly Problem[]) {
  return TEXT_KINDS.map((kind) => ({ kind, count: found.filter(({ missing }) => missing === kind).length }))
}
