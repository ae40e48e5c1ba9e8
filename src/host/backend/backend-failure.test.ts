/*
 * Pins down how failures of the transport, plain errors and arbitrary values turn into backend
 * codes, and what of them reaches the window. General requests and sign-ins have separate tables,
 * because a sign-in also reads the words of a refusal. The last tests pass classified failures on
 * to `flattenBackendResult`.
 */
import { expect, test } from 'vitest'
import { classifyBackendFailure, classifySignInFailure, type ServiceKind } from './backend-failure.ts'
import { flattenBackendResult } from './backend-reply.ts'
import type { TransportFailure } from './transport-failure.ts'

/**
 * Without messages the details are empty, and that matters: a 404 of the deploy service counts as
 * NOT_FOUND when details came with it and as UNKNOWN when none did.
 */
function response(statusCode: number, ...messages: string[]): TransportFailure {
  const details = messages.map((message) => ({ component: 'service', message }))
  return { origin: 'kvx-http', kind: 'response', statusCode, details }
}

const timeout: TransportFailure = { origin: 'kvx-http', kind: 'timeout', details: [] }
const network: TransportFailure = { origin: 'kvx-http', kind: 'network', details: [] }

// The third column changes the outcome for equal failures: a 401 means an expired sign-in for the
// account and an expired project token for the deploy service. Undefined becomes the text
// "undefined", matches no phrase and ends as UNKNOWN.
test.each<[string, unknown, ServiceKind, string]>([
  ['a time-out', timeout, 'deploy', 'TIMEOUT'],
  ['no connection', network, 'deploy', 'NETWORK'],
  ['400', response(400), 'deploy', 'REQUEST_REJECTED'],
  ['401 of the account', response(401), 'account', 'AUTH_EXPIRED'],
  ['401 of the deploy service', response(401), 'deploy', 'PROJECT_TOKEN_EXPIRED'],
  ['403', response(403), 'project', 'PERMISSION_DENIED'],
  ['404 of the account', response(404), 'account', 'NOT_FOUND'],
  ['404 for a missing stack', response(404, 'The stack was not found'), 'deploy', 'NOT_FOUND'],
  ['404 from something that is not the service', response(404), 'deploy', 'UNKNOWN'],
  ['408', response(408), 'deploy', 'TIMEOUT'],
  ['409', response(409), 'deploy', 'CONFLICT'],
  ['429', response(429), 'deploy', 'RATE_LIMITED'],
  ['503', response(503), 'deploy', 'SERVICE_UNAVAILABLE'],
  ['504', response(504), 'deploy', 'TIMEOUT'],
  ['a redirect', response(302), 'deploy', 'UNKNOWN'],
  ['text about an existing resource', new Error('It already exists'), 'deploy', 'CONFLICT'],
  ['text about a missing resource of the account', new Error('Not found'), 'account', 'NOT_FOUND'],
  ['text about a missing resource elsewhere', new Error('Not found'), 'deploy', 'UNKNOWN'],
  ['nothing at all', undefined, 'account', 'UNKNOWN'],
])('%s', (_, failure, kind, code) => {
  const classified = classifyBackendFailure(failure, kind)
  expect(classified.code).toBe(code)
  // A classified failure must come back as the same object, even under another service kind.
  // Otherwise a second pass could change its code or lose its details.
  expect(classifyBackendFailure(classified, 'account')).toBe(classified)
  expect(classifySignInFailure(classified)).toBe(classified)
})

// The rows fix the order of the checks. Status 429 or 500 wins over words such as "otp"; "MFA"
// wins over status 401. In "notPermitted" the letters "otp" vanish once the word is split. For
// status 400 "invalid" is not enough, so "invalid email" is refused credentials and "invalid
// request" is not.
test.each<[string, unknown, string]>([
  ['limited, with words on the code', response(429, 'otp requests'), 'RATE_LIMITED'],
  ['unavailable, with words on the password', response(500, 'password store'), 'SERVICE_UNAVAILABLE'],
  ['timed out', timeout, 'TIMEOUT'],
  ['without connection', network, 'NETWORK'],
  ['that lacks the one-time code', response(401, 'MFA needed, credentials accepted'), 'OTP_REQUIRED'],
  ['that is not permitted', response(403, 'account.notPermitted'), 'AUTH_FAILED'],
  ['with a wrong password', response(401), 'AUTH_FAILED'],
  ['with a malformed email', response(400, 'invalid email'), 'AUTH_FAILED'],
  ['that is invalid otherwise', response(400, 'invalid request'), 'REQUEST_REJECTED'],
  ['refused in words alone', new Error('Incorrect sign-in'), 'AUTH_FAILED'],
])('a sign-in %s', (_, failure, code) => {
  expect(classifySignInFailure(failure).code).toBe(code)
})

test('the window gets the code and the reasons of a backend failure, but not its English message', () => {
  // Naming `kind` and `statusCode` again changes no value; it narrows the spread union to the
  // variant that carries `retryAfterSeconds`.
  const limited: TransportFailure = {
    ...response(429, 'Too many'),
    kind: 'response',
    statusCode: 429,
    retryAfterSeconds: 30,
  }
  const error = classifyBackendFailure(limited, 'deploy')
  expect(flattenBackendResult({ success: false, error })).toEqual({
    success: false,
    error: {
      code: 'RATE_LIMITED',
      message: '',
      reasons: [{ component: 'service', message: 'Too many' }],
      retryAfterSeconds: 30,
    },
  })
  // A transport failure brings its details even when they are empty, hence the empty `reasons`.
  expect(flattenBackendResult({ success: false, error: classifyBackendFailure(network, 'deploy') })).toEqual({
    success: false,
    error: { code: 'NETWORK', message: '', reasons: [] },
  })
  // A bare string is no transport failure, so there are no details and no `reasons` either.
  expect(flattenBackendResult({ success: false, error: classifyBackendFailure('?', 'deploy') })).toEqual({
    success: false,
    error: { code: 'UNKNOWN', message: '' },
  })
})

test('the window gets the message of any other failure', () => {
  // Lacks the kind `backendFailure`, so its own message is kept. The additional member must not
  // get through.
  const error = { code: 'SESSION_GONE', message: 'The session is gone', secret: 'token' }
  expect(flattenBackendResult({ success: false, error })).toEqual({
    success: false,
    error: { code: 'SESSION_GONE', message: 'The session is gone' },
  })
})
