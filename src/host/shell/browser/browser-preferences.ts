import { readFileSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import { replaceFile } from '#host/files/replace-file.ts'

/** Anybody who reads the profile could read passwords in it, so that the browser is not to offer to store any. */
const OFFERS_TO_STORE_PASSWORDS = 'credentials_enable_service'

/** To be called before the browser starts, and leaves its other preferences as they are. */
export async function preventStoredPasswords(profileFolder: string): Promise<void> {
  const path = join(profileFolder, 'Default', 'Preferences')
  const stored = parseJson(readIfThere(path))
  const preferences = isPlainObject(stored) ? stored : {}
  if (preferences[OFFERS_TO_STORE_PASSWORDS] === false) return
  await mkdir(dirname(path), { recursive: true, mode: 0o700 })
  await replaceFile({
    path,
    text: JSON.stringify({ ...preferences, [OFFERS_TO_STORE_PASSWORDS]: false }),
    mode: 0o600,
  })
}

/** At once: while it waited for the file, the program would load its other parts, and start the browser after them. */
function readIfThere(path: string): string {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return ''
  }
}
