import { expect, test } from 'vitest'
import { buildProject } from '#fixtures/project-builder.ts'
import { joinedByCard, rowUrl } from './details.tsx'
import type { Flow } from './model/flow-graph.ts'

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

test('what a resource checks and changes of another is counted together', () => {
  const lineTo = (id: string, count: number) => {
    const flows = Array.from({ length: count }, (_, index) => ({ id: `${id}${index}` }) as Flow)
    const edge = { id: `${id} ${count}`, kind: 'affects', sourceId: id, targetId: 'shop', flows } as const
    return { edge, other: { kind: 'realtime', id } as const }
  }
  const joined = joinedByCard([lineTo('items', 10), lineTo('gems', 2), lineTo('items', 3)])
  expect(joined.map(({ edge, other }) => `${other.id} ×${edge.flows.length}`)).toEqual(['items ×13', 'gems ×2'])
})
