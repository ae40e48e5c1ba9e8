import { z } from 'zod'
import { errorText } from '#core/values/errors/error-text.ts'
import { Result } from '#core/values/result.ts'
import { readBoundedJsonFile } from '#host/files/json-file.ts'

/** Value of the user's settings file; absent when there is none. */
export async function readSettings(path: string): Promise<Result<unknown, { readonly message: string }>> {
  try {
    const form = { label: 'The file', maxBytes: 1024 * 1024, schema: z.unknown() }
    return Result.success((await readBoundedJsonFile(path, form)) ?? undefined)
  } catch (error) {
    return Result.failure({ message: `The settings in ${path} could not be read: ${errorText(error)}` })
  }
}
