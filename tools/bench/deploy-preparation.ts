import { parse } from 'yaml'
import { buildProjectDeployTemplates } from '#core/deploy/template/preparation/export-entries.ts'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import { writeYaml } from '#core/deploy/template/template-yaml.ts'
import type { Project } from '#core/model/project/project.ts'
import { restoreProjectSnapshot, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { largeProject } from '#fixtures/large-project.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import type { Bench } from './ratio.ts'

const large = largeProject({ packages: 40, types: 400, rows: 30_000, resources: true })
const snapshotText = JSON.stringify(toProjectSnapshotDto(large))
const restore = (): Project => Result.unwrap(restoreProjectSnapshot(JSON.parse(snapshotText)))

/** From the longest to the shortest; none is blocked. */
const templates = buildProjectDeployTemplates(large, realCatalog)
  .map(({ packageId, preparation }) => {
    if (preparation.kind !== 'ready') throw new Error(`${packageId} is ${preparation.kind}`)
    return { packageId, yaml: preparation.template.yaml }
  })
  .sort((a, b) => b.yaml.length - a.yaml.length)
const largest = parse(templates[0]?.yaml ?? '')
const median = templates[templates.length / 2]?.packageId

function preparePackage(project: Project, packageId: PackageId | undefined): void {
  const pkg = packageId && project.getPackage(packageId)
  if (pkg === undefined) throw new Error('The project has the package')
  prepareDeployTemplatePreview({ project, catalog: realCatalog, pkg })
}

let loaded = restore()
const loadAgain = (): void => {
  loaded = restore()
}

/** Rankings with forty rewards each, which refer to them. */
function rankings(count: number): Project {
  const rows = (length: number, row: (index: number) => object) =>
    Object.fromEntries(Array.from({ length }, (_, index) => [`r${index}`, { ...row(index) }]))
  return buildProject({
    core: {
      types: { Ranking: {}, Reward: { properties: { ranking: 'ref Ranking', rank: 'int32' } } },
      rows: {
        Ranking: rows(count, () => ({})),
        Reward: rows(count * 40, (index) => ({ ranking: `r${index % count}`, rank: index })),
      },
      masterData: {
        Namespace: { model: 'ranking2/Namespace', bindings: { name: 'static rankings' } },
        Rankings: {
          model: 'ranking2/GlobalRankingModel',
          parent: 'Namespace',
          mount: 'Ranking',
          bindings: {
            name: 'Ranking.id',
            orderDirection: 'static desc',
            entryPeriodEventId: 'static zuq:kvx:{region}:{ownerId}:schedule:events:event:summer',
          },
        },
        Rewards: {
          model: 'ranking2/RankingReward',
          parent: 'Rankings',
          mount: 'Reward',
          bindings: { thresholdRank: 'Reward.rank' },
        },
      },
    },
  })
}

let [few, many] = [rankings(50), rankings(500)]

export const deployPreparation: readonly Bench[] = [
  {
    name: 'a loaded project prepared for its deployment',
    floorName: 'JSON.parse of its text',
    bar: 20,
    rounds: 7,
    floor() {
      JSON.parse(snapshotText)
    },
    measured() {
      buildProjectDeployTemplates(loaded, realCatalog)
    },
    afterEach: loadAgain,
  },
  {
    // It looks at the ids of all rows: others may have taken over those that its references name.
    name: 'one package of 40 prepared',
    floorName: 'all of them',
    bar: 0.2,
    rounds: 7,
    floor() {
      buildProjectDeployTemplates(loaded, realCatalog)
    },
    measured: () => preparePackage(loaded, median),
    afterEach: loadAgain,
  },
  {
    name: '20,000 rows placed below 500',
    floorName: '2,000 below 50',
    bar: 13,
    // Short, so that a single collection of garbage weighs heavily.
    rounds: 21,
    floor() {
      buildProjectDeployTemplates(few, realCatalog)
    },
    measured() {
      buildProjectDeployTemplates(many, realCatalog)
    },
    afterEach() {
      few = rankings(50)
      many = rankings(500)
    },
  },
  {
    name: 'the text of a template with 10,000 rows',
    floorName: 'JSON.stringify of the same document',
    bar: 12,
    rounds: 9,
    floor() {
      JSON.stringify(largest)
    },
    measured() {
      writeYaml(largest)
    },
  },
]
