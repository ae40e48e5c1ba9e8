import { expect, test } from 'vitest'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { shouldReport } from './should-report.ts'

test('the same failure is shown again only after a while, whatever number the host gave it', () => {
  const reported = new Map<string, number>()
  const failure = (requestId: string, code = 'IPC_INTERNAL_ERROR') =>
    DisplayError.fromUnknown({ code, message: 'failed', requestId })
  const shown = [
    shouldReport(reported, failure('a'), 0),
    shouldReport(reported, failure('b'), 5_000),
    shouldReport(reported, failure('c', 'IPC_PERMISSION_DENIED'), 5_000),
    shouldReport(reported, failure('d'), 60_000),
  ]
  expect(shown).toEqual([true, false, true, true])
})
