/*
 * Checks what a dependency change hands over for two states of a project: the pins, the C# that
 * came along and the dependencies that are missing now. The last test covers the error that is
 * shown when a package folder could not be read.
 */
import { expect, test } from 'vitest'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { dependencyChangeOf, packageLoadFailure } from './dependency-change.ts'

const pinOf = (packageId: string, version: string): ProjectLockEntry => ({
  sourceKind: 'npm',
  packageId: PackageId.trusted(packageId),
  version,
  integrity: 'sha512-x',
  packageName: packageId,
  tarballUrl: '',
})

// `shop` trades its pin 1.0.0 for the recorded 2.0.0. The pin of `chat` goes because the later
// project has no `chat`. `text` is told as missing since `shop` has only now begun to need it.
test('a change brings new pins in the place of old ones and names what is missing now', () => {
  const shop = { from: 'npm' } as const
  const change = dependencyChangeOf({
    before: buildProject({ game: {}, shop, chat: shop }),
    after: buildProject({ game: {}, shop: { ...shop, on: ['text'] } }),
    lockEntries: [pinOf('shop', '1.0.0'), pinOf('chat', '1.0.0')],
    recordedLockEntries: [pinOf('shop', '2.0.0')],
  })
  expect(change.lockEntries).toEqual([pinOf('shop', '2.0.0')])
  expect(change.newDependenciesNotInProject).toMatchObject([
    { dependentName: 'shop', dependencies: [{ packageId: 'text' }] },
  ])
})

test('a change names C# of strangers that is new or different', () => {
  // Files are numbered by position, so the texts "a" and "b" become Hats0.cs and Hats1.cs.
  const hats = (from: 'npm' | 'project', ...texts: readonly string[]) => ({
    from,
    codeTemplates: texts.map((templateSource, index) => ({ outputFileName: `Hats${index}.cs`, templateSource })),
  })
  const brought = (before: ShortProject, after: ShortProject) =>
    dependencyChangeOf({ before: buildProject(before), after: buildProject(after), lockEntries: [] }).broughtCode
  const named = (...files: readonly string[]) => [{ packageName: 'hats', files }]
  // A new package brings all its files; after "b" becomes "c" only Hats1.cs is told. A file that
  // is dropped along with a new version brings nothing, and neither does a package of the project
  // itself.
  expect(brought({}, { hats: hats('npm', 'a', 'b') })).toEqual(named('Hats0.cs', 'Hats1.cs'))
  expect(brought({ hats: hats('npm', 'a', 'b') }, { hats: hats('npm', 'a', 'c') })).toEqual(named('Hats1.cs'))
  expect(brought({ hats: hats('npm', 'a', 'b') }, { hats: { ...hats('npm', 'a'), version: '2.0.0' } })).toEqual([])
  expect(brought({}, { hats: hats('project', 'a') })).toEqual([])
})

test('every reason why a folder could not be read is told', () => {
  const failure = packageLoadFailure([
    {
      kind: 'validation',
      message: 'No package.json',
      localization: {
        messageKey: 'validation:adapters.packageManagement.load.packageJsonMissing',
        params: { folder: '/shop' },
      },
    },
  ])
  // The parameters of the localization arrive as the metadata of the diagnostic.
  expect(failure).toMatchObject({
    error: { code: 'PACKAGE_NOT_LOADED' },
    diagnostics: [{ message: 'No package.json', metadata: { folder: '/shop' } }],
  })
})
