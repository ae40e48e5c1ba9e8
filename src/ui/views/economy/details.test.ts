import { expect, test } from 'vitest'
import { buildProject } from '#fixtures/project-builder.ts'
import { rowUrl } from './details.tsx'

test('a row has an address, also where its package declares nothing of its type', () => {
  const project = buildProject({
    base: { types: { Clan: { properties: { size: 'int32' } } }, rows: { Clan: { red: { size: 1 } } } },
    event: { on: ['base'], rows: { 'base.Clan': { blue: { size: 2 } } } },
  })
  const urls = Array.from(project).flatMap(({ id: authorPackageId, authoredInstances }) =>
    authoredInstances
      .toArray()
      .map(({ type, rowKey }) => rowUrl({ authorPackageId, identity: { kind: 'authored', type, rowKey } }, project)),
  )
  expect(urls).toEqual([
    expect.stringMatching(/^\/master-data\/base\/dt_Clan\?row=/),
    expect.stringMatching(/^\/master-data\/event\/dt_Clan\?owner=base&row=/),
  ])
})
