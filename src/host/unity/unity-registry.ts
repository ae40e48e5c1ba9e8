/*
 * Finds out which package registry is set up and asks it for the latest version of a package. The
 * address comes back without a trailing slash, which the request relies on when it appends the
 * package name. Failures of the request or its answer are returned as results with a message and
 * not thrown.
 */
import { join } from 'node:path'
import { valid } from 'semver'
import { errorText } from '#core/values/errors/error-text.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import { Result } from '#core/values/result.ts'
import { readSettings } from '#host/app-data/settings-file.ts'

const SETTING = 'unityRegistry'
const VARIABLE = 'KVX_UNITY_REGISTRY'
const TIMEOUT_MS = 10_000
/** The list of all releases of one package. */
const MAX_DOCUMENT_BYTES = 32 * 1024 * 1024

type UnityRegistrySources = {
  readonly appDataFolder: string
  readonly variables: Readonly<Record<string, string | undefined>>
}

/** The address of the registry with the packages that the code needs; nothing where none is set up. */
export async function readUnityRegistryAddress({
  appDataFolder,
  variables,
}: UnityRegistrySources): Promise<string | undefined> {
  const settings = await readSettings(join(appDataFolder, 'settings.json'))
  const stored = settings.kind === 'success' && isPlainObject(settings.value) ? settings.value[SETTING] : undefined
  // A variable that is set wins over the stored setting, even if it turns out unusable; an empty
  // one counts as not set. Parsing gives null for a malformed address and does not throw.
  const url = URL.parse(variables[VARIABLE] || (typeof stored === 'string' ? stored : ''))
  return url?.protocol === 'https:' ? url.href.replace(/\/$/, '') : undefined
}

/** Why a registry did not name the version of a package; in English, for the log. */
type UpmRegistryError = { readonly packageName: string; readonly message: string }

export async function fetchUpmLatestVersion(
  registry: string,
  packageName: string,
  request: typeof fetch = fetch,
): Promise<Result<string, UpmRegistryError>> {
  const refuse = (message: string) => Result.failure({ packageName, message })
  let body: Uint8Array
  try {
    // The time limit also covers reading the body, and a redirect counts as a failure.
    const response = await request(`${registry}/${encodeURIComponent(packageName)}`, {
      headers: { accept: 'application/json' },
      redirect: 'error',
      signal: AbortSignal.timeout(TIMEOUT_MS),
    })
    if (!response.ok) {
      // The body is not needed, and cancelling it frees the connection.
      await response.body?.cancel()
      return refuse(`KVX UPM registry returned HTTP ${response.status} for ${packageName}`)
    }
    // Read inside the try block, so that a timeout midway or an answer that is too long becomes a
    // refusal too.
    body = await readBody(response)
  } catch (error) {
    return refuse(`KVX UPM registry could not be reached for ${packageName}: ${errorText(error)}`)
  }
  const document = parseJson(body)
  if (!isPlainObject(document)) return refuse(`KVX UPM registry gave no list of versions of ${packageName}`)
  const tags = document['dist-tags']
  const latest = isPlainObject(tags) ? tags.latest : undefined
  return typeof latest === 'string' && valid(latest) !== null
    ? Result.success(latest)
    : refuse(`KVX UPM registry has no valid latest version for ${packageName}`)
}

async function readBody({ body }: Response): Promise<Uint8Array> {
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of body ?? []) {
    size += chunk.length
    // Counts the bytes that really arrive, and checks before keeping a chunk, so no more than the
    // limit is ever collected. Throwing out of the loop also cancels the stream.
    if (size > MAX_DOCUMENT_BYTES) throw new Error('the answer is too long')
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}
