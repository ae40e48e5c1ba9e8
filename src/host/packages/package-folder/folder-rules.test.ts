import { expect, test } from 'vitest'
import { FileTooLargeError } from '#host/files/bounded-file.ts'
import { notRead } from './folder-rules.ts'

test.each([
  ['EACCES', 'accessDenied', '/duel/packages/game/types'],
  ['EPERM', 'accessDenied', '/duel/packages/game/types'],
  ['EIO', 'notRead', '/duel'],
])('a path that cannot be read with %s is told as "%s"', (code, key, path) => {
  const error = Object.assign(new Error(`${code}: no`), { code, path: '/duel/packages/game/types' })
  expect(notRead('/duel', error)).toMatchObject({
    kind: 'io_error',
    paths: [path],
    localization: { messageKey: `validation:adapters.project.load.${key}` },
  })
})

test('a file that is too large is told with what may be read', () => {
  const error = new FileTooLargeError('too large', 1024)
  expect(notRead('/duel/a.njk', error)).toMatchObject({
    localization: {
      messageKey: 'validation:adapters.project.load.fileTooLarge',
      params: { path: '/duel/a.njk', limit: '1024' },
    },
  })
})
