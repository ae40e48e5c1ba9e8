import { planningOf } from '#codegen/binders/context/planning.ts'
import { planParentWrites } from '#codegen/binders/parent-rows/plan-parent-writes.ts'
import { binderFilePlans } from '#codegen/binders/plan/file-plans.ts'
import { planUiComponentGeneration } from '#codegen/components/lowering/package-components.ts'
import { readDocumentFacts } from '#codegen/csharp-reader/document-facts.ts'
import { writeCoverage } from '#codegen/csharp-reader/write-coverage.ts'
import { executeGeneration } from '#codegen/emit/run/generation-run.ts'
import { filledMembers } from '#codegen/emit/writes/filled-members.ts'
import { inspectPreparedUiWrites } from '#codegen/emit/writes/unwritten-reads.ts'
import { syntax } from '#fixtures/csharp-syntax.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'
import type { Bench } from './ratio.ts'

const TYPES = Array.from({ length: 100 }, (_, index) => `Hero${index}`)

/** Each type has a component that shows its title. */
const builtProject = () =>
  buildProject(
    {
      game: {
        types: Object.fromEntries(TYPES.map((type) => [type, { properties: { title: 'string', minutes: 'int32' } }])),
        masterData: Object.fromEntries(
          TYPES.flatMap((type) => [
            [`${type}Root`, namedResource('stamina/Namespace', type)],
            [
              type,
              {
                model: 'stamina/StaminaModel',
                parent: `${type}Root`,
                mount: type,
                bindings: {
                  name: `${type}.id`,
                  metadata: `${type}.title`,
                  recoverIntervalMinutes: `${type}.minutes`,
                  initialCapacity: 'static 1',
                  isOverflow: 'static false',
                },
              },
            ],
          ]),
        ),
        components: Object.fromEntries(
          TYPES.map((type) => [
            type,
            [
              {
                kind: 'label',
                id: `item_${type}`,
                name: 'title',
                componentClassName: 'Title',
                source: { kind: 'property', propertyId: 'prop_title' },
              },
            ],
          ]),
        ),
      },
    },
    'Game',
  )

function generatedFiles() {
  const outcome = executeGeneration({
    project: builtProject(),
    catalog: realCatalog,
    syntax,
    templateParser: undefined,
  })
  if (outcome.kind === 'failure') throw new Error(JSON.stringify(outcome.error))
  const { packages, sharedFiles } = outcome.artifacts
  return [...packages.flatMap(({ files }) => files), ...sharedFiles].filter(({ fileName }) => fileName.endsWith('.cs'))
}

let files: ReturnType<typeof generatedFiles> | undefined

export const unwrittenReads: Bench = {
  name: 'find components that show what nothing fills',
  floorName: 'reading the generated files',
  bar: 0.1,
  rounds: 5,
  async floor() {
    files ??= generatedFiles()
    const start = performance.now()
    const found = writeCoverage(files.map((file) => readDocumentFacts(file, syntax))).unwrittenReads()
    if (found.length > 0) throw new Error(`Nothing fills ${found[0]?.member}`)
    return performance.now() - start
  },
  async measured() {
    const project = builtProject()
    const binders = planParentWrites(planningOf(project, realCatalog, 'Game'))
    // A run needs both anyway.
    for (const entry of binders.entriesByTarget.values()) binderFilePlans(binders, entry)
    const components = Array.from(planUiComponentGeneration(binders, project).values()).flatMap(({ tasks }) => tasks)
    const start = performance.now()
    const isFilled = filledMembers(binders, [])
    const found = isFilled && inspectPreparedUiWrites(binders, components, isFilled)
    if (components.length !== TYPES.length || found?.length !== 0) throw new Error('The components are not planned')
    return performance.now() - start
  },
}
