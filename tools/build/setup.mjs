// Runs on a plain checkout, before anything is installed, on any Node.js from 20.19 on.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { cpSync, existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { exclusively } from './setup-lock.mjs'

export const root = fileURLToPath(new URL('../..', import.meta.url))

const builtStamp = join(root, 'dist', '.built-from')

/** Two starts at once, as in two terminals, would install or build over each other. */
const setupLock = join(root, '.cache', 'setup-lock')

/** Everything a build reads. */
const buildFolders = ['src', 'catalog', 'features', 'tools/build']
const buildFiles = ['index.html', 'vite.config.ts', 'package-lock.json']

/** The Node.js that the project installs for itself; the system's may be older. */
export const nodeProgram = join(root, 'node_modules', 'node', 'bin', process.platform === 'win32' ? 'node.exe' : 'node')

/** Installs what the lock file names unless it is there: what people need, and on demand the tools of developers. */
export function ensureInstalled({ withTools = false } = {}) {
  const isDone = () => isInstalled(root, { withTools }) && existsSync(nodeProgram)
  if (!isDone()) exclusively(setupLock, () => isDone() || install(withTools))
}

/** What C# is compiled with in tests. It has packages of its own, since users never need them. */
const compiler = join(root, 'tests/csharp/compiler')

export const compilerIsInstalled = () => isInstalled(compiler, { withTools: true })

/** Without a network the tests go on, and say which of them are skipped. */
export function installCompiler() {
  if (compilerIsInstalled()) return
  exclusively(setupLock, () => {
    if (compilerIsInstalled()) return
    console.error('Installing the C# compiler of the tests ...')
    installPackages(compiler, { withTools: true })
  })
}

/** Whether the folder has all packages of its lock file, in the same versions. Packages beyond them do no harm. */
export function isInstalled(folder, { withTools }) {
  const installed = packagesOf(join(folder, INSTALLED_PACKAGES))
  return Object.entries(packagesOf(join(folder, 'package-lock.json'))).every(([path, { version, ...kind }]) => {
    if (path === '' || (kind.dev && !withTools)) return true
    const found = installed[path]
    // Of some packages each system needs another one, and some are there for tools that people may have.
    return found === undefined ? kind.optional || (kind.devOptional && !withTools) : found.version === version
  })
}

/** Written by npm once it has installed all. */
const INSTALLED_PACKAGES = 'node_modules/.package-lock.json'

const packagesOf = (file) => (existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : {})

function installPackages(folder, { withTools }) {
  const npm = process.env.npm_execpath
  const command = ['ci', withTools ? '--include=dev' : '--omit=dev']
  const [program, args] = npm?.endsWith('.js') ? [process.execPath, [npm, ...command]] : ['npm', command]
  // On Windows npm is a script, which only a shell starts.
  const run = spawnSync(program, args, {
    cwd: folder,
    stdio: ['ignore', 2, 2],
    shell: program === 'npm' && process.platform === 'win32',
  })
  return run.status === 0
}

function install(withTools) {
  console.error('Installing packages ...')
  // The installation begins by deleting all packages: whoever has the tools keeps them.
  const hadTools = Object.values(packagesOf(join(root, INSTALLED_PACKAGES))).some(({ dev }) => dev)
  if (!installPackages(root, { withTools: withTools || hadTools })) {
    const inUse = ' Windows deletes no running program: close all windows of KVX Varn and end its commands first.'
    fail(`The packages could not be installed; npm says why above.${process.platform === 'win32' ? inUse : ''}`)
  }
  if (!existsSync(nodeProgram)) {
    fail('The package "node" came without its program. Allow its install script with "npm approve-scripts node".')
  }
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
