/*
 * Follows directory capabilities through their life on real folders: issued, resolved or reserved,
 * then revoked, committed or refused because the folder changed. The issued ones live in one map
 * of the module that outlasts each test, so the tests keep apart by using a new owner object each
 * time.
 */
import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { checkCapabilityDirectory, filesystemCapabilities } from './directory-capabilities.ts'

/**
 * The methods work when taken off their object because they reach the shared map directly and do
 * not use `this`.
 */
const { issueDirectory, reserveDirectory, resolveDirectory, revoke, revokeOwner } = filesystemCapabilities
const kind = 'parent'

let root = ''
let picked = ''
let owner = {}

beforeEach(() => {
  // The temporary folder may itself lie behind a link, as on macOS. Issued paths are canonical, so
  // `picked` must be canonical too for the comparisons to hold.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'varn-capabilities-')))
  picked = join(root, 'games')
  mkdirSync(picked)
  owner = {}
})
afterEach(() => rmSync(root, { recursive: true }))

test('a picked directory is reached by its owner for its purpose, until it is revoked', () => {
  const { capabilityId, ...shown } = issueDirectory(owner, kind, picked)
  expect(shown).toEqual({ path: picked, name: 'games' })
  expect(resolveDirectory({ owner, capabilityId, kind })).toBe(picked)

  const notIssued = /^No directory capability/
  // Another `{}` looks the same but is a different object, and owners are compared by identity. A
  // wrong owner, a wrong purpose and a revoked identifier all give the same message.
  expect(() => resolveDirectory({ owner: {}, capabilityId, kind })).toThrow(notIssued)
  expect(() => resolveDirectory({ owner, capabilityId, kind: 'project' })).toThrow(notIssued)
  revoke(capabilityId)
  expect(() => resolveDirectory({ owner, capabilityId, kind })).toThrow(notIssued)
})

test('an owner that goes takes its own directories along', () => {
  const other = {}
  const own = { owner, kind, capabilityId: issueDirectory(owner, kind, picked).capabilityId } as const
  const others = { owner: other, kind, capabilityId: issueDirectory(other, kind, picked).capabilityId } as const
  const reservation = reserveDirectory(own)
  revokeOwner(owner)
  expect(() => resolveDirectory(own)).toThrow()
  // `revalidate` looks the capability up again, so a reservation ends with its owner even though
  // the folder is unchanged.
  expect(() => reservation.revalidate()).toThrow()
  expect(resolveDirectory(others)).toBe(picked)
})

test('a reserved directory is free again once released, and used up once committed', () => {
  const request = { owner, kind, capabilityId: issueDirectory(owner, kind, picked).capabilityId } as const
  const first = reserveDirectory(request)
  expect(() => reserveDirectory(request)).toThrow('The directory capability is in use')
  first.release()

  const second = reserveDirectory(request)
  expect(second.path).toBe(picked)
  second.commit()
  // After the commit the entry is out of the map; releasing only resets a flag on it and does not
  // bring the capability back.
  second.release()
  expect(() => reserveDirectory(request)).toThrow(/^No directory capability/)
})

test.each<[string, () => void, string]>([
  ['another directory in its place', () => mkdirSync(picked), 'moved'],
  ['a link to it in its place', () => symlinkSync(join(root, 'elsewhere'), picked), 'moved'],
  ['nothing in its place', () => {}, 'missing'],
])('%s refuses a directory that was reserved', (_, replace, pathChange) => {
  const request = { owner, kind, capabilityId: issueDirectory(owner, kind, picked).capabilityId } as const
  const { revalidate } = reserveDirectory(request)
  // Passes while the folder is untouched, so the later refusal comes from the replacement.
  revalidate()
  // Moved and not deleted: the old folder keeps its inode, so a new one at this path cannot be
  // given the same number. It also gives the link a target, and that link is refused although it
  // leads to the very folder that was picked.
  renameSync(picked, join(root, 'elsewhere'))
  replace()
  const refusal = expect.objectContaining({ code: 'CAPABILITY_PATH_CHANGED', pathChange })
  expect(revalidate).toThrow(refusal)
  expect(() => resolveDirectory(request)).toThrow(refusal)
})

test('a file is no directory', () => {
  writeFileSync(join(root, 'notes.txt'), '')
  expect(() => checkCapabilityDirectory(join(root, 'notes.txt'))).toThrow(
    expect.objectContaining({ pathChange: 'moved' }),
  )
})
