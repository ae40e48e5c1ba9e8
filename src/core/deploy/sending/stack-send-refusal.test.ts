import { expect, test } from 'vitest'
import { MAX_TEMPLATE_LENGTH } from '#core/contract/backend.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { Result } from '#core/values/result.ts'
import { refuseOversizedTemplate } from './stack-send-refusal.ts'

const details = { requestId: 'r-1' }
const tooLarge = Result.failure(DisplayError.adapter('IPC_PAYLOAD_TOO_LARGE', 'too large', { details }))
const otherFailure = Result.failure(DisplayError.adapter('IPC_INTERNAL_ERROR', 'broken'))
const longTemplate = { yaml: 'あ'.repeat(MAX_TEMPLATE_LENGTH + 1) }

test('a template that the host did not accept is refused with its length and the limit', () => {
  expect(refuseOversizedTemplate(tooLarge, longTemplate)).toEqual(
    Result.failure({
      kind: 'adapterError',
      code: 'DEPLOY_TEMPLATE_TOO_LARGE',
      message: 'The deploy template is 16777217 characters, more than the 16777216 characters one request can send',
      params: { length: 16_777_217, limit: 16_777_216 },
      labelParams: { repair: { kind: 'message', messageKey: 'validation:adapters.kvx.templateTooLargeRepair' } },
      details,
    }),
  )
})

test.each([
  ['a success', Result.success('sent'), longTemplate],
  ['another failure', otherFailure, longTemplate],
  // Three bytes each, but one character.
  ['a template within the limit', tooLarge, { yaml: 'あ'.repeat(MAX_TEMPLATE_LENGTH) }],
])('%s stays as it is', (_, result, request) => {
  expect(refuseOversizedTemplate(result, request)).toBe(result)
})
