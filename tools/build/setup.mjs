// Runs on a plain checkout, before anything is installed, on any Node.js from 20.19 on.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('../..', import.meta.url))

const installedStamp = join(root, 'node_modules', '.installed-lock')
const builtStamp = join(root, 'dist', '.built-from')

/** Everything a build reads. */
const buildInputs = ['src', 'catalog', 'features', 'tools/build', 'index.html', 'vite.config.ts', 'package-lock.json']

/** The Node.js that the project installs for itself; the system's may be older. */
export const nodeProgram = join(root, 'node_modules', 'node', 'bin', process.platform === 'win32' ? 'node.exe' : 'node')

/** Installs the packages of the lock file unless these are the ones installed. */
export function ensureInstalled() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')
  if (existsSync(installedStamp) && readFileSync(installedStamp, 'utf8') === lock && existsSync(nodeProgram)) return
  console.error('Installing packages ...')
  const npm = process.env.npm_execpath
  const [program, args] = npm?.endsWith('.js') ? [process.execPath, [npm, 'ci']] : ['npm', ['ci']]
  // On Windows npm is a script, which only a shell starts.
  const run = spawnSync(program, args, {
    cwd: root,
    stdio: ['ignore', 2, 2],
    shell: program === 'npm' && process.platform === 'win32',
  })
  if (run.status !== 0) fail('The packages could not be installed; npm says why above.')
  if (!existsSync(nodeProgram)) {
    fail('The package "node" came without its program. Allow its install script with "npm approve-scripts node".')
  }
  writeFileSync(installedStamp, lock)
}

/** Builds the program and its window unless `dist` was built from the files as they are. */
export function ensureBuilt() {
  const state = inputState()
  if (existsSync(builtStamp) && readFileSync(builtStamp, 'utf8') === state) return
  console.error('Building ...')
  const run = spawnSync(nodeProgram, [join(root, 'tools/build/build.mjs')], { cwd: root, stdio: ['ignore', 2, 2] })
  if (run.status !== 0) fail('The build failed; its messages stand above.')
  writeFileSync(builtStamp, state)
}

function inputState() {
  const hash = createHash('sha256')
  const visit = (path) => {
    const stat = statSync(join(root, path), { throwIfNoEntry: false })
    if (stat === undefined) return
    if (stat.isDirectory()) {
      for (const name of readdirSync(join(root, path)).sort()) visit(`${path}/${name}`)
    } else if (!/\.test\.tsx?$/.test(path)) {
      hash.update(`${path}\0${stat.size}\0${stat.mtimeMs}\n`)
    }
  }
  for (const input of buildInputs) visit(input)
  return hash.digest('hex')
}

/** Runs the built program in place of this process: it gets the signals and gives the exit status. */
export function runProgram(args, cwd = process.cwd()) {
  const program = spawn(nodeProgram, [join(root, 'dist/program/main.js'), ...args], { cwd, stdio: 'inherit' })
  // A terminal sends Ctrl+C to both, and the program decides what it means; the other signals come to this one only.
  process.on('SIGINT', () => {})
  for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => program.kill(signal))
  program.on('exit', (status) => {
    process.exitCode = status ?? 1
  })
}

export function fail(message) {
  console.error(message)
  process.exit(1)
}
