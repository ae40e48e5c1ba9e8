// Runs on a plain checkout, before anything is installed, on any Node.js from 20.19 on.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { cpSync, existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { exclusively } from './setup-lock.mjs'

export const root = fileURLToPath(new URL('../..', import.meta.url))

const installedStamp = join(root, 'node_modules', '.installed-lock')
const builtStamp = join(root, 'dist', '.built-from')

/** Two starts at once, as in two terminals, would install or build over each other. */
const setupLock = join(root, '.cache', 'setup-lock')

/** Everything a build reads. */
const buildFolders = ['src', 'catalog', 'features', 'tools/build']
const buildFiles = ['index.html', 'vite.config.ts', 'package-lock.json']

/** The Node.js that the project installs for itself; the system's may be older. */
export const nodeProgram = join(root, 'node_modules', 'node', 'bin', process.platform === 'win32' ? 'node.exe' : 'node')

/** Installs the packages of the lock file unless these are the ones installed. */
export function ensureInstalled() {
  const packages = lockedPackages(root)
  const isDone = () => isStamped(installedStamp, packages) && existsSync(nodeProgram)
  if (!isDone()) exclusively(setupLock, () => isDone() || install(packages))
}

/** What C# is compiled with in tests. It has packages of its own, since users never need them. */
const compiler = join(root, 'tests/csharp/compiler')
const compilerStamp = join(compiler, 'node_modules', '.installed-lock')

export const compilerIsInstalled = () => isStamped(compilerStamp, lockedPackages(compiler))

/** Without a network the tests go on, and say which of them are skipped. */
export function installCompiler() {
  if (compilerIsInstalled()) return
  exclusively(setupLock, () => {
    if (compilerIsInstalled()) return
    console.error('Installing the C# compiler of the tests ...')
    if (installPackages(compiler)) writeFileSync(compilerStamp, lockedPackages(compiler))
  })
}

const lockedPackages = (folder) =>
  createHash('sha256')
    .update(readFileSync(join(folder, 'package-lock.json')))
    .digest('hex')

function installPackages(folder) {
  const npm = process.env.npm_execpath
  const [program, args] = npm?.endsWith('.js') ? [process.execPath, [npm, 'ci']] : ['npm', ['ci']]
  // On Windows npm is a script, which only a shell starts.
  const run = spawnSync(program, args, {
    cwd: folder,
    stdio: ['ignore', 2, 2],
    shell: program === 'npm' && process.platform === 'win32',
  })
  return run.status === 0
}

function install(packages) {
  console.error('Installing packages ...')
  if (!installPackages(root)) {
    const inUse = ' Windows deletes no running program: close all windows of KVX Varn and end its commands first.'
    fail(`The packages could not be installed; npm says why above.${process.platform === 'win32' ? inUse : ''}`)
  }
  if (!existsSync(nodeProgram)) {
    fail('The package "node" came without its program. Allow its install script with "npm approve-scripts node".')
  }
  writeFileSync(installedStamp, packages)
}

/** Builds the program and its window unless `dist` was built from the files as they are. */
export function ensureBuilt() {
  const isDone = () => isStamped(builtStamp, inputState())
  if (!isDone()) exclusively(setupLock, () => isDone() || build(inputState()))
}

const PROGRAM_PARTS = ['dist', 'catalog', 'features', 'package.json']

/** Copies the built program to where the next build leaves it alone. */
export function copyBuilt(folder) {
  ensureBuilt()
  exclusively(setupLock, () => {
    for (const name of PROGRAM_PARTS) cpSync(join(root, name), join(folder, name), { recursive: true })
  })
}

function build(state) {
  console.error('Building ...')
  const run = spawnSync(nodeProgram, [join(root, 'tools/build/build.mjs')], { cwd: root, stdio: ['ignore', 2, 2] })
  if (run.status !== 0) fail('The build failed; its messages stand above.')
  writeFileSync(builtStamp, state)
}

function isStamped(stamp, state) {
  return existsSync(stamp) && readFileSync(stamp, 'utf8') === state
}

/** Every start asks for it, so that it looks at no file twice and at no test at all. */
function inputState() {
  const hash = createHash('sha256')
  const addFile = (path) => {
    const { size, mtimeMs } = statSync(path)
    hash.update(`${path}\0${size}\0${mtimeMs}\n`)
  }
  const addFolder = (folder) => {
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const path = `${folder}/${entry.name}`
      // Windows lists all that OneDrive keeps in step as links.
      if (entry.isDirectory() || (entry.isSymbolicLink() && statSync(path).isDirectory())) addFolder(path)
      else if (!/\.test\.tsx?$/.test(path)) addFile(path)
    }
  }
  for (const file of buildFiles) addFile(join(root, file))
  for (const folder of buildFolders) if (existsSync(join(root, folder))) addFolder(join(root, folder))
  return hash.digest('hex')
}

/** Runs the built program in place of this process: it gets the signals and gives the exit status. */
export function runProgram(args, cwd = process.cwd()) {
  const program = spawn(nodeProgram, [join(root, 'dist/program/main.js'), ...args], { cwd, stdio: 'inherit' })
  // A terminal sends Ctrl+C to both, which would count twice. The program takes this signal for the same interruption.
  process.on('SIGINT', () => void (process.platform !== 'win32' && program.kill('SIGUSR2')))
  // Windows tells both that their console is closed, and any signal from here would end the program in the middle of a save.
  for (const signal of ['SIGTERM', 'SIGHUP']) {
    process.on(signal, () => void (process.platform !== 'win32' && program.kill(signal)))
  }
  program.on('exit', (status) => {
    process.exitCode = status ?? 1
  })
}

export function fail(message) {
  console.error(message)
  process.exit(1)
}
