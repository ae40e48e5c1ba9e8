import { lstatSync, mkdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { join } from 'node:path'

/** Beyond this many bytes some systems cut the path of a socket. */
const SOCKET_PATH_LIMIT = 100
/** The running copy may still be starting its browser. */
const ANSWER_LIMIT_MS = 30_000
const MAX_ATTEMPTS = 20
const MAX_REQUEST_LENGTH = 1_000_000

export type InstanceClaim = { readonly kind: 'first'; release(): void } | { readonly kind: 'forwarded' }

export type InstanceSettings = {
  readonly platform: 'darwin' | 'linux' | 'win32'
  readonly appDataFolder: string
  readonly tempFolder: string
}

/**
 * Decides between the copies that use one application data folder. The first listens on a socket in it; a later one
 * hands over its arguments and is told when they have been acted upon.
 */
export async function claimFirstInstance(
  settings: InstanceSettings,
  args: readonly string[],
  launch: (args: readonly string[]) => Promise<void>,
): Promise<InstanceClaim> {
  mkdirSync(settings.appDataFolder, { recursive: true })
  const path = await socketPath(settings)
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
    const seen = fileIdentity(path)
    const running = await connectTo(path)
    if (running !== null) {
      if (await handOver(running, args)) return { kind: 'forwarded' }
      // It was about to end; its place is free now.
      continue
    }
    // A copy that was killed leaves its socket behind. Another start may have replaced it since we looked.
    if (seen !== null && seen === fileIdentity(path)) rmSync(path, { force: true })
    const server = await listenOn(path, launch)
    if (server !== null) return { kind: 'first', release: () => server.close() }
  }
  throw noAnswer()
}

const noAnswer = () => new Error('Another copy of the program is running but does not answer')

async function socketPath({ platform, appDataFolder, tempFolder }: InstanceSettings): Promise<string> {
  const path = join(appDataFolder, 'instance.sock')
  if (platform !== 'win32' && Buffer.byteLength(path) <= SOCKET_PATH_LIMIT) return path
  // Takes longer to load than all else here.
  const { createHash } = await import('node:crypto')
  const name = createHash('sha256').update(appDataFolder).digest('hex').slice(0, 16)
  if (platform === 'win32') return String.raw`\\.\pipe\kvx-varn-${name}`
  const folder = join(tempFolder, `kvx-varn-${name}`)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const status = lstatSync(folder)
  if (!status.isDirectory() || status.uid !== process.getuid?.() || (status.mode & 0o077) !== 0) {
    throw new Error(`${folder} must be a folder that only this user can open`)
  }
  return join(folder, 'instance.sock')
}

/** null where there is no file; Windows keeps no file for its pipes. */
function fileIdentity(path: string): string | null {
  if (path.startsWith('\\\\')) return null
  const status = lstatSync(path, { throwIfNoEntry: false })
  return status === undefined ? null : `${status.ino}:${status.ctimeMs}`
}

const connectTo = (path: string): Promise<Socket | null> =>
  new Promise((resolve, reject) => {
    const socket = connect(path)
    socket.once('connect', () => resolve(socket))
    socket.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT' || error.code === 'ECONNREFUSED') resolve(null)
      else reject(error)
    })
  })

/** False when the other copy ends instead of answering. */
const handOver = (socket: Socket, args: readonly string[]): Promise<boolean> =>
  new Promise((resolve, reject) => {
    socket.setTimeout(ANSWER_LIMIT_MS, () => {
      reject(noAnswer())
      socket.destroy()
    })
    // The end of the connection says all that has to be known.
    socket.on('error', () => {})
    socket.on('close', () => resolve(false))
    socket.once('data', () => {
      resolve(true)
      socket.destroy()
    })
    socket.write(`${JSON.stringify(args)}\n`)
  })

const listenOn = (path: string, launch: (args: readonly string[]) => Promise<void>): Promise<Server | null> =>
  new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      let text = ''
      async function receive(chunk: string): Promise<void> {
        text += chunk
        if (!text.endsWith('\n') && text.length <= MAX_REQUEST_LENGTH) return
        socket.off('data', receive)
        const args = readArguments(text)
        // After the release this copy is ending: the other one goes on by itself when it gets no answer.
        if (args !== null && server.listening) await launch(args)
        if (args !== null && server.listening) socket.end('launched\n')
        else socket.destroy()
      }
      socket.on('error', () => {})
      socket.setEncoding('utf8').on('data', receive)
      socket.unref()
    })
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(null)
      else reject(error)
    })
    server.listen(path, () => {
      // Neither listening nor a connection keeps the program running.
      server.unref()
      resolve(server)
    })
  })

/** null for what no copy of the program sends. */
function readArguments(line: string): readonly string[] | null {
  try {
    const args: unknown = JSON.parse(line)
    return Array.isArray(args) && args.every((arg) => typeof arg === 'string') ? args : null
  } catch {
    return null
  }
}
