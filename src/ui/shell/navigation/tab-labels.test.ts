/*
 * Checks `tabLabels` on whole lists of paths, since each label depends on its neighbours.
 */
import { expect, test } from 'vitest'
import { tabLabels } from './tab-labels.ts'

test.each([
  ['the folder alone', ['/games/duel', '/games/ranking/'], ['duel', 'ranking']],
  [
    'its parent with an equal name',
    ['/duel/data', '/ranking/data', '/games/quest'],
    ['duel/data', 'ranking/data', 'quest'],
  ],
  ['as many parents as it takes', ['/a/live/data', '/b/live/data'], ['a/live/data', 'b/live/data']],
  ['a folder right below the root', ['/data', '/games/data'], ['data', 'games/data']],
  ['Windows paths', ['C:\\duel\\data', 'D:\\ranking\\data'], ['duel/data', 'ranking/data']],
])('a tab shows %s', (_, paths, labels) => {
  // Compares the order too. The trailing slash of `/games/ranking/` leaves no empty name, because
  // empty parts are dropped.
  expect(tabLabels(paths)).toEqual(labels)
})
