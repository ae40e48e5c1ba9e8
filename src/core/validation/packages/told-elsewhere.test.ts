import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { restoreProjectSnapshot, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { gameWithFeatures } from '#fixtures/shipped-features.ts'
import type { Finding } from './findings.ts'
import { collectPackageValidationDetails } from './package-details.ts'

/** The game with one text exchanged in its files, and all that is told of it as an error or a warning. */
async function toldWith(find: RegExp, instead: string): Promise<readonly Finding[]> {
  const text = JSON.stringify(toProjectSnapshotDto(await gameWithFeatures()))
  expect(text.match(find)).not.toBeNull()
  const project = Result.unwrap(restoreProjectSnapshot(JSON.parse(text.replace(find, instead))))
  return seriousFindingsOf(project).filter(({ family }) => family !== 'deployment')
}

const seriousFindingsOf = (project: Project): readonly Finding[] =>
  Array.from(project).flatMap((pkg) => {
    const { subjects, findingsOf } = collectPackageValidationDetails({ pkg, project, catalog })
    return subjects.flatMap(findingsOf).filter(({ tier }) => tier !== 'notice')
  })

test.each<[string, find: RegExp, instead: string, families: readonly Finding['family'][]]>([
  [
    'a parent that is gone, above the resource of an action that a type offers',
    /"id":"md_shop"/,
    '"id":"md_store"',
    ['resourceTree'],
  ],
  [
    'a model that is gone, of the resource of such an action',
    /"modelName":"RateModel"/,
    '"modelName":"Gone"',
    ['masterData'],
  ],
  [
    'a name that two properties have, of which the game loads one',
    /"name":"severalStacks"/,
    '"name":"owned"',
    ['typeIssue'],
  ],
  [
    'a field that the action of a called transform lacks, and the one that is not filled for it',
    /"parameterName":"namespaceName"/,
    '"parameterName":"region"',
    ['actionTransform', 'actionTransform'],
  ],
  [
    'an argument that is given twice, and the one that is not given for it',
    /"parameterName":"item"/,
    '"parameterName":"bag"',
    ['masterData', 'masterData'],
  ],
])('nothing is told a second time of %s', async (_, find, instead, families) => {
  expect(await toldWith(find, instead)).toMatchObject(families.map((family) => ({ family, tier: 'error' })))
})

test('what has no name is not missed where it is named', () => {
  const project = buildProject({
    game: {
      masterData: {
        Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
        Clans: {
          model: 'guild/GuildModel',
          parent: 'Guilds',
          bindings: {
            name: 'static clan',
            defaultMaximumMemberCount: 'static 1',
            maximumMemberCount: 'static 1',
            guildMasterRole: 'static master',
            guildMemberDefaultRole: 'static master',
          },
        },
        Roles: { model: 'guild/RoleModel', parent: 'Clans', bindings: { policyDocument: 'static "{}"' } },
      },
    },
  })
  expect(seriousFindingsOf(project)).toMatchObject([{ subject: { resourceId: 'md_Roles' }, tier: 'error' }])
})
