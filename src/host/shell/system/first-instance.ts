import { existsSync, lstatSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { join } from 'node:path'
import { APP_NAME } from '#core/values/app-identity.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { errorCode } from '#host/files/error-code.ts'

/** Beyond this many bytes some systems cut the path of a socket. */
const SOCKET_PATH_LIMIT = 100
/** The running copy may still be starting its browser; a user who waits for a window wants to know sooner. */
const ANSWER_LIMIT_MS = 30_000
const NOTICE_AFTER_MS = 5_000
const MAX_ATTEMPTS = 20
const MAX_REQUEST_LENGTH = 1_000_000

export type InstanceClaim = { readonly kind: 'first'; release(): void } | { readonly kind: 'forwarded' }

export type InstanceSettings = {
  readonly platform: 'darwin' | 'linux' | 'win32'
  readonly appDataFolder: string
  readonly tempFolder: string
  log(line: string): void
}

/**
 * Decides between the copies that use one application data folder. The first listens on a socket in it; a later one
 * hands over its arguments and is told when they have been acted upon.
 */
export async function claimFirstInstance(
  settings: InstanceSettings,
  args: readonly string[],
  launch: Launch,
): Promise<InstanceClaim> {
  try {
    return await claim(settings, args, launch)
  } catch (error) {
    if (errorCode(error) === undefined) throw error
    const problem = `${APP_NAME} cannot use its data folder ${settings.appDataFolder}: ${errorText(error)}.`
    throw new Error(`${problem} VARN_DATA_HOME can name another folder.`, { cause: error })
  }
}

type Launch = (args: readonly string[]) => Promise<void>

async function claim(settings: InstanceSettings, args: readonly string[], launch: Launch): Promise<InstanceClaim> {
  // Whoever reaches the socket opens windows.
  mkdirSync(settings.appDataFolder, { recursive: true, mode: 0o700 })
  const path = await socketPath(settings)
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
    const seen = fileIdentity(path)
    const running = await connectTo(path)
    if (running !== null) {
      if (await handOver(running, args, settings)) return { kind: 'forwarded' }
      // It was about to end; its place is free now.
      continue
    }
    // A copy that was killed leaves its socket behind. Another start may have replaced it since we looked.
    if (seen !== null && seen === fileIdentity(path)) rmSync(path, { force: true })
    const server = await listenOn(path, launch)
    if (server === null) continue
    writeFileSync(processFile(settings), `${process.pid}\n`)
    return { kind: 'first', release: () => server.close() }
  }
  throw new Error(describeSilence(settings))
}

/** Names the first copy to those that get no answer from it. */
const processFile = ({ appDataFolder }: InstanceSettings): string => join(appDataFolder, 'instance.pid')

function describeSilence(settings: InstanceSettings): string {
  const file = processFile(settings)
  const id = existsSync(file) ? readFileSync(file, 'utf8').trim() : '?'
  const command = settings.platform === 'win32' ? `taskkill /F /PID ${id}` : `kill -9 ${id}`
  return (
    `${APP_NAME} is already running as process ${id}, but does not answer. ` +
    `If its windows do not react either, end it with "${command}" and start again.`
  )
}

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
const handOver = (socket: Socket, args: readonly string[], settings: InstanceSettings): Promise<boolean> =>
  new Promise((resolve, reject) => {
    const notice = setTimeout(() => settings.log(describeSilence(settings)), NOTICE_AFTER_MS)
    socket.setTimeout(ANSWER_LIMIT_MS, () => {
      reject(new Error('No window was opened: there was no answer within 30 seconds.'))
      socket.destroy()
    })
    // The end of the connection says all that has to be known.
    socket.on('error', () => {})
    socket.on('close', () => {
      clearTimeout(notice)
      resolve(false)
    })
    socket.once('data', () => {
      resolve(true)
      socket.destroy()
    })
    socket.write(`${JSON.stringify(args)}\n`)
  })

const listenOn = (path: string, launch: Launch): Promise<Server | null> =>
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
