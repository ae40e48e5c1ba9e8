import { expect, test } from 'vitest'
import { notRead } from './folder-rules.ts'

test.each([
  ['EACCES', 'accessDenied', '/duel/packages/game/types'],
  ['EPERM', 'accessDenied', '/duel/packages/game/types'],
  ['EIO', 'notRead', '/duel'],
])('a path that cannot be read with %s is told as "%s"', (code, key, path) => {
  const error = Object.assign(new Error(`${code}: no`), { code, path: '/duel/packages/game/types' })
  expect(notRead('/duel', 'Failed to read /duel', error)).toMatchObject({
    kind: 'io_error',
    paths: [path],
    message: `Failed to read /duel: ${code}: no`,
    localization: { messageKey: `validation:adapters.project.load.${key}` },
  })
})
