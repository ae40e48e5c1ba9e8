import { expect, test } from 'vitest'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import { dependencyRows, usablePackages } from './dependency-rows.ts'

const game = PackageId.trusted('game')

test('a package can use those that it does not use yet, and that do not use it', () => {
  const project = buildProject({ base: {}, other: {}, game: { on: ['base'] }, event: { on: ['game'] } })
  expect(usablePackages(project, requirePackage(project, game).pkg).map(({ id }) => id)).toEqual(['other'])
})

const npm = (packageName: string) => ({ kind: 'npm', packageName })
const pinOf = (packageName: string): ProjectLockEntry => ({
  sourceKind: 'npm',
  packageId: PackageId.trusted('shop'),
  version: '4.0.0',
  integrity: '',
  packageName,
  tarballUrl: '',
})
const installed = { from: 'npm', version: '2.0.0' } as const

test.each<[string, ShortProject, readonly ProjectLockEntry[], object]>([
  ['as it was fetched', { shop: installed }, [], { version: '2.0.0', reinstallSource: undefined, problem: undefined }],
  [
    'in a version that is not wanted',
    { shop: { ...installed, version: '1.0.0' } },
    [],
    { version: '1.0.0', problem: { kind: 'outsideRange' } },
  ],
  [
    'from elsewhere, which can be replaced',
    { shop: { ...installed, from: 'github' } },
    [],
    { origin: 'github', reinstallSource: npm('shop') },
  ],
  ['of the project itself, which stays', { shop: {} }, [], { origin: 'project', reinstallSource: undefined }],
  ['that is still to be fetched', {}, [pinOf('shop')], { version: '4.0.0', problem: { kind: 'missing' } }],
  ['whose pin means another one', {}, [pinOf('stall')], { version: undefined, problem: { kind: 'missing' } }],
])('a package is used %s', (_, others, lockEntries, expected) => {
  const dependencies = [{ packageId: 'shop', source: npm('shop'), versionRange: '^2.0.0' }]
  const project = buildProject({ ...others, game: { dependencies } })
  const tab = TabSnapshot.opened({
    projectId: 'capability',
    projectPath: '/game',
    projectName: 'game',
    _project: project,
    lockEntries,
  })
  expect(dependencyRows(requirePackage(project, game).pkg, tab)).toMatchObject([{ isRemote: true, ...expected }])
})
