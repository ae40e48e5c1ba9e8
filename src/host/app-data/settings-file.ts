/*
 * Reads the user's settings as one JSON value and changes single members of it. Reading reports
 * trouble as a `Result`, whereas changing rejects. A change reads the whole file, replaces one
 * member and writes everything back, so it has to run as one step of the shared `mutate`.
 */
import { z } from 'zod'
import { errorText } from '#core/values/errors/error-text.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { Result } from '#core/values/result.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { readBoundedJsonFile, writeJsonAtomically } from '#host/files/json-file.ts'
import { temporaryId } from '#host/files/replace-file.ts'
import { createSerialMutations } from '#host/files/serial-mutations.ts'

const MAX_SETTINGS_BYTES = 1024 * 1024

const settings = z.record(z.string(), z.json())

/** Value of the user's settings file; absent when there is none. */
export async function readSettings(path: string): Promise<Result<unknown, { readonly message: string }>> {
  try {
    const form = { label: 'The file', maxBytes: MAX_SETTINGS_BYTES, schema: z.unknown() }
    // Turns null into undefined, the one form in which callers meet absent settings.
    return Result.success((await readBoundedJsonFile(path, form)) ?? undefined)
  } catch (error) {
    return Result.failure({ message: `The settings in ${path} could not be read: ${errorText(error)}` })
  }
}

/**
 * Shared by the whole module: two changes that both read the old file would otherwise overwrite
 * each other's member.
 */
const { mutate } = createSerialMutations()

/** Changes one member of the user's settings. All others stay, and so do the rights of the file. */
export const changeSetting = (path: string, name: string, value: StaticValue, assertCurrent: () => void) =>
  mutate(async () => {
    const form = { label: 'The settings file', maxBytes: MAX_SETTINGS_BYTES }
    const current = (await readBoundedJsonFile(path, { ...form, schema: settings })) ?? {}
    // Supplies the permission bits for the new file: a mode of 0o100600 masked with 0o777 gives
    // 0o600. Without a status, no mode is passed.
    const stored = statusOf(path)
    await writeJsonAtomically({
      path,
      label: form.label,
      tempPrefix: 'settings',
      value: { ...current, [name]: value },
      ...(stored && { mode: Number(stored.mode) & 0o777 }),
      randomId: temporaryId,
      assertCurrent,
    })
  })
