/*
 * Checks how caught values become display errors. An object with a text code and message goes
 * through ipcRejectionError, where a known obstacle decides first, then a directory refusal, then
 * the code itself; other values end as UNEXPECTED_ERROR with the text from errorText. One test
 * goes the other way, from a display error back to the application error inside it.
 */
import { expect, test } from 'vitest'
import { ApplicationError } from './application-error.ts'
import { DisplayError, ipcRejectionError } from './display-error.ts'

const rejection = { code: 'IPC_PERMISSION_DENIED', message: 'The IPC request is not authorized', requestId: 'r1' }

test.each([
  ['keeps its own code', rejection, undefined, 'IPC_PERMISSION_DENIED'],
  [
    'without a directory keeps its code',
    { ...rejection, directoryRefusal: 'moved' },
    undefined,
    'IPC_PERMISSION_DENIED',
  ],
  ['names the picked directory', { ...rejection, directoryRefusal: 'moved' }, 'project', 'PROJECT_DIRECTORY_MOVED'],
  ['with an unknown code is unexpected', { ...rejection, code: 'E_OTHER' }, undefined, 'UNEXPECTED_ERROR'],
] as const)('a rejection %s', (_, caught, directory, code) => {
  // toEqual fails on an extra field that has a value, so directoryRefusal must not leak into the
  // adapter error.
  expect(ipcRejectionError(caught, directory)).toEqual({
    kind: 'adapterError',
    code,
    message: rejection.message,
    details: { requestId: 'r1' },
  })
})

// The second unreadableFile has no path, so hostObstacleOf gives undefined and the rejection keeps
// its own code.
test.each([
  [{ kind: 'noDialogProgram' }, 'NO_DIALOG_PROGRAM'],
  [{ kind: 'unreadableFile', path: '/data/a.json' }, 'UNREADABLE_FILE'],
  [{ kind: 'unreadableFile' }, 'IPC_INTERNAL_ERROR'],
])('what the user can mend has a code of its own: %o', (obstacle, code) => {
  const caught = { code: 'IPC_INTERNAL_ERROR', message: 'x', obstacle }
  expect(DisplayError.fromUnknown(caught)).toMatchObject({ code })
})

test('a rejection thrown anywhere keeps its code', () => {
  expect(DisplayError.fromUnknown(rejection)).toEqual(ipcRejectionError(rejection))
})

test('a rejection without a request id gives no details', () => {
  expect(ipcRejectionError({ code: 'IPC_INTERNAL_ERROR', message: 'x' })).not.toHaveProperty('details')
})

test('the application error is found under diagnostics and behind an adapter error', () => {
  const cause = ApplicationError.notFound('Package', 'game')
  const error = DisplayError.adapter('PACKAGE_NOT_FOUND', 'Package not found: game', { cause })
  const diagnosed = DisplayError.withDiagnostics(error, [{ code: 'x', severity: 'warning', message: 'y' }])
  expect(DisplayError.unwrap(diagnosed)).toBe(error)
  expect(DisplayError.applicationError(diagnosed)).toBe(cause)
  // An empty list adds no wrapper: the same object comes back, which toBe checks by identity.
  expect(DisplayError.withDiagnostics(error, [])).toBe(error)
})

// An empty message is falsy, so errorText falls back to the error's name.
test.each([
  ['an error', new Error('Boom'), 'Boom'],
  ['an error without a message', new TypeError(), 'TypeError'],
  ['a text', 'Boom', 'Boom'],
  ['nothing', undefined, 'undefined'],
])('%s thrown anywhere becomes an unexpected error', (_, thrown, message) => {
  expect(DisplayError.fromUnknown(thrown)).toMatchObject({ code: 'UNEXPECTED_ERROR', message })
})
