import { expect, test } from 'vitest'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { placedLine } from '#core/messages/findings/finding-text.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { marketResources } from '#fixtures/shop-resources.ts'
import { deployLines, deployLineText } from './deploy-lines.ts'

const ALWAYS = { requirement: { kind: 'always' } }

const clans = (bindings: Readonly<Record<string, string | { readonly kind: string }>>, mount = 'Clan') => ({
  Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
  Clans: {
    model: 'guild/GuildModel',
    parent: 'Guilds',
    mount,
    bindings: {
      name: `${mount}.id`,
      defaultMaximumMemberCount: 'static 5',
      maximumMemberCount: 'static 50',
      guildMasterRole: 'static member',
      guildMemberDefaultRole: 'static member',
      ...bindings,
    },
  },
  Roles: role('member', 'Clans.roles.0'),
})
const role = (name: string, parent: string) => ({
  model: 'guild/RoleModel',
  parent,
  bindings: { name: `static ${name}`, policyDocument: 'static "{}"' },
})

const CORE: ShortPackage = {
  types: { Clan: { properties: { size: 'int32' } } },
  rows: { Clan: { red: { size: 1 } } },
  masterData: clans({ metadata: 'Clan.id' }),
}

const RANKS = { kind: 'inlineElement', host: { kind: 'local', typeId: 'dt_Rank' }, propertyPath: ['prop_steps'] }

/** What is wrong with the values on their pages, and when they are deployed. */
test.each<[string, ShortProject, page: readonly string[], deployment: readonly string[]]>([
  [
    'texts for a field that takes only some words',
    {
      core: {
        types: { Offer: { properties: { timing: 'string' } } },
        rows: { Offer: { now: { timing: 'immediate' }, soon: { timing: 'later' } } },
        masterData: marketResources({}, { timingType: 'Offer.timing' }),
      },
    },
    ['Offer › timing: The value is not one of the choices. Choose another value. Rows: soon'],
    ['Offer › timing: The value is not one of the choices. Choose another value. Rows: soon'],
  ],
  [
    'such texts for the request of an action',
    {
      core: {
        types: { Offer: { properties: { how: 'string' } } },
        rows: { Offer: { now: { how: 'complete' }, soon: { how: 'half' }, never: { how: ' ' } } },
        masterData: marketResources({
          acquireActions: {
            action: 'KvxExchange:SkipByUserId',
            request: { namespaceName: 'static market', userId: 'static {userId}', skipType: 'Offer.how' },
          },
        }),
      },
    },
    ['Offer › how: The value is not one of the choices. Choose another value. Rows: soon'],
    ['Offer › how: The value is not one of the choices. Choose another value. Rows: soon'],
  ],
  [
    'changes of rows that are gone',
    { core: CORE, event: { on: ['core'], changes: { 'core.Clan': { blue: { size: 2 } } } } },
    [
      'Clan: Rows that were deleted in their own package are still changed here: blue. Delete the files of these changes in the folder "instances/overlay" of the package.',
    ],
    [
      'Clan: Rows that were deleted in their own package are still changed here: blue. Delete the files of these changes in the folder "instances/overlay" of the package.',
    ],
  ],
  [
    'lists without elements that a formula sums up',
    {
      core: {
        ...CORE,
        types: {
          ...CORE.types,
          Rank: {
            properties: {
              steps: {
                type: {
                  elements: { count: 'int32', code: { type: 'string', bindingHint: 'masterData' } },
                  key: ['code'],
                },
                ...ALWAYS,
              },
            },
          },
        },
        rows: { ...CORE.rows, Rank: { low: { steps: [] }, high: { steps: [{ code: 'a', count: 5 }] } } },
        masterData: clans({
          defaultMaximumMemberCount: {
            kind: 'expression',
            expression: 'SUM("#0", "prop_count")',
            inlineElements: [RANKS],
          } as { readonly kind: string },
        }),
      },
    },
    ['Rank › low › steps: The value is missing. Enter a value.'],
    ['Rank › steps: The value is missing. Enter a value. Rows: low'],
  ],
  [
    'two resources at one position of a list',
    { core: { ...CORE, masterData: { ...CORE.masterData, Others: role('leader', 'Clans.roles.0') } } },
    ['Clan.id (md_Clans): Two resources stand at position 1 of the list "roles". Remove one of the two.'],
    ['Clan.id (md_Clans): Two resources stand at position 1 of the list "roles". Remove one of the two.'],
  ],
])('of %s the page warns, and so does the deployment, which sends them', (_, packages, page, deployment) => {
  const project = buildProject(packages)
  const names = findingNamesOf({ project, t: translateFindings, reader: 'commands', catalog })
  const findings = Array.from(project, (pkg) => {
    const { subjects, findingsOf } = collectPackageValidationDetails({ pkg, project, catalog })
    return subjects.flatMap(findingsOf).filter(({ tier }) => tier !== 'notice')
  }).flat()
  expect(findings.map((finding) => [finding.tier, placedLine(finding, names, 'package')])).toEqual(
    page.map((line) => ['warning', line]),
  )
  const bound = requirePackage(project, PackageId.trusted('core'))
  const { sendPreparation } = prepareDeployTemplatePreview({ ...bound, catalog })
  const { blocking, others } = deployLines(sendPreparation, { ...bound, catalog }, names)
  expect(blocking).toEqual([])
  expect(others.map((line) => deployLineText(line, names, 'package'))).toEqual(deployment)
})
