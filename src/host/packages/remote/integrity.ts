import { checkData, fromData } from 'ssri'
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { Result } from '#core/values/result.ts'
import { registryFailure } from './upstream-request.ts'

/** The digest text that pins the bytes: the expected one when they match it, their own when none is expected. */
export function integrityOf(bytes: Uint8Array, expected: string | undefined): Result<string, RegistryFailure> {
  const data = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (expected === undefined) return Result.success(fromData(data, { algorithms: ['sha512'] }).toString())
  try {
    checkData(data, expected, { error: true })
    return Result.success(expected)
  } catch (thrown) {
    return registryFailure(errorText(thrown))
  }
}
