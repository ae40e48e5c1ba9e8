/*
 * Compares the running version with the latest one, which is either given in the settings or
 * fetched as a JSON manifest. Each step hands on a `Result`, and the first failure ends the check
 * with a reason and a detail. The current version is parsed before anything is fetched, so a build
 * without a valid version makes no request. Time and size of the download are both limited.
 */
import { SemVer } from 'semver'
import { errorText } from '#core/values/errors/error-text.ts'
import { Result } from '#core/values/result.ts'

/** Where the latest version is learnt. */
export type VersionSource =
  | { readonly kind: 'disabled' }
  | { readonly kind: 'fixedLatestVersion'; readonly latestVersion: string }
  | { readonly kind: 'releaseManifest'; readonly address: string }

type UpdateCheck = {
  readonly source: VersionSource
  /** The version that runs. */
  readonly currentVersion: string
  /**
   * Replaces the global `fetch` when it is given.
   */
  readonly fetch?: typeof fetch
  readonly timeoutMs?: number
}

type UpdateCheckOutcome =
  | { readonly kind: 'unavailable'; readonly reason: 'disabled' }
  | ({ readonly kind: 'unavailable' } & UpdateCheckFailure)
  | { readonly kind: 'upToDate' | 'updateAvailable'; readonly currentVersion: string; readonly latestVersion: string }

type UpdateCheckFailure = {
  readonly reason: 'invalidCurrentVersion' | 'requestFailed' | 'invalidManifest'
  readonly detail: string
}

const DEFAULT_TIMEOUT_MS = 10_000
/**
 * Counts the bytes of the body as they are read; exactly 65536 are still accepted.
 */
export const MAX_MANIFEST_BYTES = 64 * 1024

/** Never rejects: a check that fails is a reason, not a fault of the program. */
export async function checkForAppUpdate(check: UpdateCheck): Promise<UpdateCheckOutcome> {
  const { source, currentVersion } = check
  if (source.kind === 'disabled') return { kind: 'unavailable', reason: 'disabled' }
  // A version such as `dev` ends here with `invalidCurrentVersion`.
  const current = parseVersion(currentVersion, 'invalidCurrentVersion')
  if (current.kind === 'failure') return { kind: 'unavailable', ...current.error }
  const latestVersion =
    source.kind === 'fixedLatestVersion'
      ? Result.success(source.latestVersion)
      : await fetchUpdateManifestVersion({ ...check, address: source.address })
  // A failed fetch passes through with its own reason. Only a version that was obtained is parsed,
  // and a bad one counts as a fault of the manifest, also when it came from the settings.
  const latest = Result.flatMap(latestVersion, (version) => parseVersion(version, 'invalidManifest'))
  if (latest.kind === 'failure') return { kind: 'unavailable', ...latest.error }
  // An equal or older latest version is `upToDate`. `raw` keeps the spelling of the source, so
  // 2027.01.05 is not shown as 2027.1.5.
  return {
    kind: latest.value.compare(current.value) > 0 ? 'updateAvailable' : 'upToDate',
    currentVersion,
    latestVersion: latest.value.raw,
  }
}

type ManifestRequest = Pick<UpdateCheck, 'fetch' | 'timeoutMs'> & { readonly address: string }

async function fetchUpdateManifestVersion({
  address,
  fetch = globalThis.fetch,
  timeoutMs = DEFAULT_TIMEOUT_MS,
}: ManifestRequest): Promise<Result<string, UpdateCheckFailure>> {
  let text: string | null
  // The body is read inside this block as well, because the timeout can also strike after the
  // headers have arrived.
  try {
    const response = await fetch(address, {
      headers: { accept: 'application/json' },
      redirect: 'error',
      signal: AbortSignal.timeout(timeoutMs),
    })
    if (!response.ok) {
      // The body of an error answer is not needed. Cancelling it keeps the connection from waiting
      // for a reader.
      await response.body?.cancel()
      return refuse('requestFailed', `${address} returned HTTP ${response.status}`)
    }
    text = await readBoundedText(response)
  } catch (error) {
    return refuse('requestFailed', `${address} could not be fetched: ${errorText(error)}`)
  }
  // Stands outside the block above, since too large a manifest is an invalid one and not a failed
  // request.
  if (text === null) return refuse('invalidManifest', `the manifest exceeds ${MAX_MANIFEST_BYTES} bytes`)
  return readManifestVersion(text)
}

/** null for a body over the limit, whose rest is not loaded. */
async function readBoundedText({ body }: Response): Promise<string | null> {
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of body ?? []) {
    size += chunk.length
    // Checked before the chunk is kept, so the stored chunks never exceed the limit. Leaving the
    // loop early also cancels the stream.
    if (size > MAX_MANIFEST_BYTES) return null
    chunks.push(chunk)
  }
  return Buffer.concat(chunks).toString('utf8')
}

function readManifestVersion(text: string): Result<string, UpdateCheckFailure> {
  let manifest: { version?: unknown } | null
  try {
    manifest = JSON.parse(text)
  } catch {
    return refuse('invalidManifest', 'the manifest is not JSON')
  }
  // The text `null` is valid JSON, hence the `?.`. A version that is a number, such as 2027, is
  // refused like a missing one.
  const version = manifest?.version
  return typeof version === 'string'
    ? Result.success(version)
    : refuse('invalidManifest', 'the manifest has no version')
}

/** Versions are dates such as 2026.11.20; a zero before a month or day is no fault. */
function parseVersion(text: string, reason: UpdateCheckFailure['reason']): Result<SemVer, UpdateCheckFailure> {
  try {
    // `loose` is what lets 2027.01.05 through, as strict parsing refuses zeros in front. The
    // constructor throws on text that is no version.
    return Result.success(new SemVer(text, { loose: true }))
  } catch (error) {
    return refuse(reason, errorText(error))
  }
}

/**
 * Fits any `Result` of this kind, as its success type is `never`.
 */
const refuse = (reason: UpdateCheckFailure['reason'], detail: string): Result<never, UpdateCheckFailure> =>
  Result.failure({ reason, detail })
