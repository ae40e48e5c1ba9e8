/*
 * Holds one answering function per channel and leads each window request through it. A request
 * passes the sender check, the channel lookup, the size limit and the schema, in this order,
 * before its handler runs with a fresh context. Whatever is thrown on the way from the lookup on
 * becomes a rejection with a code and a request id, so onRequest itself turns failures into
 * outcomes.
 */
import { randomUUID } from 'node:crypto'
import type { z } from 'zod'
import type { ChannelName, ChannelPayload, ChannelReply } from '#core/contract/channels.ts'
import { PAYLOAD_FORMS } from '#core/contract/payload-schemas.ts'
import {
  type DirectoryRefusal,
  IPC_REJECTION_MESSAGES,
  type IpcRejection,
  type IpcRejectionCode,
} from '#core/values/errors/ipc-rejection.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { DirectoryCapabilityError } from '#host/files/directory-capability-error.ts'
import { ObstacleError } from '#host/files/obstacle-error.ts'
import type { ShellOptions, WindowRequest } from '#host/shell/desktop-shell.ts'
import { acceptIpcSender } from './accept-ipc-sender.ts'
import { describeThrown } from './describe-thrown.ts'
import { createHandlerContext, DocumentGoneError, type HandlerContext } from './handler-context.ts'

/** Reports expected failures in its reply; what it throws reaches the window as a code alone. */
export type ChannelHandler<Channel extends ChannelName> = (
  payload: ChannelPayload<Channel>,
  context: HandlerContext,
) => ChannelReply<Channel> | Promise<ChannelReply<Channel>>

export type ChannelRegistry = {
  /** Each channel has one handler. */
  register<Channel extends ChannelName>(channel: Channel, handler: ChannelHandler<Channel>): void
  has(channel: string): boolean
  readonly onRequest: ShellOptions['onRequest']
}

type PayloadForms = {
  readonly [Channel in ChannelName]: {
    readonly maxBytes: number
    readonly schema: z.ZodType<ChannelPayload<Channel>>
  }
}
/**
 * The annotation makes the compiler hold each schema against the payload type of its channel, and
 * lets register look up the matching form for a generic channel.
 */
const payloadForms: PayloadForms = PAYLOAD_FORMS

type Outcome = Awaited<ReturnType<ShellOptions['onRequest']>>

export function createChannelRegistry(log: (line: string) => void = console.error): ChannelRegistry {
  // The keys are plain strings because a window may send any channel name. The typed payload stays
  // inside the closures that register stores.
  const answers = new Map<string, (request: WindowRequest) => Promise<Outcome>>()

  return {
    register(channel, handler) {
      // Without this check the second handler would silently replace the first.
      if (answers.has(channel)) invariantViolation(`Invariant violation: the channel ${channel} has one handler`)
      const { maxBytes, schema } = payloadForms[channel]
      answers.set(channel, async (request) => {
        // The size is compared before the schema walks through the payload. A payload of exactly
        // maxBytes still passes.
        if (request.payloadBytes > maxBytes) return refuse('IPC_PAYLOAD_TOO_LARGE')
        const payload = schema.safeParse(request.payload)
        if (!payload.success) return refuse('IPC_INVALID_PAYLOAD')
        // The handler gets what the schema returned, not the raw payload. Awaiting here lets a
        // rejected promise reach the catch in onRequest.
        return { reply: await handler(payload.data, createHandlerContext(request)) }
      })
    },

    has: (channel) => answers.has(channel),

    async onRequest(request) {
      const { window, senderUrl, channel } = request
      if (!acceptIpcSender(senderUrl, window.origin)) return refuse('IPC_PERMISSION_DENIED')
      try {
        const answer = answers.get(channel)
        // Thrown inside the try, so that an unknown channel is logged and answered like any other
        // internal error.
        if (answer === undefined) throw new Error('The channel has no handler')
        // The await is needed: returning the bare promise would leave the try before it settles,
        // and a rejection would slip past the catch.
        return await answer(request)
      } catch (thrown) {
        // A page that left and a refused directory are answered without a log line. The other
        // errors are logged with the request id that the window also receives, which ties a report
        // to its line.
        if (thrown instanceof DocumentGoneError) return refuse('IPC_NAVIGATION_INTERRUPTED')
        if (thrown instanceof DirectoryCapabilityError) return refuse('IPC_INTERNAL_ERROR', thrown.pathChange)
        const rejection = createIpcRejection('IPC_INTERNAL_ERROR')
        log(`[Channels] ${channel} failed, request ${rejection.requestId}: ${describeThrown(thrown)}`)
        return { rejection: thrown instanceof ObstacleError ? { ...rejection, obstacle: thrown.obstacle } : rejection }
      }
    },
  }
}

const createIpcRejection = (code: IpcRejectionCode, directoryRefusal?: DirectoryRefusal): IpcRejection => ({
  code,
  message: IPC_REJECTION_MESSAGES[code],
  requestId: randomUUID(),
  ...(directoryRefusal && { directoryRefusal }),
})

const refuse = (...refusal: Parameters<typeof createIpcRejection>): Outcome => ({
  rejection: createIpcRejection(...refusal),
})
