import { createHash } from 'node:crypto'
import { lstatSync, mkdirSync, unlinkSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { join } from 'node:path'

/** Beyond this many bytes some systems cut the path of a socket. */
const SOCKET_PATH_LIMIT = 100
/** The running copy may still be starting its browser. */
const ANSWER_LIMIT_MS = 30_000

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
  const path = socketPath(settings)
  for (;;) {
    const seen = fileIdentity(path)
    const running = await connectTo(path)
    if (running !== null) {
      await handOver(running, args)
      return { kind: 'forwarded' }
    }
    // A copy that was killed leaves its socket behind. Another start may have replaced it since we looked.
    if (seen !== null && seen === fileIdentity(path)) unlinkSync(path)
    const server = await listenOn(path, launch)
    if (server !== null) return { kind: 'first', release: () => server.close() }
  }
}

function socketPath({ platform, appDataFolder, tempFolder }: InstanceSettings): string {
  const name = createHash('sha256').update(appDataFolder).digest('hex').slice(0, 16)
  if (platform === 'win32') return String.raw`\\.\pipe\kvx-varn-${name}`
  const path = join(appDataFolder, 'instance.sock')
  if (Buffer.byteLength(path) <= SOCKET_PATH_LIMIT) return path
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

const handOver = (socket: Socket, args: readonly string[]): Promise<void> =>
  new Promise((resolve, reject) => {
    const fail = () => reject(new Error('Another copy of the program is running but does not answer'))
    socket.setTimeout(ANSWER_LIMIT_MS, () => socket.destroy())
    socket.on('error', fail)
    // The answer is one line; a copy that ends meanwhile closes without it.
    socket.on('close', fail)
    socket.once('data', () => {
      resolve()
      socket.destroy()
    })
    socket.write(`${JSON.stringify(args)}\n`)
  })

const listenOn = (path: string, launch: (args: readonly string[]) => Promise<void>): Promise<Server | null> =>
  new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      let text = ''
      socket.on('error', () => {})
      socket.setEncoding('utf8').on('data', async (chunk: string) => {
        text += chunk
        if (!text.endsWith('\n')) return
        const args: readonly string[] = JSON.parse(text)
        await launch(args)
        socket.end('launched\n')
      })
    })
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(null)
      else reject(error)
    })
    server.listen(path, () => {
      // Listening alone keeps no program running.
      server.unref()
      resolve(server)
    })
  })
