import { expect, test } from 'vitest'
import type { FlatBackendReply } from '#core/contract/backend.ts'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { Result } from '#core/values/result.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { fromKvxIpcPromise, kvxFailureReasonLines } from './backend-result.ts'

const t = await strictTranslator('en')
const { errorParts } = errorWordingIn({ translations: t })

type FailedReply = Extract<FlatBackendReply<never>, { readonly success: false }>['error']

const outcome = (reply: FlatBackendReply<number>) => fromKvxIpcPromise(Promise.resolve(reply))

async function failureOf(error: FailedReply) {
  const result = await outcome({ success: false, error })
  if (result.kind === 'success') throw new Error('A failed reply gave data')
  return result.error
}

test('a failed request says how long to wait, and what the backend objects to', async () => {
  expect(await outcome({ success: true, data: 7 })).toEqual(Result.success(7))

  const limited = await failureOf({ code: 'RATE_LIMITED', message: '', retryAfterSeconds: 30 })
  expect(errorParts(limited)).toEqual({
    headline: 'KVX received too many requests. Try again in 30 seconds.',
    details: [],
  })
  // This code has no text with a time.
  const slow = await failureOf({ code: 'TIMEOUT', message: '', retryAfterSeconds: 30 })
  expect(errorParts(slow).headline).toBe('KVX did not answer in time. Try again in a moment.')

  const reasons = [{ component: 'stack', message: 'quests is being updated' }]
  const rejected = await failureOf({ code: 'REQUEST_REJECTED', message: '', reasons })
  expect(kvxFailureReasonLines(t, rejected)).toEqual(['stack: quests is being updated'])
  expect(errorParts(rejected).details).toEqual(['stack: quests is being updated'])
})

test('a rejected request is a failure, and a fault of the program stays one', async () => {
  const rejection = { code: 'IPC_PAYLOAD_TOO_LARGE', message: '', requestId: 'r1' }
  const result = await fromKvxIpcPromise(Promise.reject(rejection))
  expect(result).toMatchObject({ kind: 'failure', error: { code: 'IPC_PAYLOAD_TOO_LARGE' } })

  const fault = new TypeError('x is undefined')
  await expect(fromKvxIpcPromise(Promise.reject(fault))).rejects.toBe(fault)
})
