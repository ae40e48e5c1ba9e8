/*
 * Assesses requests of two actions from the fixture catalog and compares the issues as text made
 * of kind and path. `message` gives a complete request in which a row adds or replaces a field, so
 * that an issue can be traced to that change. Further tests look at what else comes back: embedded
 * requests as objects, the places of unfit values, the limit on nesting and the effect of places
 * that are filled while the game runs.
 */
import { expect, test } from 'vitest'
import { MAX_NESTING_DEPTH } from '#core/values/json/nested-traversal.ts'
import type { StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { ValuePath } from '#core/values/paths/property-path.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { ActionRequestAssessment } from './action-request-assessment.ts'

const SEND = 'KvxInbox:SendMessageByUserId'
const DEPOSIT = 'KvxMoney2:DepositByUserId'

/**
 * `more` is spread last so that it can replace a default: `metadata: null` empties a required
 * field.
 */
const message = (more: StaticObject = {}) => ({ namespaceName: 'mail', userId: '{userId}', metadata: 'hello', ...more })
const send = (request: StaticValue) => ({ action: SEND, request })

const assess = (body: StaticValue, { name = SEND, runtimePaths = [] as readonly ValuePath[] } = {}) =>
  ActionRequestAssessment.assess({
    actionName: UnverifiedKvxActionName(name),
    body,
    catalog: realCatalog,
    runtimePaths,
  })

/**
 * An issue about the whole request has an empty path, and `trim` removes the space that would
 * follow its kind.
 */
const issuesOf = (...input: Parameters<typeof assess>) =>
  assess(...input).issues.map(({ kind, path }) => `${kind} ${path.join('.')}`.trim())

// The hundred nested lists are well-formed JSON and are refused for their depth. An action of the
// wrong category is still opened, so its broken request gives a second issue. In the last row the
// outer request is text, which makes an embedded request in object form invalid, while the same
// object passes inside a request that is an object.
test.each<[string, StaticValue, readonly string[]]>([
  ['a complete request', message({ expiresAt: 1_790_000_000_000 }), []],
  ['a request as text', JSON.stringify(message()), []],
  ['text that is no JSON', '{', ['malformedJson']],
  ['text that nests too deep', `${'['.repeat(100)}${']'.repeat(100)}`, ['malformedJson']],
  ['a list', [], ['unsupportedBody']],
  ['an empty required field', message({ metadata: null }), ['requiredFieldMissing metadata']],
  ['a number for a text', message({ metadata: 5 }), ['valueInvalid metadata']],
  ['a time without zone', message({ expiresAt: '2026-11-20T00:00:00' }), ['valueInvalid expiresAt']],
  ['a text for an object', message({ expiresTimeSpan: 'day' }), ['containerInvalid expiresTimeSpan']],
  ['a text inside an object', message({ expiresTimeSpan: { days: 'x' } }), ['valueInvalid expiresTimeSpan.days']],
  ['one action for a list', message({ readAcquireActions: send(message()) }), ['containerInvalid readAcquireActions']],
  ['an empty element', message({ readAcquireActions: [null] }), ['valueInvalid readAcquireActions.0']],
  [
    'an action that needs more',
    message({ readAcquireActions: [send({ namespaceName: 'mail', userId: 'me' })] }),
    ['requiredFieldMissing readAcquireActions.0.request.metadata'],
  ],
  [
    'an action of another category',
    message({ readAcquireActions: [{ action: 'KvxDistributor:AndExpressionByUserId', request: '{' }] }),
    ['actionCategoryMismatch readAcquireActions.0', 'malformedJson readAcquireActions.0.request'],
  ],
  [
    'an action that nobody knows',
    message({ readAcquireActions: [{ action: 'KvxInbox:Burn', request: {} }] }),
    ['unknownAction readAcquireActions.0'],
  ],
  [
    'an object where all requests are texts',
    JSON.stringify(message({ readAcquireActions: [send(message())] })),
    ['valueInvalid readAcquireActions.0.request'],
  ],
])('%s', (_, body, expected) => {
  expect(issuesOf(body)).toEqual(expected)
})

test('the requests of embedded actions are given as objects, whatever stood there', () => {
  // Three requests stand inside each other, each as text within the text of the one around it, so
  // the quotes of the innermost are escaped more than once.
  const inner = message({ readAcquireActions: [send(JSON.stringify(message({ metadata: 'deepest' })))] })
  const assessment = assess(JSON.stringify(message({ readAcquireActions: [send(JSON.stringify(inner))] })))
  expect(assessment.issues).toEqual([])
  // An object is expected at each level, down to the one with `deepest`, which would be lost if an
  // inner request were put back too late.
  expect(ActionRequestAssessment.projectKnown(assessment)).toEqual(
    message({
      readAcquireActions: [send(message({ readAcquireActions: [send(message({ metadata: 'deepest' }))] }))],
    }),
  )
})

test('actions inside actions are followed to a limit', () => {
  // Each round wraps the request once, so `nested(2)` has two embedded requests below the
  // outermost one.
  const nested = (levels: number) => {
    let request: StaticObject = message()
    for (let level = 0; level < levels; level += 1) request = message({ readAcquireActions: [send(request)] })
    return request
  }
  // The requests stand as objects here, since each level of text doubles the escapes.
  expect(issuesOf(nested(MAX_NESTING_DEPTH))).toEqual([])
  // One level too many gives a single issue: the request past the limit is refused unopened, and
  // those around it stay without issues.
  const [issue, ...others] = assess(nested(MAX_NESTING_DEPTH + 1)).issues
  expect(issue).toMatchObject({ kind: 'malformedJson' })
  expect(others).toEqual([])
})

test.each<[string, ValuePath, string, readonly string[]]>([
  ['the whole body', [], 'unknown', []],
  ['a field of the wrong type', ['metadata'], 'known', ['valueInvalid readAcquireActions.0']],
  ['an action', ['readAcquireActions', 0], 'known', ['valueInvalid metadata']],
])('what is filled while the game runs is not judged: %s', (_, runtimePath, kind, expected) => {
  // Both `metadata` and the element `later` are wrong, so each row shows which of the two issues
  // its runtime path silences. When the whole body is filled later, neither is reported and the
  // kind is `unknown`.
  const body = message({ metadata: 5, readAcquireActions: ['later'] })
  expect(assess(body, { runtimePaths: [runtimePath] }).kind).toBe(kind)
  expect(issuesOf(body, { runtimePaths: [runtimePath] })).toEqual(expected)
})

test('places that hold no fitting value are told apart from those that can be read', () => {
  // The number in `namespaceName` is a value that does not fit. The null in `metadata` counts as
  // missing, which is an issue but not an invalid place.
  const { invalidPaths } = assess(message({ namespaceName: 1, metadata: null }))
  expect(invalidPaths).toEqual([['namespaceName']])
})

test('required fields are asked for as each element of a list decides, but not where the game fills them', () => {
  // The first element has a price, so `currency` is asked for; the second is empty, so `price` is
  // missing and `currency` is not asked for. One answer for the whole list could not give both.
  const deposits: StaticObject = {
    namespaceName: 'money',
    userId: 'me',
    slot: 0,
    depositTransactions: [{ price: 1 }, {}],
  }
  // The second element comes before the first, and `toEqual` makes this order part of the test.
  expect(issuesOf(deposits, { name: DEPOSIT })).toEqual([
    'requiredFieldMissing depositTransactions.1.price',
    'requiredFieldMissing depositTransactions.1.count',
    'requiredFieldMissing depositTransactions.0.currency',
    'requiredFieldMissing depositTransactions.0.count',
  ])
  // With the second element filled by the game both of its issues go, while those of the first
  // stay.
  expect(issuesOf(deposits, { name: DEPOSIT, runtimePaths: [['depositTransactions', 1]] })).toEqual([
    'requiredFieldMissing depositTransactions.0.currency',
    'requiredFieldMissing depositTransactions.0.count',
  ])
})
