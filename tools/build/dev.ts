// npm run dev: the window on sources that reload when they change.
import { join } from 'node:path'
import { createServer } from 'vite'
import { runApplication } from '#host/channels/run-application.ts'
import { root } from './setup.mjs'

// Beside a program that is in use.
process.env.VARN_DATA_HOME ??= join(root, '.cache/dev')

const server = await createServer({ root, configFile: join(root, 'vite.config.ts') })
await server.listen()
await runApplication({
  origin: { kind: 'developmentServer', url: 'http://localhost:54321' },
  serve: () => ({ status: 404, headers: {}, body: new Uint8Array() }),
})
await server.close()
