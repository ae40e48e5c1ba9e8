/*
 * Checks the collected secrets by what they do to a text: each case gathers them from a request
 * and lets `redactText` replace them. Both halves are needed, since a form that is not collected
 * stays readable in the result.
 */
import { expect, test } from 'vitest'
import { redactText } from '#core/catalog/values/without-secrets.ts'
import { collectRedactions } from './redaction.ts'

// Columns are the title, the headers, the fields, the text and what is left of it. With "secret"
// replaced before "secret-2", the text would end as "(hidden)-2", so the longer one has to come
// first.
test.each([
  ['the token of the authorisation header', { Authorization: 'Bearer tok-123' }, {}, 'sent tok-123', 'sent (hidden)'],
  ['a password in its plain form', {}, { password: 'a"b/c d' }, 'a"b/c d', '(hidden)'],
  ['a password in its URL form', {}, { password: 'a"b/c d' }, 'p=a%22b%2Fc%20d', 'p=(hidden)'],
  ['a password in its JSON form', {}, { password: 'a"b/c d' }, '{"p":"a\\"b/c d"}', '{"p":"(hidden)"}'],
  ['a password in a URL of small letters', {}, { password: 'ab/Cd=' }, 'p=ab%2fCd%3d', 'p=(hidden)'],
  ['a password in JSON with slashes for pages', {}, { password: 'ab/Cd=' }, '{"p":"ab\\/Cd="}', '{"p":"(hidden)"}'],
  ['a password in JSON with signs for pages', {}, { password: 'ab/Cd=' }, '{"p":"ab/Cd\\u003d"}', '{"p":"(hidden)"}'],
  ['a value with replacement patterns', {}, { password: 'a$&b$1' }, 'a$&b$1 a$&b$1', '(hidden) (hidden)'],
  ['the longer of two values whole', {}, { password: 'secret', accountToken: 'secret-2' }, 'secret-2', '(hidden)'],
  ['no value too short to be told from words', {}, { otp: '123' }, '123', '123'],
  ['no "null" of an absent token', {}, { accountToken: 'null' }, 'null', 'null'],
  ['no field that holds no secret', {}, { email: 'me@example.com' }, 'me@example.com', 'me@example.com'],
])('hides %s', (_, headers, fields, text, shown) => {
  // The fields stand in the query here and in the body below, since operations send them in
  // either.
  expect(redactText(text, collectRedactions(headers, fields))).toBe(shown)
  expect(redactText(text, collectRedactions(headers, {}, fields))).toBe(shown)
})

test('hides the credentials of a template that is quoted', () => {
  // No field of the request is itself secret here; the value is found only by reading the
  // template.
  const template = 'Resources:\n  Login:\n    Properties:\n      ClientSecret: "hunter2"\n'
  expect(redactText('hunter2 is refused', collectRedactions({}, {}, { template }))).toBe('(hidden) is refused')
})
