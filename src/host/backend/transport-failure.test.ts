/*
 * Checks how an error answer is turned into problems fit to be shown, and how a failure gets its
 * kind. The parsing tests pass bodies whose message is itself JSON text, as bodyOf builds them.
 * The rest covers the range of the retry time and the precedence of a time-out.
 */
import { expect, test } from 'vitest'
import { ErrorAnswer, parseFailureDetails, retryAfterSecondsOf, transportFailure } from './transport-failure.ts'

const problem = { component: 'stack', message: 'The token tok-1 is invalid' }
const bodyOf = (problems: unknown) => ({ message: JSON.stringify(problems) })

test('the problems of an error answer keep their order, lose what is no problem, and hide the secrets', () => {
  // Only a faulty code is dropped on its own: the entry with code 5 stays without it, while the
  // number 7 and the entry without a message vanish whole.
  const body = bodyOf([7, { ...problem, code: 'tok-1' }, { ...problem, code: 5 }, { component: 'no message' }])
  const shown = { component: 'stack', message: 'The token (hidden) is invalid' }
  expect(parseFailureDetails(body, ['tok-1'])).toEqual([{ ...shown, code: '(hidden)' }, shown])
})

test('nobody reads on for ever, and no secret is cut in half', () => {
  // Hiding has to come before shortening. The text is cut after 1000 characters, 998 letters and
  // "(h"; cut first, it would end in "se", which no longer matches the secret.
  const [found] = parseFailureDetails(bodyOf([{ ...problem, message: `${'a'.repeat(998)}secret${'b'.repeat(9e5)}` }]), [
    'secret',
  ])
  expect(found?.message).toBe(`${'a'.repeat(998)}(h…`)
})

test('entries that are no problem count against the number that is looked at', () => {
  expect(parseFailureDetails(bodyOf([...Array(20).fill(0), problem]), [])).toEqual([])
  expect(parseFailureDetails(bodyOf([...Array(19).fill(0), problem]), [])).toEqual([problem])
})

test.each([
  ['no record', 'text'],
  ['no message', {}],
  ['a message that is not JSON', { message: 'Forbidden' }],
  ['a message that is no list', { message: '{}' }],
])('an error answer with %s names no problem', (_, body) => {
  expect(parseFailureDetails(body, [])).toEqual([])
})

// The date and -1 fail the digits-only pattern, whereas 0 and 99999999999 pass it and fall outside
// the range of 1 to 3600.
test.each([
  ['30', 30],
  ['Wed, 21 Oct 2026 07:28:00 GMT', undefined],
  ['-1', undefined],
  ['0', undefined],
  ['99999999999', undefined],
  [undefined, undefined],
])('a retry time of %s reads as %s seconds', (header, seconds) => {
  expect(retryAfterSecondsOf(header)).toBe(seconds)
})

test('a time-out is reported as one, whatever else went wrong', () => {
  const answer = new ErrorAnswer({ statusCode: 500, retryAfter: undefined, body: undefined })
  expect(transportFailure(answer, true, [])).toEqual({ origin: 'kvx-http', kind: 'timeout', details: [] })
})
