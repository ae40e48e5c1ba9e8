import { expect, test } from 'vitest'
import { type ProjectCondition, projectNotice } from './project-line.tsx'

const ALL: ProjectCondition = {
  failedRead: { file: 'project.json', isRepeated: false },
  isChangedOnDisk: true,
  hasVersionConflict: true,
  hiddenChanges: 3,
  strayFiles: { files: 'duel/notes.txt', count: 1 },
  loadProblems: 2,
  hasUnrecordedVersions: true,
}

test('the line says the most urgent of what applies', () => {
  const withoutFile = { ...ALL, failedRead: null }
  const withoutConflict = { ...withoutFile, hasVersionConflict: false }
  const withoutChanges = { ...withoutFile, isChangedOnDisk: false }
  const withoutHidden = { ...withoutChanges, hiddenChanges: 0 }
  const withoutStrays = { ...withoutHidden, strayFiles: null }
  const withoutProblems = { ...withoutStrays, loadProblems: 0 }
  const conditions = [ALL, withoutFile, withoutConflict, withoutChanges, withoutHidden, withoutStrays, withoutProblems]
  expect(conditions.map((condition) => projectNotice(condition)?.kind)).toEqual([
    'unreadable',
    'versionConflict',
    'changedOnDisk',
    'hiddenChanges',
    'strayFiles',
    'loadProblems',
    'unrecordedVersions',
  ])
  expect(projectNotice({ ...withoutProblems, hasUnrecordedVersions: false })).toBeNull()
})
