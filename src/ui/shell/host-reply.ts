import type { ChannelName } from '#core/contract/channels.ts'
import {
  ADAPTER_ERROR_CODES,
  type AdapterError,
  DisplayError,
  ipcRejectionError,
  type PlainDisplayError,
} from '#core/values/errors/display-error.ts'
import { type DirectoryCapabilityKind, isIpcRejection } from '#core/values/errors/ipc-rejection.ts'

/** An answer of the host that is not as agreed; nothing of it is used. The path leads to the part that is wrong. */
export const hostContractBroken = (channel: ChannelName, path: readonly PropertyKey[] = []): AdapterError =>
  DisplayError.adapter(
    ADAPTER_ERROR_CODES.hostContractBroken,
    `Unexpected answer of the host: ${[channel, ...path].map(String).join('.')}`,
  )

/** A request that the host rejected. `directory` says for what the folder had been picked that the request names. */
export const hostFailure = (thrown: unknown, directory?: DirectoryCapabilityKind): PlainDisplayError =>
  isIpcRejection(thrown) ? ipcRejectionError(thrown, directory) : DisplayError.unwrap(DisplayError.fromUnknown(thrown))
