import { expect, test } from 'vitest'
import { CodeTemplateCollection } from '#core/model/package-sources/code-template.ts'
import { Result } from '#core/values/result.ts'
import { buildPackages, type ShortProject } from '#fixtures/project-builder.ts'
import { packageToFiles } from '#host/packages/package-files/package-to-files.ts'
import { checkPersistedFileNames } from './persisted-file-names.ts'

const ITEM = { key: ['code'], properties: { code: 'string', price: 'int32' } }

function failureOf(project: ShortProject, change = (pkg: ReturnType<typeof buildPackages>[number]) => pkg) {
  const packages = buildPackages(project).map(change)
  const checked = checkPersistedFileNames(packages.map((pkg) => ({ pkg, files: packageToFiles(pkg, `/p/${pkg.id}`) })))
  return checked.kind === 'failure' ? checked.error : undefined
}

test.each<[string, ShortProject, object]>([
  [
    'packages whose folders would be one',
    { Foo: {}, foo: {} },
    { kind: 'filename_collision', files: ['packages/foo'], madeFrom: ['Foo', 'foo'] },
  ],
  [
    'types that only letter case tells apart',
    { a: { types: { ItemA: ITEM, Itema: ITEM } } },
    {
      kind: 'filename_collision',
      packageName: 'a',
      files: ['domain-types/dt_ItemA.json', 'domain-types/dt_Itema.json'],
      madeFrom: [],
      message: expect.stringContaining('would be saved under one name'),
    },
  ],
  [
    'overrides of rows that only a symbol tells apart',
    {
      a: { types: { Item: ITEM } },
      b: { on: ['a'], changes: { 'a.Item': { 'a.b': { price: 1 }, 'a-b': { price: 2 } } } },
    },
    {
      kind: 'filename_collision',
      packageName: 'b',
      madeFrom: ['a.b', 'a-b'],
      message: expect.stringContaining('change the IDs of the rows they override'),
    },
  ],
  [
    'an override named like a device of Windows',
    {
      a: { types: { Item: ITEM }, rows: { Item: { con: { code: 'con' } } } },
      b: { on: ['a'], changes: { 'a.Item': { con: 'hidden' } } },
    },
    {
      kind: 'invalid_filename',
      packageName: 'b',
      location: 'packages/b/instances/overlay/p-a/dt_Item/con.json',
      refusal: 'reserved_device_name',
    },
  ],
  [
    'a package that no folder can be named after',
    { '-': {} },
    { kind: 'invalid_filename', location: 'packages/', refusal: 'empty' },
  ],
  ['a package named like a device', { aux: {} }, { kind: 'invalid_filename', refusal: 'reserved_device_name' }],
])('%s are refused before anything is written', (_, project, expected) => {
  expect(failureOf(project)).toMatchObject(expected)
})

test('a code template needs a name', () => {
  const codeTemplates = Result.unwrap(CodeTemplateCollection.from([{ outputFileName: ' ', templateSource: '' }]))
  const failure = failureOf({ a: {} }, (pkg) => Object.create(pkg, { codeTemplates: { value: codeTemplates } }))
  expect(failure).toMatchObject({ kind: 'invalid_filename', refusal: 'empty' })
})
