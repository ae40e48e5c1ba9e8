import { expect, test } from 'vitest'
import { loadTemplateParser } from '#codegen/emit/authored/template-nodes.ts'
import { executeGeneration } from '#codegen/emit/run/generation-run.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { syntax } from '#fixtures/csharp-syntax.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { packageReport } from './package-report.ts'

const PROJECT = buildProject({
  base: {
    types: { Hero: { properties: { title: 'string', convert: 'string' } }, Task: { properties: { name: 'string' } } },
  },
  game: {
    on: ['base'],
    types: {
      Quest: {
        properties: {
          steps: { elements: { name: { type: 'string', bindingHint: 'masterData' }, changes: 'int32' }, key: ['name'] },
        },
      },
    },
    overlays: { BaseHero: { of: 'base.Hero', properties: { applyTo: 'int32' } } },
  },
})

test('names that the generated code cannot have are told where they were given, as the generator refuses them', async () => {
  const told = Array.from(PROJECT, (pkg) => packageReport({ pkg, project: PROJECT, catalog }))
    .flatMap(({ subjects, findingsOf }) => subjects.flatMap(findingsOf))
    .filter(({ tier }) => tier === 'error')
  const places = told.map(({ subject, source }) => [
    ProblemSubject.toKeyString(subject),
    'name' in source ? source.name : undefined,
  ])
  expect(places).toEqual([
    ['domainType/base/dt_Task', 'Task'],
    ['domainType/base/dt_Hero', 'convert'],
    ['domainType/game/dt_Quest', 'changes'],
    ['domainType/game/dt_BaseHero', 'applyTo'],
  ])

  const outcome = executeGeneration({ project: PROJECT, catalog, syntax, templateParser: await loadTemplateParser() })
  const refused = outcome.kind === 'failure' ? outcome.failures.map(({ error }) => error) : []
  expect(new Set(refused)).toEqual(
    new Set(places.map(([, word]) => expect.objectContaining({ code: 'codegen.reservedName', context: { word } }))),
  )
})
