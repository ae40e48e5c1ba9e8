import type { BufferedAnswer } from './pinned-request.ts'
import { reasonOfThrown, type Transport } from './upstream-request.ts'

/** Room for a few archives: each is read for its manifests first and unpacked soon after. */
const MAX_KEPT_BYTES = 128 * 1024 * 1024

/**
 * For all requests of one load or installation. An address that has answered is not asked again, because GitHub
 * answers anonymous callers only some dozens of times an hour; a host that gave no answer is not waited for again.
 */
export function createRunTransport(transport: Transport): Transport {
  const answers = new Map<string, BufferedAnswer>()
  const silentHosts = new Map<string, unknown>()
  let keptBytes = 0

  function keep(url: string, answer: BufferedAnswer): void {
    if (answers.has(url)) return
    answers.set(url, answer)
    keptBytes += answer.body.length
    for (const [oldest, { body }] of answers) {
      if (keptBytes <= MAX_KEPT_BYTES) return
      answers.delete(oldest)
      keptBytes -= body.length
    }
  }

  return async (request) => {
    const { rawUrl, signal } = request
    const known = answers.get(rawUrl)
    if (known !== undefined) return known
    const { host } = new URL(rawUrl)
    if (silentHosts.has(host)) throw silentHosts.get(host)
    try {
      const answer = await transport(request)
      if (answer.response.ok) keep(rawUrl, answer)
      return answer
    } catch (thrown) {
      const { kind } = reasonOfThrown(thrown, signal)
      if (kind === 'unreachable' || kind === 'timedOut') silentHosts.set(host, thrown)
      throw thrown
    }
  }
}
